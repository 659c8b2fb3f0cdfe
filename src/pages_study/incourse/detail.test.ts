import { afterEach, expect, test, vi } from 'vitest'
import { h, ref, type Component } from 'vue'
import { mountPage } from '@/common/page.fixture'
import { api } from '@/lib/api'
import { device } from '@/runtime/device'
import { $uStore } from '@/store'
import type { Entry } from '../entry'
import ReactionBar from '../ReactionBar.vue'
import { addCollect, addPraise, playReporter, type Target } from '../reactions'
import { faultReport } from './fault-report'
import { Outline, RESOURCES, TUTORIALS } from './outline'
import { previewMixin } from './preview-mixin'

afterEach(() => vi.restoreAllMocks())

const blank: Entry = { reskey: 1 }
const files: Entry = { reskey: 1, file: '/a.zip,资料|/b.docx,教案' }
const text: Entry = { reskey: 3, doc: '正文' }
const taught: Entry = { reskey: 3, file: '/c.pdf,练习', tutorial: '/1.mp4|/2.mp4' }
const outline = () =>
  new Outline({ keywords: { c: ['学案', 3] }, list: [text, taught, blank, files, { reskey: 9, doc: 'x' }] })

test('the first usable entry shows; files wait for a tap, and a blank entry empties the view', () => {
  const view = outline()
  expect(view.groups.map(({ label }) => label)).toEqual(['', '学案'])
  expect(view.htmltext).toContain('资料(.zip)')
  view.clickLabel(2)
  expect([view.opened, view.current]).toEqual([text, files])
  view.clickList(taught)
  expect(view.htmltext).toContain('资料(.zip)')
  view.clickFile(taught, 0)
  expect(view.document).toMatchObject({ url: '/c.pdf', name: '练习' })
  view.clickList(blank)
  expect([view.htmltext, view.document, view.current]).toEqual(['', undefined, blank])
})

test('each tab returns to what it showed, and no tutorial starts among the resources', () => {
  const view = outline()
  view.clickFile(files, 1)
  view.clickType(TUTORIALS)
  expect(view.groups).toMatchObject([{ entries: [taught] }])
  expect(view.htmltext).toContain('/1.mp4')
  view.clickVideo(taught, 1)
  view.clickType(RESOURCES)
  expect([view.document?.name, view.htmltext, view.varlabelIndex]).toEqual(['教案', '', 0])
  view.clickType(TUTORIALS)
  expect(view.htmltext).toContain('/2.mp4')
})

test.each([
  ['the app on iOS opens the source without converting', true],
  ['an iPhone’s browser shows a PDF, as it would only save the source', false],
])('%s', async (_, isNative) => {
  vi.spyOn(device, 'facts').mockReturnValue({ ...device.facts(), osName: 'ios' })
  vi.spyOn(device, 'isNative', 'get').mockReturnValue(isNative)
  const [convert, openFile] = [vi.fn(), vi.fn()]
  const { page } = mountPage({
    extends: previewMixin,
    methods: { openFile, convert },
    render: () => h('div'),
  })
  await Reflect.get(page, 'check_view')({ url: '/a.pptx', name: '课件', entry: {}, position: 0 })
  expect(openFile.mock.calls).toEqual(isNative ? [[{ url: '/a.pptx', name: '课件' }]] : [])
  expect(convert).toHaveBeenCalledTimes(isNative ? 0 : 1)
})

test.each([
  ['phone', { osName: 'ios' }, { os: '2', softtype: '2' }],
  ['mp', { osName: 'android', uniPlatform: 'mp-weixin' }, { os: '1', softtype: '5' }],
  ['pad', { osName: 'linux', uniPlatform: 'quickapp-webview' }, { os: '4', softtype: '7' }],
  ['watch', { osName: 'windows' }, { os: '0', softtype: '0' }],
])('the fault report of a %s', (from, devInfo, codes) => {
  $uStore('vuex_device.from', from)
  $uStore('vuex_device.devInfo', devInfo)
  expect(faultReport(undefined, '/a.xls')).toMatchObject({ note: '|/a.xls', sysable: 1, ...codes })
})

test('reactions follow the replies; a refused or missing one changes nothing', async () => {
  const record = { collect: 1, praise: 3, praiseable: 1, play: '4' }
  const target: Target = { kind: 'course', record, params: { id: '7', memcode: '' } }
  vi.spyOn(api, 'addSchoolInCollect')
    .mockResolvedValueOnce({})
    .mockResolvedValueOnce({ status: 400 })
    .mockResolvedValueOnce({ status: 201, data: 1 })
  for (const collect of [1, 1, 0]) {
    await addCollect(target)
    expect(record.collect).toBe(collect)
  }
  vi.spyOn(api, 'addSchoolInPlay').mockResolvedValue({ status: 200, msg: '观看成功' })
  const addPlay = playReporter()
  await Promise.all([addPlay(target), addPlay(target)])
  expect(record.play).toBe(5)
})

test('a second tap leaves a praise in place, and one that the page never showed isn’t taken off its count', async () => {
  const record = { praise: 3, praiseable: 0 }
  const target: Target = { kind: 'title', record, params: { title_id: '7', memcode: '' } }
  const send = vi.spyOn(api, 'addSchoolOutPraise')
  send.mockResolvedValue({ status: '200', msg: '已取消' })
  await addPraise(target)
  expect(record).toEqual({ praise: 3, praiseable: 0 })
  send.mockResolvedValue({ status: 200, msg: '点赞成功', data: 4 })
  await Promise.all([addPraise(target), addPraise(target)])
  expect(send).toHaveBeenCalledTimes(2)
  send.mockResolvedValue({ status: '200', msg: '已取消' })
  await addPraise(target)
  expect(record).toEqual({ praise: 3, praiseable: 0 })
})

test('a rating that got lost isn’t shown as given', async () => {
  const target: Target = { kind: 'course', record: {}, params: { id: '7', memcode: '' } }
  const stars = ref(0)
  const bar = { extends: ReactionBar, render: () => null } as Component
  const { page } = mountPage({
    render: () =>
      h(bar, {
        ref: 'bar',
        target,
        modelValue: stars.value,
        'onUpdate:modelValue': (value: number) => (stars.value = value),
      }),
  })
  const rate = Reflect.get(page.$refs.bar as object, 'changeRate')
  vi.spyOn(api, 'addSchoolInLevel').mockResolvedValueOnce({ data: 4.5 }).mockResolvedValueOnce({})
  await rate(4)
  await rate(2)
  expect([stars.value, target.record.level]).toEqual([4, 4.5])
})

import { beforeEach, expect, it, vi } from 'vitest'
import { defineComponent, h, nextTick, ref, type ComponentPublicInstance } from 'vue'
import type { AttachItem } from '@/kit/attach/item'
import QorFilePicker from '@/kit/file-picker/qor-file-picker.vue'
import { isLocked } from '@/kit/kept/kept'
import { isRowBusy } from '@/kit/paging/busy'
import type { Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { $uStore } from '@/store'
import { keepUnsent } from './forms/keep'
import { deferred, mountPage } from './page.fixture'
import { act, inRow, sending } from './sending'

const accepted = async () => ({ status: 200 })

beforeEach(() => $uStore('vuex_user.userInfo', { uniquecode: 'usr1' }))

it('sends once, with its caption and indicator while the request runs', async () => {
  const { page } = mountPage()
  page.btnText = '修改'
  const reply = deferred<Reply>()
  const request = vi.fn(() => reply.promise)
  const options = { btnText: '正在提交...', loading: '修改中...', busy: '请不要频繁操作' }
  const first = sending(page, request, options)
  expect(await sending(page, request, options)).toBeUndefined()
  expect([page.btnText, board.loading?.title, board.toast?.title]).toEqual(Object.values(options))
  reply.resolve({ status: 200 })
  expect(await first).toEqual({ status: 200 })
  expect([page.btnText, board.loading]).toEqual(['修改', undefined])
  expect(request).toHaveBeenCalledOnce()
})

it('leaves the indicator of what was begun since', async () => {
  const reply = deferred<Reply>()
  const sent = sending(mountPage().page, () => reply.promise, { loading: '同步中...' })
  await vi.waitUntil(() => board.loading)
  const hideNext = feedback.loading({ title: '请求中...' })
  reply.resolve({ status: 200 })
  await sent
  expect(board.loading?.title).toBe('请求中...')
  hideNext()
})

it.each<[string, () => Promise<Reply>, boolean, boolean]>([
  ['a success', accepted, false, false],
  ['a success on a page that stays', accepted, true, true],
  ['a refusal', async () => ({ status: 400 }), false, true],
  ['a lost network', async () => ({}), false, true],
  ['an exception', () => Promise.reject(new Error('broken')), false, true],
])('locks or frees the form after %s', async (_, request, stays, isFree) => {
  const { page } = mountPage()
  await sending(page, request, { stays }).catch(() => undefined)
  expect(Boolean(await sending(page, accepted))).toBe(isFree)
})

it.each<[Reply, string]>([
  [{ status: 400, msg: '维修已开始' }, '维修已开始'],
  [{ status: 500, msg: '' }, '提交失败'],
  [{ status: 200, msg: '提交成功' }, 'before'],
  [{}, 'before'],
])('after %j the toast says "%s"', async (reply, text) => {
  feedback.toast({ title: 'before' })
  await sending(mountPage().page, async () => reply)
  expect(board.toast?.title).toBe(text)
})

it.each<[string, () => Promise<Reply>]>([
  ['is refused', async () => ({ status: 400 })],
  ['breaks', () => Promise.reject(new Error('broken'))],
])('locks the form while it is being saved, until that %s', async (_, answer) => {
  const { page } = mountPage({ data: () => ({ title: '' }) })
  keepUnsent(page as typeof page & { title: string }, ['title'])
  const sent = deferred<void>()
  const saved = sending(page, () => sent.promise.then(answer))
  await sending(page, accepted)
  expect(isLocked(page.$page)).toBe(true)
  sent.resolve()
  await saved.catch(() => undefined)
  expect(isLocked(page.$page)).toBe(false)
})

it.each<[Reply, object, string | undefined]>([
  [{ status: 200, msg: '已删除' }, {}, '已删除'],
  [{ status: 200, msg: '已删除' }, { notice: '撤消预约' }, '撤消预约'],
  [{ status: 200, msg: '已删除' }, { notice: '' }, 'before'],
  [{ status: 200, data: {} }, { needsData: true, notice: '撤消预约' }, undefined],
  [{ status: 400, msg: '已审批' }, { notice: '撤消预约' }, undefined],
])('an action answered with %j, given %j, goes on only if it worked', async (reply, options, notice) => {
  const { page } = mountPage()
  feedback.toast({ title: 'before' })
  expect(await act(page, async () => reply, options)).toEqual(notice === undefined ? undefined : reply)
  expect(board.toast?.title).toBe(notice ?? (reply.msg || '提交失败'))
  expect(page.isSending).toBe(false)
})

it('an action in a row locks only its record, which the list shows, and not the form on the page', async () => {
  const { page } = mountPage()
  const replies = [deferred<Reply>(), deferred<Reply>()]
  const busyRows = () => [1, 2].map((id) => isRowBusy(page.$page, id))
  const first = act(inRow(page, { id: 1 }), () => replies[0].promise)
  const second = act(inRow(page, { id: 2 }), () => replies[1].promise)
  expect(await act(inRow(page, { id: 1 }), accepted)).toBeUndefined()
  expect([board.toast?.title, busyRows(), page.isSending]).toEqual(['请等上一步完成', [true, true], false])
  replies[1].resolve({ status: 200 })
  expect(await second).toEqual({ status: 200 })
  expect(busyRows()).toEqual([true, false])
  replies[0].resolve({ status: 400 })
  expect(await first).toBeUndefined()
  expect(busyRows()).toEqual([false, false])
})

it('an action that is refused or gets no reply loads the list again, as the row may have changed', async () => {
  const { page } = mountPage()
  const refreshList = vi.spyOn(page, 'refreshList').mockReturnValue()
  await act(page, async () => ({ msg: '请填写原因' }))
  await act(page, accepted)
  expect(refreshList).not.toHaveBeenCalled()
  await act(page, async () => ({ status: 400, msg: '已经撤回' }))
  expect(refreshList).toHaveBeenCalledOnce()
  await act(page, async () => ({ isLost: true }))
  expect(refreshList).toHaveBeenCalledTimes(2)
})

it("a panel's refused change loads its page's list again; its own record only if an answer was lost before", async () => {
  const panel = ref<ComponentPublicInstance>()
  const Panel = { data: () => ({ isSending: false }), render: () => h('div') }
  const { page } = mountPage({ render: () => h(Panel, { ref: panel }) })
  const refreshList = vi.spyOn(page, 'refreshList').mockReturnValue()
  const reread = vi.fn()
  const refused = async () => ({ status: 400, msg: '已经审批过了' })
  await sending(panel.value!, refused, { reread })
  expect(refreshList).toHaveBeenCalledOnce()
  expect(reread).not.toHaveBeenCalled()
  // An ended session has no status: the account may be gone since the lost request.
  for (const next of [refused, async () => ({})]) {
    await sending(panel.value!, async () => ({ isLost: true }))
    await sending(panel.value!, next, { reread })
  }
  expect(reread).toHaveBeenCalledTimes(2)
})

it('leads to the sign-in page whoever was signed out meanwhile, unless the form is for all', async () => {
  const { page } = mountPage()
  $uStore('vuex_user.userInfo', {})
  const request = vi.fn(accepted)
  expect(await sending(page, request)).toBeUndefined()
  expect([request.mock.calls.length, board.toast?.title]).toEqual([0, '前往登录...'])
  expect(await sending(page, request, { forAll: true })).toBeDefined()
})

it('tells a guest, whose requests never go out, how to send the form', async () => {
  const { page } = mountPage()
  $uStore('vuex_user.userInfo', { uniquecode: 'guest', guest: 1 })
  expect(await sending(page, accepted, { forAll: true })).toBeUndefined()
  expect(board.toast?.title).toBe('游客不能提交，请先退出当前账号再登录')
})

it("waits for its own page's uploads only", async () => {
  const files = ref<AttachItem[]>([{ path: 'blob:1#/灯.jpg', progress: 40 }])
  const { page } = mountPage({ render: () => h(QorFilePicker, { modelValue: files.value }) })
  expect(await sending(page, accepted)).toBeUndefined()
  expect(board.toast?.title).toBe('请等待上传完成')
  expect(await sending(mountPage().page, accepted)).toBeDefined()
  files.value = [{ path: 'blob:1#/灯.jpg', url: '/uploads/1.jpg' }]
  await nextTick()
  expect(await sending(page, accepted)).toBeDefined()
})

it('holds a form back until a failed file is uploaded or removed', async () => {
  const files = ref<AttachItem[]>([{ path: 'blob:1#/灯.jpg', progress: -1, msg: '上传失败' }])
  const { page } = mountPage({ render: () => h(QorFilePicker, { modelValue: files.value }) })
  expect(await sending(page, accepted)).toBeUndefined()
  expect(board.toast?.title).toBe('有文件上传失败,请重试或删除')
  files.value = []
  await nextTick()
  expect(await sending(page, accepted)).toBeDefined()
})

it("makes a panel wait for its page's uploads", async () => {
  const panel = ref<ComponentPublicInstance>()
  const Panel = defineComponent({
    data: () => ({ isSending: false }),
    render: () => h(QorFilePicker, { modelValue: [{ path: 'blob:1#/灯.jpg', progress: 40 }] }),
  })
  mountPage({ render: () => h(Panel, { ref: panel }) })
  expect(await sending(panel.value!, accepted)).toBeUndefined()
})

/*
 * Drives the picker from a page that binds its list, with uploads, file choosing, toasts and
 * dialogs replaced by spies. Before each test `lines` is emptied; every upload that starts then
 * adds an entry, so `line(2)` waits for the second one and the test decides when and how it ends.
 * `page` writes each event into `diary` as a name followed by its value, and feeds new lists back
 * as `modelValue`. Tests therefore answer an upload, wait for the picker to react, and then
 * compare `lastValue()` or the order of the names in `diary`.
 */
import { beforeEach, describe, expect, it, vi, type MockInstance } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { media } from '@/runtime/media'
import type { NetReply } from '@/runtime/net'
import { transfers } from '@/runtime/net/transfers'
import { $uStore } from '@/store'
import type { AttachItem } from '../attach/item'
import { show } from '../testing'
import QorFilePicker from './qor-file-picker.vue'

/**
 * Test's end of a fake upload: it reports progress, settles the reply, and sees whether the picker
 * aborted it.
 */
interface Line {
  name: string
  report(progress: number): void
  answer(reply: Partial<NetReply>): void
  abort: MockInstance
}

/** The uploads so far. Each one waits until the test answers it. */
let lines: Line[]
/**
 * Spies that the tests read or override. A `mockResolvedValueOnce` on `pick` replaces the three
 * default files for one choice.
 */
let pick: MockInstance<typeof media.pick>
let toast: MockInstance<typeof feedback.toast>

beforeEach(async () => {
  lines = []
  vi.spyOn(transfers, 'upload').mockImplementation(({ fileName = '' }, onProgress) => {
    // The executor of a promise runs at once, so `resolve` is already the real one when `report`,
    // `answer` or `abort` can be called. The empty function merely gives the variable its type and
    // a first value.
    let resolve = (_reply: NetReply) => {}
    const done = new Promise<NetReply>((settle) => (resolve = settle))
    // An aborted upload resolves with an `errMsg` and doesn't reject, so nothing is left unhandled
    // when the picker no longer waits for it.
    const abort = vi.fn(() => resolve({ errMsg: 'abort' }))
    lines.push({
      name: fileName,
      report: (progress) => onProgress?.({ progress, sent: progress, total: 100 }),
      // Fields of the reply override the successful defaults, even with undefined: `statusCode:
      // undefined` removes the 200, which is how the tests play a lost connection.
      answer: (reply) => resolve({ errMsg: 'request:ok', statusCode: 200, ...reply }),
      abort,
    })
    return { done, abort }
  })
  // New File objects for each choice, so choosing twice never hands the picker the same object
  // again.
  pick = vi.spyOn(media, 'pick').mockImplementation(async () => picked('1.jpg', '2.jpg', '3.jpg'))
  toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  await files.ready()
})

const picked = (...names: string[]) => names.map((name) => new File([name], name))
const stored = (name: string) => ({ data: { status: 200, url: `/uploads/${name}` } })
const told = () => toast.mock.lastCall?.[0].title

/** Mounts a page that uses the picker with `v-model`, and records its events. */
function page(props: object = {}) {
  const diary: unknown[] = []
  // Pushes two elements per event. The value of an event is thus found one place after its name.
  const hear = (event: string) => (value: unknown) => diary.push(event, value)
  const shown = show(QorFilePicker, {
    type: 'image',
    uploadConfig: { url: 'https://school.example/api/Base/upload' },
    ...Object.fromEntries(
      ['Uploading', 'End', 'Error', 'Ending', 'Del', 'Open'].map((name) => [`on${name}`, hear(name)]),
    ),
    'onUpdate:modelValue': (list: AttachItem[]) => {
      diary.push('value', list)
      // Isn't awaited, as with a real `v-model`: the event handler returns before the page has
      // rendered the new list. Tests that look at the result afterwards have to settle first.
      void shown.set({ modelValue: list })
    },
    ...props,
  })
  // Needs at least one `value` event. Without one, -1 + 1 would read the first element of the
  // diary, which is an event name.
  const lastValue = () => diary[diary.lastIndexOf('value') + 1] as AttachItem[]
  // Labels consist of an action and a file name, such as '删除1.jpg', so a tap finds its file
  // wherever it stands in the list.
  const tap = async (label: string) => {
    shown.find(`[aria-label="${label}"]`).click()
    await settle()
  }
  return {
    ...shown,
    picker: shown.vm as unknown as InstanceType<typeof QorFilePicker>,
    diary,
    lastValue,
    tap,
  }
}

/**
 * Real time rather than a tick, so that chains of promises and the rendering after them can
 * finish.
 */
const settle = () => new Promise((resolve) => setTimeout(resolve, 20))
/** Waits longer than usual, since the module that reads files is loaded with the first one. */
const line = (number: number) => vi.waitUntil(() => lines[number - 1])

describe('files on their way', () => {
  it('go one after the other; a failed one holds nobody up and is sent again at a tap', async () => {
    const { picker, diary, lastValue, tap, host, close } = page()
    await picker.choose()
    const first = await line(1)
    // The second choice comes while the first upload is unanswered. It is refused with a toast,
    // and the numbering of `lines` below relies on no files being added by it.
    await picker.choose()
    expect(told()).toBe('请等待上传完成')
    first.report(40)
    // `stateOf` takes 100 without an address for a failure. Until the reply brings the address,
    // the picker must show less than 100.
    first.report(100)
    await settle()
    // The reply hasn't arrived yet.
    expect(host.textContent).toContain('99%')
    first.answer({ statusCode: 413, data: 'Too Large' })
    ;(await line(2)).answer(stored('b.jpg'))
    // A tap during other uploads gets a toast and doesn't jump the queue: the third line still
    // belongs to 3.jpg. The same tap works further down, after `End`, and becomes the fourth line.
    await tap('重新上传1.jpg')
    expect(told()).toBe('正在上传...')
    const third = await line(3)
    // The phone may end the app before the last one is uploaded.
    expect(lastValue()).toMatchObject([{}, { url: '/uploads/b.jpg' }, { name: '3.jpg' }])
    third.answer(stored('c.jpg'))
    await vi.waitUntil(() => diary.includes('End'))
    await settle()

    // Keeps the event names and drops their values. One failure and two successes give one `Error`
    // and two `Ending`, each followed by a new value, so the page can store every result as soon
    // as it exists.
    expect(diary.filter((entry) => typeof entry === 'string')).toEqual([
      'Uploading',
      'Error',
      'value',
      'Ending',
      'value',
      'Ending',
      'value',
      'End',
      'Uploading',
    ])
    expect(diary[diary.indexOf('Error') + 1]).toEqual({ msg: '文件大小超过限制', start: 0 })
    // The failed file stays in the list with its message, which lets the user send it again.
    // `toMatchObject` ignores fields that aren't named here.
    expect(lastValue()).toMatchObject([
      { name: '1.jpg', progress: -1, msg: '文件大小超过限制' },
      { name: '2.jpg', url: '/uploads/b.jpg', progress: 100 },
      { url: '/uploads/c.jpg' },
    ])

    await tap('重新上传1.jpg')
    ;(await line(4)).answer(stored('a.jpg'))
    await vi.waitUntil(() => lastValue()[0]?.url)
    expect(lastValue()[0]).toMatchObject({ name: '1.jpg', url: '/uploads/a.jpg' })
    // `written` leaves out empty fields, so a message that has been cleared must be missing
    // altogether, not be an empty string.
    expect(lastValue()[0]).not.toHaveProperty('msg')
    close()
  })

  it('go out again by themselves after a dead spot, unless the service has refused them', async () => {
    const { picker, diary, lastValue, close } = page()
    await picker.choose()
    // Set before the replies, so that the uploads fail while the network is gone. Files 1 and 3
    // get no status code, whereas file 2 gets a real answer, a 413, that sending again wouldn't
    // change.
    $uStore('vuex_device.netStatus', 0)
    ;(await line(1)).answer({ statusCode: undefined, errMsg: 'request:fail' })
    ;(await line(2)).answer({ statusCode: 413, data: 'Too Large' })
    ;(await line(3)).answer({ statusCode: undefined, errMsg: 'request:fail' })
    await vi.waitUntil(() => diary.includes('End'))
    $uStore('vuex_device.netStatus', 2)
    ;(await line(4)).answer(stored('a.jpg'))
    ;(await line(5)).answer(stored('c.jpg'))
    await vi.waitUntil(() => lastValue()[2]?.url)
    // Gives an unwanted sixth upload time to appear. Three first attempts and two repeats make
    // five.
    await settle()
    expect(lastValue().map(({ url }) => url)).toEqual(['/uploads/a.jpg', undefined, '/uploads/c.jpg'])
    expect(lines).toHaveLength(5)
    close()
  })

  it('wait for an address that is still on its way, and ask for it again at a tap', async () => {
    // The call that is running already counts in `mock.calls`. The first one leaves the address
    // missing, and the second, caused by the tap, supplies it. `set` is assigned further down, but
    // isn't touched before that second call.
    const prepare = vi.fn(async () => {
      if (prepare.mock.calls.length > 1) void set({ uploadConfig: { url: 'https://school.example/upload' } })
    })
    const { picker, lastValue, tap, diary, set, close } = page({ uploadConfig: {}, prepare })
    pick.mockResolvedValueOnce(picked('1.jpg'))
    await picker.choose()
    await vi.waitUntil(() => diary.includes('End'))
    expect(lastValue()).toMatchObject([{ name: '1.jpg', msg: '上传失败' }])
    await tap('重新上传1.jpg')
    ;(await line(1)).answer(stored('a.jpg'))
    await vi.waitUntil(() => lastValue()[0].url)
    expect(prepare).toHaveBeenCalledTimes(2)
    close()
  })

  it('belong to their entries: deleting one stops it and mixes up no addresses', async () => {
    const { lastValue, picker, tap, diary, close } = page()
    await picker.choose()
    ;(await line(1)).answer(stored('a.jpg'))
    const second = await line(2)
    // Deleting a finished file moves the others up by one. An upload that remembered its position
    // would now write its address into the wrong entry.
    await tap('删除1.jpg')
    await tap('删除2.jpg')
    // An upload without progress can't be aborted. It ends at its next sign of life.
    const third = await line(3)
    // `Outbox.stop` has already let the queue go on. This late report finds no entry in `stops`,
    // so the callback returns false and the transfer itself is aborted.
    second.report(50)
    expect(second.abort).toHaveBeenCalled()
    expect(lastValue()).toMatchObject([{ name: '3.jpg' }])
    third.answer(stored('c.jpg'))
    await vi.waitUntil(() => diary.includes('End'))
    expect(lastValue()).toMatchObject([{ name: '3.jpg', url: '/uploads/c.jpg' }])
    // A deleted file ends its upload with STOPPED, which isn't an error to tell the page about.
    expect(diary).not.toContain('Error')
    close()
  })

  it('end with a list that the page replaces', async () => {
    const { picker, set, diary, lastValue, close } = page()
    await picker.choose()
    await line(1)
    await set({ modelValue: [{ url: '/uploads/next.jpg' }] })
    await vi.waitUntil(() => diary.includes('End'))
    // The two files that were still waiting are gone with the old list and must not start.
    expect(lines).toHaveLength(1)
    expect(lastValue()).toEqual([{ url: '/uploads/next.jpg', name: 'next.jpg' }])
    close()
  })
})

it('a picker that is taken away keeps no form waiting', async () => {
  const { picker, diary, lastValue, close } = page()
  await picker.choose()
  ;(await line(1)).answer(stored('a.jpg'))
  await line(2)
  close()
  // A form that waits for `Uploading` to become false would otherwise stay blocked, since nobody
  // is left to report the end.
  expect(diary.slice(-2)).toEqual(['Uploading', false])
  // The file that was on its way and the one behind it are dropped, as they have no address.
  expect(lastValue().map(({ url }) => url)).toEqual(['/uploads/a.jpg'])
})

describe('the list', () => {
  const paper = { url: '/uploads/a.mp4', name: '' }

  it('comes with names and the posters of videos; a name that is typed stays and is told', async () => {
    const { find, lastValue, set, close } = page({
      modelValue: [paper],
      inputmode: true,
      domain: 'https://a.b',
    })
    const input = find('input') as HTMLInputElement
    input.value = '运动会'
    input.dispatchEvent(new Event('input'))
    expect(lastValue()).toEqual([
      { url: paper.url, name: '运动会', poster: 'https://a.b/uploads/screenshot/a.mp4-1.jpg' },
    ])
    // The page sends back its old, empty name. `adopted` prefers the name in the picker's own
    // entry, so the typed text survives.
    await set({ modelValue: [{ ...paper }] })
    expect(input.value).toBe('运动会')
    // Compares the element itself: `adopted` reuses the entry object and `keyOf` its key, so the
    // input isn't replaced while someone types in it.
    expect(find('input')).toBe(input)
    close()
  })

  it('follows a file that the page itself sends', async () => {
    // Without a `url`, entries are matched by `path`. The picker didn't send this file, so
    // `adopted` takes progress and message from the page.
    const { host, set, find, close } = page({ modelValue: [{ path: 'blob:1#/a.pdf' }] })
    await set({ modelValue: [{ path: 'blob:1#/a.pdf', progress: 30 }] })
    expect(host.textContent).toContain('30%')
    await set({ modelValue: [{ path: 'blob:1#/a.pdf', progress: -1, msg: '上传失败' }] })
    expect(find('[aria-label="重新上传a.pdf"]')).toBeTruthy()
    close()
  })

  it('takes no more than it may hold, and shows no controls to those who only look', async () => {
    const full = page({ modelValue: [paper], limit: 1, title: '视频' })
    expect(full.host.textContent).toContain('1/1')
    await full.picker.choose()
    expect([told(), pick.mock.calls.length]).toEqual(['限制个数:1', 0])
    // There is room for eight more files now, so it is `readonly` that removes the controls and
    // the counter.
    await full.set({ readonly: true, limit: 9 })
    expect(full.host.querySelectorAll('button')).toHaveLength(1)
    expect(full.host.textContent).not.toContain('1/')
    full.close()
  })
})

describe('choosing', () => {
  it('asks for the kind, then for the source, and gives up quietly', async () => {
    const sheet = vi.spyOn(feedback, 'actionSheet').mockResolvedValue({ errMsg: '', tapIndex: 0 })
    const { picker, close } = page({ type: 'all', selectmode: true, uploadConfig: {} })
    await picker.choose()
    expect(sheet.mock.calls.map(([{ itemList }]) => itemList)).toEqual([
      ['图片', '视频', '文件'],
      ['拍摄', '相册中选择'],
    ])
    expect(pick).toHaveBeenCalledWith(expect.objectContaining({ accept: 'image/*', capture: 'environment' }))
    expect(told()).toBe('没有上传url')
    // Closing a sheet rejects. The number of picks stays at one, so the chooser wasn't opened
    // after it.
    sheet.mockRejectedValue({ errMsg: 'cancel' })
    await picker.choose()
    expect(pick).toHaveBeenCalledTimes(1)
    close()
  })

  it('says so when the chooser closes without a file, or a page has taken them all out', async () => {
    const { picker, close } = page({ type: 'image' })
    // Empties the array in place, so the picker finds no files after the handler. `void` makes the
    // handler return undefined instead of the removed files.
    await picker.chooseFile(async (result) => void result.tempFiles.splice(0))
    expect(told()).toBe('没有选择文件')
    pick.mockRejectedValue({ errMsg: 'chooseFile:fail cancel' })
    await picker.chooseFile()
    expect(told()).toBe('未选择图片')
    close()
  })

  it('hands the files to a page that wants them for itself, from a picker that nobody sees', async () => {
    const { picker, host, close } = page({ hidden: true })
    // By returning true the handler keeps the files for the page, which is why no upload starts.
    const handler = vi.fn(async () => true)
    await picker.chooseFile('image', handler, 'album')
    expect(handler).toHaveBeenCalledWith(
      expect.objectContaining({ tempFilePaths: expect.arrayContaining([expect.stringContaining('2.jpg')]) }),
      expect.objectContaining({ type: 'image', sourceType: ['album'] }),
    )
    // The kind may be left out, with the handler in its place.
    await picker.chooseFile(handler)
    expect(handler).toHaveBeenCalledTimes(2)
    expect([lines.length, host.textContent]).toEqual([0, ''])
    close()
  })
})

import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { openApp } from '@/app/testing'
import { deferred } from '@/common/page.fixture'
import { api } from '@/lib/api'
import { getServerUnixTime } from '@/lib/time'
import { clock } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { $uStore, state, type Open } from '@/store'
import { Chat } from './chat'
import { ALL, pageSize, UNREAD, type HistoryReply } from './history'
import { toItem, UPLOAD_FAILED } from './item'
import { keepFile } from './kept-files'
import { chatSend } from './outbox'
import { Player } from './player'
import { Receipts } from './receipts'
import { Relay } from './relay'
import { rolesIn, speakerName } from './roles'
import { readPosition, Roster } from './roster'
import { Sender } from './sender'
import { Thread } from './thread'

const CLASS = { id: 'cls1', type: 'group', username: '一班' } as const
const PICTURES = 7

let opened: ReturnType<typeof openApp>
beforeEach(() => {
  localStorage.clear()
  opened = openApp()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  $uStore('vuex_chat.mine', { id: 'usr1', username: '林老师' })
})
afterEach(() => {
  opened.close()
  vi.restoreAllMocks()
})

const row = (cid: number | string, more = {}) => ({ cid, send: 'stu1', content: `第${cid}条`, ...more })
const page = (cids: number[], chatmore = false) => ({
  status: 200,
  data: cids.map((cid) => row(cid)),
  chatmore,
})
const live = (cid: number, more = {}) => ({ ...row(cid), type: 'group', id: 'stu1', toId: 'cls1', ...more })
const cidsOf = ({ history }: Thread) => history.contentArr.map(({ cid }) => Number(cid))

const paramsOf = (params: Open | object = {}): Open => ({ ...params })

function answer(...replies: (HistoryReply | Promise<HistoryReply>)[]) {
  return vi.spyOn(api, 'getChatList').mockImplementation(async () => (await replies.shift()) as never)
}

async function open(...replies: Parameters<typeof answer>): Promise<Thread> {
  answer(...replies)
  const thread = new Thread(opened.app, CLASS)
  thread.load()
  await vi.waitUntil(() => thread.history.inited)
  return thread
}

test('time labels stand from 6 minutes in the history and from 10 among new rows', async () => {
  const last = getServerUnixTime() - 5000
  const data = [
    row(1, { timestamp: last - 360 }),
    row(2, { timestamp: last - 359 }),
    row(3, { timestamp: last }),
  ]
  const thread = await open({ status: 200, data })
  thread.receive(live(4, { timestamp: last + 599 }))
  thread.receive(live(5, { timestamp: last + 600 }))
  expect(thread.history.contentArr.map(({ timeshow }) => timeshow)).toEqual([true, false, true, false, true])
  expect([1600, 1601].map(pageSize)).toEqual([15, 20])
})

test("today's messages are never below yesterday's time, also if some were recalled or missed", async () => {
  const now = getServerUnixTime()
  const [old, ...today] = [now - 24 * 3600, now - 50, now - 40, now - 30].map((timestamp, index) =>
    row(index + 1, { timestamp }),
  )
  const { history } = await open({ status: 200, data: [old, today[0], today[1]] })
  const labels = () => history.contentArr.filter(({ timeshow }) => timeshow).map(({ cid }) => cid)
  expect(labels()).toEqual(['1', '2'])
  history.remove(({ cid }) => cid === '2')
  expect(labels()).toEqual(['1', '3'])

  const offline = await open({ status: 200, data: [old] })
  offline.getCurcontent({ content: '在', msg: 1 })
  answer({ status: 200, data: [old, ...today] })
  await offline.load()
  expect(offline.history.contentArr.map(({ timeshow }) => timeshow)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test('a new message has its day in a filtered list, also after another was recalled', async () => {
  const now = getServerUnixTime()
  const [old, recent] = [row(1, { timestamp: now - 24 * 3600 }), row(2, { timestamp: now - 180 })]
  const thread = await open({ status: 200, data: [old, recent] })
  answer({ status: 200, data: [old] })
  thread.filter(PICTURES)
  await vi.waitUntil(() => thread.history.inited)
  for (const cid of [3, 4]) thread.receive(live(cid, { timestamp: now }))
  for (const list of thread.lists) list.removeRevoked(new Set(['4']))
  const labels = thread.lists.map(({ contentArr }) => contentArr.map(({ timeshow }) => timeshow))
  expect(labels).toEqual([
    [true, true],
    [true, true, false],
  ])
})

test('a pull before the page ahead has come skips nothing', async () => {
  const second = deferred<HistoryReply>()
  const thread = await open(page([5, 6], true), second.promise, page([1, 2]))
  await thread.history.pull()
  second.resolve(page([3, 4], true))
  await vi.waitUntil(() => thread.history.nextres)
  await thread.history.pull()
  expect(api.getChatList).toHaveBeenLastCalledWith(expect.objectContaining({ startid: '3', endid: '6' }))
  await thread.history.pull()
  expect([cidsOf(thread), thread.history.moredata]).toEqual([[1, 2, 3, 4, 5, 6], false])
})

test('the kept list takes in what comes during a filter, and no reply that is not its own', async () => {
  vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200 })
  const pictures = deferred<HistoryReply>()
  const thread = await open(page([5, 6]), pictures.promise)
  thread.filter(PICTURES)
  const filtered = thread.history
  thread.receive(live(7))
  thread.receive(live(8, { toId: 'cls2' }))
  thread.filter(ALL)
  pictures.resolve(page([1]))
  await vi.waitUntil(() => filtered.inited)
  expect(cidsOf(thread)).toEqual([5, 6, 7])
})

test('after an outage the missed rows come in order, and an own one once', async () => {
  const thread = await open(page([4, 6]))
  const { uuid } = thread.getCurcontent({ content: '在', msg: 1 }).item
  answer({ status: 200, data: [row(4), row(6), row(7), row(8, { mine: true, uuid })] })
  await thread.load()
  thread.receive(live(8, { mine: true, uuid }))
  expect(cidsOf(thread)).toEqual([4, 6, 7, 8])
})

test('of two loads at once, the later one counts, too', async () => {
  const thread = await open(page([1]))
  const later = page([7, 8, 9], true)
  answer(page([7, 8], true), later, page([5, 6]), later, page([5, 6]))
  await Promise.all([thread.load(), thread.load()])
  expect(cidsOf(thread)).toEqual([7, 8, 9])
})

describe("the member's own message whose echo got lost", () => {
  test.each([false, true])('stands above its answers after a restart (echo first: %s)', async (isEchoed) => {
    const reply = deferred<HistoryReply>()
    answer(reply.promise)
    const thread = new Thread(opened.app, CLASS)
    const { uuid } = thread.getCurcontent({ content: '几点放学？', msg: 1 }).item
    const loaded = thread.load()
    if (isEchoed) thread.receive(live(5, { mine: true, uuid }))
    reply.resolve({ status: 200, data: [row(4), row(5, { mine: true, uuid }), row(6)] })
    await loaded
    expect(cidsOf(thread)).toEqual([4, 5, 6])
  })

  test.each([0, 1, 2])('comes with its page after a long outage (echoes: %i)', async (echoes) => {
    const thread = await open(page([4]))
    const { uuid } = thread.getCurcontent({ content: '几点放学？', msg: 1 }).item
    answer(page([7, 8], true), { status: 200, data: [row(4), row(5, { mine: true, uuid }), row(6)] })
    await thread.load()
    for (let echo = 0; echo < echoes; echo++) thread.receive(live(5, { mine: true, uuid }))
    expect(cidsOf(thread)).toEqual([7, 8])
    await thread.history.pull()
    expect(cidsOf(thread)).toEqual([4, 5, 6, 7, 8])
  })

  test('does not stay at the end if it was stored by a request and is in an older page', async () => {
    vi.spyOn(api, 'chatMessage').mockResolvedValueOnce({ status: 200 }).mockResolvedValue({})
    $uStore('vuex_msglist', [{ id: 'cls1' }])
    const thread = await open(page([4]))
    const stopListening = events.on('chat-posted', (uuids) => thread.posted.push(...uuids))
    for (const content of ['几点放学？', '在吗'])
      chatSend(opened.app, thread.getCurcontent({ content, msg: 1 }))
    await vi.waitUntil(() => thread.posted.length)
    stopListening()
    answer(page([77, 78], true), page([77, 78], true), page([75, 76], true))
    await thread.load()
    expect(thread.history.contentArr.map(({ content }) => content)).toEqual(['第77条', '第78条', '在吗'])
    expect(opened.app.$socket.unechoed.map(({ mine }) => mine.content)).toEqual(['在吗'])
  })

  test('is not sent again after it was recalled, here or on another device', async () => {
    vi.spyOn(api, 'chatMessage').mockResolvedValue({})
    vi.spyOn(api, 'setChatDel').mockResolvedValue({ status: 200 })
    const thread = await open(page([4]))
    const data = [5, 6, 7].map((cid) => {
      const outgoing = thread.getCurcontent({ content: `第${cid}条`, msg: 1 })
      chatSend(opened.app, outgoing)
      const { uuid, timestamp } = outgoing.item
      return row(cid, { mine: true, send: 'usr1', uuid, timestamp })
    })
    answer({ status: 200, data })
    await thread.load()
    await thread.revoke(thread.history.find(5)!)
    answer({ status: 200, data: [data[2]] }, { status: 200, data: [data[2]] })
    await thread.load()
    expect(cidsOf(thread)).toEqual([4, 7])
    expect(opened.app.$socket.unechoed.map(({ mine }) => mine.content)).toEqual(['第7条'])
  })
})

test('what is being sent stays at the end, and a refused message where it is until it is sent again', async () => {
  vi.spyOn(api, 'chatMessage').mockResolvedValue({ status: 200 })
  $uStore('vuex_msglist', [{ id: 'cls1' }])
  const chat = new Chat(opened.app, CLASS)
  answer(page([4]))
  await chat.catchUp()
  const { thread } = chat
  const [refused, sent] = ['一', '二'].map((content) => thread.getCurcontent({ content, msg: 1 }).item)
  thread.receive(live(0, { system: true, content: 'error', mine: true, uuid: refused.uuid }))
  for (const cid of [5, 6]) thread.receive(live(cid))
  const shown = () => thread.history.contentArr.map(({ content }) => content)
  expect(shown()).toEqual(['第4条', '一', 'error', '第5条', '第6条', '二'])
  new Sender(chat, vi.fn()).retry(refused)
  thread.receive(live(7, { mine: true, uuid: sent.uuid }))
  thread.receive(live(9, { mine: true, uuid: refused.uuid }))
  thread.receive(live(8))
  expect(shown()).toEqual(['第4条', 'error', '第5条', '第6条', '二', '第8条', '一'])
})

test('what failed stands where it was written when the chat is opened again, also among older pages', async () => {
  const start = getServerUnixTime()
  const at = (minute: number) => start + 60 * minute
  const { $socket } = opened.app
  const to = { ...CLASS, id: 'cls5' }
  $socket.speakFor('usr1')
  for (const minute of [1, 6]) {
    const uuid = `文字${minute}`
    vi.spyOn(clock, 'now').mockReturnValue(at(minute) * 1000)
    void $socket.chat({ mine: { id: 'usr1', uuid, content: uuid }, to })
    $socket.settle({ id: 'usr1', toId: to.id, uuid, system: true, content: 'error' })
  }
  vi.spyOn(files, 'ready').mockResolvedValue()
  vi.spyOn(files, 'copy').mockImplementation(async (_from, path) => ({ path }) as never)
  vi.spyOn(files, 'localUrl').mockReturnValue('/4.png')
  const photo = { uuid: '照片4', send: 'usr1', msg: 2, content: 'img[/4.png]', timestamp: at(4) }
  await keepFile({ ...toItem(photo, to.id), path: '/4.png' }, 0)

  const pageOf = (...cids: number[]) => cids.map((cid) => row(cid, { timestamp: at(cid) }))
  answer({ status: 200, data: pageOf(5, 7), chatmore: true }, { status: 200, data: pageOf(2, 3) })
  const thread = new Thread(opened.app, to)
  await thread.load()
  const shown = () => thread.history.contentArr.map(({ cid, uuid }) => cid || uuid)
  await vi.waitFor(() => expect(shown()).toEqual(['文字1', '照片4', '5', '文字6', '7']))
  await thread.history.pull()
  expect(shown()).toEqual(['文字1', '2', '3', '照片4', '5', '文字6', '7'])
})

describe('a recalled message', () => {
  const HOUR = 3600
  const PAGE = 3
  /** The hours since the messages of the conversation were sent, by id. */
  let ages: Map<number, number>
  let request: ReturnType<typeof vi.spyOn>

  beforeEach(() => {
    ages = new Map([1, 2, 3, 4, 5, 6, 7, 8, 9].map((cid) => [cid, cid === 1 ? 30 : 10 - cid]))
    request = vi.spyOn(api, 'getChatList').mockImplementation(async (params) => {
      const { flag, startid } = paramsOf(params)
      const found = [...ages].filter(([cid]) => cid < Number(startid ?? 99) && (flag === 'all' || cid !== 9))
      const data = found.map(([cid, hours]) => row(cid, { timestamp: getServerUnixTime() - hours * HOUR }))
      return { status: 200, data: data.slice(-PAGE), chatmore: data.length > PAGE, newnum: 2 } as never
    })
  })

  test('goes from older pages, too, and from the one loaded in advance', async () => {
    const thread = new Thread(opened.app, CLASS)
    await thread.load()
    await thread.history.pull()
    for (const cid of [2, 5]) ages.delete(cid)
    await thread.load()
    expect(cidsOf(thread)).toEqual([4, 6, 7, 8, 9])
    await thread.history.pull()
    expect(cidsOf(thread)).toEqual([1, 3, 4, 6, 7, 8, 9])
    // Nobody can recall the first one any more, so its page isn't needed.
    request.mockClear()
    await thread.load()
    expect(request).toHaveBeenCalledTimes(3)
  })

  test('also goes if the comparison has failed before, a day after it could be recalled', async () => {
    const thread = new Thread(opened.app, CLASS)
    await thread.load()
    ages.delete(8)
    request.mockResolvedValueOnce({}).mockResolvedValueOnce({})
    expect(await thread.load()).toBe(false)
    vi.spyOn(clock, 'now').mockReturnValue(clock.now() + 23 * HOUR * 1000)
    await thread.load()
    expect(cidsOf(thread)).toEqual([7, 9])
  })

  test('no longer counts as new', async () => {
    const thread = new Thread(opened.app, CLASS)
    await thread.load()
    ages.delete(8)
    await thread.load()
    expect([cidsOf(thread), thread.history.newnum]).toEqual([[7, 9], 1])
  })

  test('goes under "未读", and one that was read stays', async () => {
    $uStore('vuex_msglist', [{ id: 'cls1', notice: 1 }])
    const thread = new Thread(opened.app, CLASS)
    await thread.load()
    thread.receive(live(9, { timestamp: getServerUnixTime() }))
    ages.delete(7)
    await thread.load()
    expect([thread.history.moreindex, cidsOf(thread)]).toEqual([UNREAD, [6, 8, 9]])
  })
})

test('a refused message that is sent again is one with its row, whether it arrives or not', async () => {
  const thread = await open(page([4]))
  const { item } = thread.getCurcontent({ content: '在', msg: 1 })
  const refuse = () =>
    thread.receive(live(0, { system: true, content: 'error', mine: true, uuid: item.uuid }))
  refuse()
  item.upload = undefined
  refuse()
  expect(item.upload).toBe(UPLOAD_FAILED)
  thread.receive(live(5, { mine: true, uuid: item.uuid }))
  expect(item.cid).toBe('5')
})

test('the read position is reported once and never goes back', async () => {
  $uStore('vuex_msglist', [{ id: 'cls1', num: 5, email: 1, notice: 0 }])
  const report = vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200 })
  const thread = await open(page([99, 120]), page([7]))
  thread.getCurcontent({ content: '未确认', msg: 1 })
  await thread.backSetRead()
  await thread.backSetRead()
  thread.filter(PICTURES)
  await vi.waitUntil(() => thread.history.inited)
  await thread.backSetRead()
  expect(report.mock.calls).toEqual([[{ mid: 'usr1', sid: 'cls1', cid: '120' }]])
  expect(state.vuex_msglist[0].num).toBe(1)
  for (const cid of ['120', '7']) thread.chatNotice({ id: 'cls1', mid: 'stu1', cid })
  expect(thread.readids).toEqual({ stu1: '120' })
  const waiting = [row(1), row(2, { msg: 8 }), row(3, { msg: 5 })].map((one) => toItem(one, 'cls1'))
  expect(readPosition(waiting)).toBe('1')
})

test('under "未读" nothing counts as read before the oldest page has been shown', async () => {
  $uStore('vuex_msglist', [{ id: 'cls1', num: 3, notice: 1 }])
  const report = vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200, data: 1 })
  const notice = row(2, { msg: 8 })
  const chat = new Chat(opened.app, CLASS)
  answer({ status: 200, data: [notice, row(3)], chatmore: true }, page([1]))
  chat.thread.load()
  chat.show()
  await vi.waitUntil(() => chat.history.nextres)
  chat.thread.receive(live(4))
  new Player(chat, () => null).play(toItem(row(3, { msg: 5, content: 'voice(/a.mp3)[4]' }), 'cls1'))
  await chat.reportRead()
  expect(report).not.toHaveBeenCalled()
  await chat.history.pull()
  await chat.reportRead()
  expect(report.mock.calls).toEqual([[{ mid: 'usr1', sid: 'cls1', cid: '4' }]])
})

test.each([
  ['未读', UNREAD],
  ['全部', ALL],
])(
  'under "%s" an outage of more than a page leaves no gap, and nothing unseen counts as read',
  async (_filter, moreindex) => {
    $uStore('vuex_msglist', [{ id: 'cls1', num: 1, notice: moreindex === UNREAD ? 1 : 0 }])
    const report = vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200 })
    const chat = new Chat(opened.app, CLASS)
    answer({ status: 200, data: [row(1), row(2, { msg: 8 })] })
    await chat.catchUp()
    chat.show()
    report.mockClear()

    chat.breakOff()
    chat.thread.receive(live(9))
    vi.spyOn(api, 'getChatList').mockImplementation(async (params) => {
      const rows = [1, 2, 3, 4, 5, 6, 7, 8, 9].filter((cid) => cid < Number(paramsOf(params).startid ?? 10))
      return { ...page(rows.slice(-3), rows.length > 3), newnum: 6 } as never
    })
    await chat.catchUp()
    expect([cidsOf(chat.thread), chat.history.moredata, chat.history.newnum]).toEqual([[7, 8, 9], true, 6])
    await chat.history.pull()
    await chat.reportRead()
    expect(report).not.toHaveBeenCalled()
    await chat.history.pull()
    await chat.reportRead()
    expect(cidsOf(chat.thread)).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])
    expect(report.mock.calls).toEqual([[{ mid: 'usr1', sid: 'cls1', cid: '9' }]])
  },
)

test.each([
  ['the last notice is', ({ thread }: Chat) => thread.setMsgListRead(toItem(row(2, { msg: 8 }), 'cls1'))],
  ['all notices are', (chat: Chat) => new Receipts(chat, (_id, request) => request()).signAll()],
])('what an outage kept away doesn’t count as read when %s signed', async (_what, sign) => {
  $uStore('vuex_msglist', [{ id: 'cls1', num: 1, notice: 1 }])
  vi.spyOn(feedback, 'modal').mockResolvedValue({ confirm: true, cancel: false, errMsg: '' })
  vi.spyOn(api, 'setNoticeAllRead').mockResolvedValue({ status: 200, data: true })
  const report = vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200 })
  const chat = new Chat(opened.app, CLASS)
  answer({ status: 200, data: [row(2, { msg: 8 })] })
  await chat.catchUp()
  chat.show()
  vi.spyOn(api, 'getChatList').mockImplementation(async (params) => {
    const rows = [1, 2, 3, 4, 5, 6, 7, 8, 9].filter((cid) => cid < Number(paramsOf(params).startid ?? 10))
    return page(rows.slice(-3), rows.length > 3) as never
  })
  chat.breakOff()
  await chat.catchUp()
  await sign(chat)
  chat.thread.followNotices()
  await vi.waitUntil(() => chat.history.nextres)
  await chat.reportRead()
  expect([cidsOf(chat.thread), chat.history.moreindex]).toEqual([[7, 8, 9], ALL])
  expect(report).not.toHaveBeenCalled()
  await chat.history.pull()
  await chat.history.pull()
  await chat.reportRead()
  expect(report.mock.calls).toEqual([[{ mid: 'usr1', sid: 'cls1', cid: '9' }]])
})

test('what an outage kept away from a list of pictures counts as read once the whole history is shown', async () => {
  const report = vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200 })
  const chat = new Chat(opened.app, CLASS)
  answer(page([1, 2]), page([1]))
  await chat.catchUp()
  chat.show()
  chat.thread.filter(PICTURES)
  await vi.waitUntil(() => chat.history.inited)
  report.mockClear()
  chat.breakOff()
  answer(page([1, 4]), page([1, 2, 3, 4]))
  await chat.catchUp()
  expect(report).not.toHaveBeenCalled()
  chat.thread.filter(ALL)
  expect(report.mock.calls).toEqual([[{ mid: 'usr1', sid: 'cls1', cid: '4' }]])
})

test('a newest page that got lost is asked for again', async () => {
  const wait = vi.spyOn(clock, 'setTimeout').mockImplementation(((retry: () => void) => {
    queueMicrotask(retry)
  }) as never)
  $uStore('vuex_device.netStatus', 2)
  const chat = new Chat(opened.app, CLASS)
  answer({}, {}, page([1]))
  await chat.catchUp()
  await vi.waitUntil(() => chat.history.inited)
  expect([cidsOf(chat.thread), wait.mock.calls.map(([, ms]) => ms)]).toEqual([[1], [5000, 10_000]])
})

test('ids with more digits than a number holds stay apart, in order and as they are', async () => {
  vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200 })
  const revoke = vi.spyOn(api, 'setChatDel').mockResolvedValue({ status: 200 })
  const [first, second, third] = ['9999999999999999999', '10000000000000000001', '10000000000000000002']
  const thread = await open({ status: 200, data: [row(first)] })
  for (const cid of [second, third, third])
    thread.receive({ ...row(cid), type: 'group', id: 'stu1', toId: 'cls1' })
  answer({ status: 200, data: [first, second, third].map((cid) => row(cid)) })
  await thread.load()
  const ids = () => thread.history.contentArr.map(({ cid }) => cid)
  expect(ids()).toEqual([first, second, third])
  await thread.revoke(thread.history.find(second)!)
  expect([revoke.mock.lastCall?.[0], ids()]).toEqual([
    expect.objectContaining({ cid: second }),
    [first, third],
  ])
})

test('"全部转发" sends from the bottom of the list up, chosen entries in the order of choosing', async () => {
  vi.spyOn(feedback, 'modal').mockResolvedValue({ confirm: true, cancel: false, errMsg: '' })
  const copies = ['答', '问'].map((content) => ({ content, text: content, msg: 1, cid: content }))
  $uStore('vuex_copy', copies)
  const send = vi.spyOn(opened.app, 'chatSend').mockResolvedValue(undefined)
  const sent = () => send.mock.calls.splice(0).map(([mine]) => mine?.content)
  vi.useFakeTimers()
  const relay = new Relay(new Chat(opened.app, CLASS))
  await relay.send()
  await vi.advanceTimersByTimeAsync(2000)
  expect(sent()).toEqual(['问', '答'])
  for (const entry of relay.copies) relay.choose(entry)
  await relay.send()
  await vi.advanceTimersByTimeAsync(2000)
  vi.useRealTimers()
  expect(sent()).toEqual(['答', '问'])
})

test('a notice that families have signed is revoked only after a question', async () => {
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ confirm: false, cancel: true, errMsg: '' })
  const revoke = vi.spyOn(api, 'setChatDel').mockResolvedValue({ status: 200 })
  $uStore('vuex_group', [{ fromid: 'cls1', stunum: 2, teleList: [{ fromid: 'stu1' }, { fromid: 'stu2' }] }])
  const thread = await open(page([]))
  const revokeNotice = (reader: string) =>
    thread.revoke(toItem(row(1, { msg: 8, send: 'usr1', reader }), 'cls1'))
  await revokeNotice('stu1')
  expect(modal).toHaveBeenCalledWith(expect.objectContaining({ content: expect.stringContaining('1人') }))
  expect(revoke).not.toHaveBeenCalled()
  await revokeNotice('')
  expect([modal.mock.calls.length, revoke.mock.calls.length]).toEqual([1, 1])
})

test('playing marks a voice message, and leaves a spoken notice to be signed', async () => {
  const report = vi.spyOn(api, 'setChatRead').mockResolvedValue({ status: 200, data: 1 })
  const [voice, notice] = [5, 8].map((msg) => toItem(row(msg, { msg, content: 'voice(/a.mp3)[4]' }), 'cls1'))
  const chat = new Chat(opened.app, CLASS)
  answer(page([]))
  await chat.catchUp()
  const player = new Player(chat, () => null)
  for (const item of [notice, voice]) player.play(item)
  await vi.waitUntil(() => voice.read)
  expect([notice.read, report.mock.calls]).toEqual([false, [[{ mid: 'usr1', sid: 'cls1', cid: '5' }]]])
})

test('a guardian reads and signs for the child', () => {
  const teleList = [
    { fromid: 'usr1' },
    { fromid: 'usr2' },
    { fromid: 'stu1', firstinfo: { fromid: 'par1' } },
    { fromid: 'stu2' },
  ]
  const roster = new Roster('usr1', CLASS, { teleList })
  const readeres = roster.getReaderes({ stu1: '100', par1: '120', stu2: '99', usr2: '130' })
  expect(readeres).toEqual({ stu1: '120', stu2: '99' })
  const readnums = ['120', '99'].map((cid) => roster.getReadnums(readeres, toItem(row(cid), 'cls1')))
  expect([readnums, roster.getReadTotal]).toEqual([[1, 2], 2])
  expect(roster.getReadernums(toItem(row(1, { send: 'usr1', reader: 'par1,stu1,usr2' }), 'cls1'))).toBe(1)
})

test('a guardian speaks under the child of that class; a leader posts notices to the staff', () => {
  const father = { uniquecode: 'par1', mem_id: 9 }
  const teleList = [{ username: '妹妹', firstparent: '9', first_relation: '爸爸' }]
  const names = ['cls2', 'dep2'].map((fromid) => speakerName('陆', father, { fromid, teleList }))
  expect(names).toEqual(['陆(妹妹爸爸)', '陆'])
  expect(rolesIn(father, CLASS)).toMatchObject({ getNoteFlag: true, headerFlag: false, subheaderFlag: false })
  const locks = (role_id: string) =>
    rolesIn({ uniquecode: 'usr1', schoolcode: 's1', role_id }, { id: 's1-teach', type: 'group' }).locksNotice
  expect(['7,10', '1'].map(locks)).toEqual([true, false])
})

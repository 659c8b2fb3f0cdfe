/*
 * Checks the conversation list from an incoming message to the badge: labels, new entries,
 * counters, repeated or late messages, notifications, sorting and fetching. Each test drives an
 * opened app through its methods and reads the result from the shared store, from mocked app
 * methods for push and sound, or from listeners on the tab bar events. The setup signs in usr1,
 * shows the tabs, puts a chat page on the page stack and lets the service answer with nothing.
 * Tests then change the store, the routes or the answers before they act, so the order of those
 * steps matters.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { api } from '@/lib/api'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { pages, type PageRecord } from '@/runtime/pages'
import { $uStore, state, type MsgListEntry } from '@/store'
import type { ChatMessage } from './conversations'
import { outdateLists } from './list-fetches'
import { openApp } from './testing'

/**
 * Passed to openApp in place of the app's own methods, so that notifications and sounds can be
 * counted.
 */
const createPushMessage = vi.fn(async () => undefined)
const sendAudio = vi.fn()
const show = vi.fn()
const hide = vi.fn()
/** The routes of the open pages. */
let routes: string[]
let opened: ReturnType<typeof openApp>
let stops: (() => void)[]

beforeEach(() => {
  vi.clearAllMocks()
  routes = ['pages_index/message/chat']
  // The stack is built from `routes` at each call, so a test can close the chat page by assigning
  // a new array after the setup.
  vi.spyOn(pages, 'stack').mockImplementation(() => routes.map((route) => ({ route }) as PageRecord))
  opened = openApp({ createPushMessage, sendAudio })
  $uStore('vuex_user', { userInfo: { uniquecode: 'usr1', schoolcode: 'sch1' }, tabshow: 1 })
  $uStore('vuex_chat.mine', { id: 'usr1' })
  // An answer without a status and data brings no list. Tests that need one replace this mock.
  vi.spyOn(api, 'getMsgList').mockResolvedValue({})
  vi.spyOn(api, 'getMessage').mockResolvedValue({})
  // Tests may push further unsubscribers here; the teardown runs them all, so no listener reaches
  // the next test.
  stops = [events.on('show-tabbar-dot', show), events.on('hidden-tabbar-dot', hide)]
})
afterEach(() => {
  stops.forEach((stop) => stop())
  opened.close()
})

const list = () => state.vuex_msglist
const fromParent: ChatMessage = {
  type: 'friend',
  id: 'par2',
  toId: 'usr1',
  cid: 9,
  content: '您好',
  timestamp: 90,
}
const entry = (id: string, timestamp: number, more: Partial<MsgListEntry> = {}): MsgListEntry => ({
  id,
  timestamp,
  content: id,
  ...more,
})

// The label and the word can disagree. For 'img[/a.png]' msg 8 makes the label '[通知]', while the
// word follows the content and is 'image'. '什么' has no wrapper to go by, so msg 6 decides both. A
// lone '<' must survive, and a missing content gives an empty label.
test.each([
  ['notice[a b]', 1, '[通知]', 'text'],
  ['img[/a.png]', 8, '[通知]', 'image'],
  ['voice(/a.mp3)[3]', 1, '[语音]', 'audio'],
  ['什么', 6, '[文件]', 'file'],
  ['packet[1]', 1, '[红包]', 'packet'],
  ['好face[[赞]]', 1, '[表情]', 'face'],
  ['1 < 2', 1, '1 < 2', 'text'],
  [undefined, undefined, '', 'text'],
])('%j with msg %j is shown as %j and holds %j', (content, msg, label, word) => {
  const { app } = opened
  expect([app.getMsglistContent(content, msg), app.getMsglistContent(content, msg, true)]).toEqual([
    label,
    word,
  ])
})

test('only a parent’s mail is called one', () => {
  const labelFor = (send?: string) => opened.app.getMsglistContent('email[早点来]', 9, { send })
  // A missing sender counts as a parent. With usr2 the text stays as written, because only the
  // wrapper looks like a mail.
  expect([labelFor(), labelFor('par2'), labelFor('usr2')]).toEqual(['[留言]', '[留言]', 'email[早点来]'])
})

describe('a message', () => {
  test('of somebody new begins a conversation, counts, and is told of', () => {
    opened.app._getChatMessage({ ...fromParent, username: '王妈妈', avatar: '/w.png' })
    const filed = {
      id: 'par2',
      type: 'friend',
      username: '王妈妈',
      avatar: '/w.png',
      num: 1,
      content: '您好',
      cid: '9',
    }
    // The numeric cid 9 is filed as the text '9', because ids are compared as texts.
    expect(list()).toEqual([expect.objectContaining(filed)])
    expect(createPushMessage).toHaveBeenCalledWith(
      {},
      expect.objectContaining({ page: '/pages_index/message/chat' }),
    )
    expect([sendAudio.mock.calls.length, show.mock.calls]).toEqual([1, [[3, 1]]])
  })

  test('adds to counters that came as texts, whichever kind it is', () => {
    $uStore('vuex_msglist', [entry('par2', 1, { num: 3, notice: 1 })])
    // Set by its path to get a text into the counter. Adding without conversion would make '2' and
    // 1 into '21' instead of 3.
    $uStore('vuex_msglist.0.email', '2')
    opened.app._getChatMessage({ ...fromParent, content: 'email[请假]', msg: 9, send: 'par2' })
    // It needs a cid of its own: with 9 again it would be taken for a repeat and change nothing.
    // num goes from 3 to 5 over both messages, while email and notice rise by one each.
    opened.app._getChatMessage({ ...fromParent, cid: 10, content: 'notice[开会]', msg: '8' })
    expect(list()[0]).toMatchObject({ num: 5, email: 3, notice: 2, content: '[通知]' })
  })

  // Unless a friend's message brings its own name, newConversation looks the partner up in the
  // book by the form of the id: a beginning like 'cls', or an ending like '-teach'. 9001 fits no
  // form, so nothing is filed for it. The message without fields has an empty conversation id and
  // is dropped, too.
  test.each<[string, ChatMessage, Partial<MsgListEntry> | undefined]>([
    [
      'one’s own',
      { mine: true, type: 'friend', id: 'usr1', toId: 'stu5', content: '收到' },
      { id: 'stu5', username: '小明' },
    ],
    [
      'a class’s',
      { type: 'group', id: 'par2', toId: 'cls4', content: '到' },
      { id: 'cls4', type: 'group', num: 1 },
    ],
    [
      'a department’s',
      { type: 'group', id: 'usr2', toId: 'dep3', content: '到' },
      { id: 'dep3', username: '教务处' },
    ],
    [
      'the staff group’s',
      { type: 'group', id: 'usr2', toId: 'sch1-teach', content: '到' },
      { id: 'sch1-teach' },
    ],
    ['an unknown custom group’s', { type: 'group', id: 'usr2', toId: 9001, content: '到' }, undefined],
    ['the service’s own', { ...fromParent, system: true, content: 'offline' }, undefined],
    ['a nameless', {}, undefined],
  ])('in a conversation that is not listed yet: %s', (_whose, message, filed) => {
    $uStore('vuex_contact', {
      classes: [{ fromid: 'cls4', username: '七1班' }],
      departes: [{ fromid: 'dep3', username: '教务处' }],
      groupes: [{ fromid: 'sch1-teach', username: '全体' }],
      stumem: [{ fromid: 'stu5', username: '小明' }],
    })
    opened.app._getChatMessage({ cid: 3, timestamp: 5, ...message })
    expect(list()).toEqual(filed ? [expect.objectContaining(filed)] : [])
    // One's own message creates the entry but must not count as unread, sound or notify.
    if (message.mine)
      expect([list()[0]?.num, sendAudio.mock.calls, createPushMessage.mock.calls]).toEqual([0, [], []])
  })

  test('that was refused is reported to its sender, unless a line in the open chat does', () => {
    const toast = vi.spyOn(feedback, 'toast')
    $uStore('vuex_msglist', [entry('cls4', 100, { username: '七1班' })])
    const refused = { type: 'group', id: 'usr1', toId: 'cls4', mine: true, system: true, content: 'error' }
    opened.app._getChatMessage(refused)
    // With cls4 as the open chat the second refusal stays silent, so the single toast comes from
    // the first call, which also shows that the title uses the listed name.
    $uStore('vuex_chat.to', { id: 'cls4' })
    opened.app._getChatMessage(refused)
    expect(toast.mock.calls).toMatchObject([[{ title: '七1班：消息没有发出' }]])
  })

  test('that comes again, or that a fetch has brought already, is counted once and takes nobody back', () => {
    // An entry without `counted` is taken to include everything up to its cid. So 9 is a repeat
    // and 4 is older, and the entry comes back unchanged, with its text and timestamp.
    $uStore('vuex_msglist', [entry('par2', 100, { cid: '9', num: 1, content: '最新' })])
    opened.app._getChatMessage(fromParent)
    opened.app._getChatMessage({ ...fromParent, mine: true, id: 'usr1', toId: 'par2', cid: 4 })
    expect(list()).toEqual([expect.objectContaining({ num: 1, content: '最新', timestamp: 100 })])
  })

  test('that was overtaken counts as unread, once, and leaves the preview to the newest', () => {
    $uStore('vuex_msglist', [entry('par2', 100, { cid: 9, num: 0 })])
    // Starting from 9, the ids 12, 10 and 11 count once each, while the second 10 and 12 are
    // repeats and 8 lies before the loaded list. That makes 3. Only 12 sets the preview, as 10 and
    // 11 are older than the entry's cid by then.
    for (const cid of [12, 10, 10, 12, 8, 11])
      opened.app._getChatMessage({ ...fromParent, cid, content: `第${cid}条` })
    expect(list()).toEqual([expect.objectContaining({ num: 3, cid: '12', content: '第12条' })])
    // Stored by an earlier version of the app.
    $uStore('vuex_msglist.0.counted', { upTo: 9, since: [10, 11, 12] })
    // The ids 13 to 112 exceed the 30 that are kept. After the first round `since` holds 83 to 112
    // and `upTo` is 82, so the second round finds each id in one or the other, and num ends at 3 +
    // 100.
    const many = Array.from({ length: 100 }, (_, index) => 13 + index)
    for (const cid of [...many, ...many]) opened.app._getChatMessage({ ...fromParent, cid })
    expect(list()[0]?.num).toBe(103)
  })

  test('whose id has more digits than a number holds isn’t taken for its neighbour', () => {
    // As numbers, the first three would all become 1e19 and look like repeats. Compared as plain
    // texts, '9…' would come after '1…' although it has one digit fewer. The fourth repeats the
    // second and must not count.
    for (const cid of [
      '9999999999999999999',
      '10000000000000000001',
      '10000000000000000002',
      '10000000000000000001',
    ])
      opened.app._getChatMessage({ ...fromParent, cid })
    expect(list()).toEqual([expect.objectContaining({ num: 3, cid: '10000000000000000002' })])
  })

  // The last two columns are the unread count and the number of notifications. They follow
  // different conditions: an open chat keeps num at 0 even in the background or under another
  // page, but the member is still notified unless the chat is in view.
  test.each([
    ['before one’s eyes', {}, 0, 0],
    ['with the app in the background', { hidden: true }, 0, 1],
    ['under another page', { route: '/pages/mine/mine' }, 0, 1],
    ['in another conversation', { to: 'par3' }, 1, 1],
    ['in one that failed to open', { isMissing: true, route: '/pages/mine/mine' }, 1, 1],
    ['before one’s eyes, a mail', { content: 'email[x]' }, 0, 0],
  ])(
    '%s',
    (
      _where,
      place: { hidden?: boolean; route?: string; to?: string; isMissing?: boolean; content?: string },
      num,
      notices,
    ) => {
      opened.app.globalData.appshow = !place.hidden
      // Empties the page stack while `vuex_chat.to` still names the conversation. That name alone
      // must not make the chat count as open.
      if (place.isMissing) routes = []
      $uStore('vuex_device.route', place.route ?? '/pages_index/message/chat?username=x')
      $uStore('vuex_chat.to', { id: place.to ?? 'par2' })
      opened.app._getChatMessage({ ...fromParent, content: place.content ?? '您好' })
      expect([list()[0]?.num, createPushMessage.mock.calls.length]).toEqual([num, notices])
      // A mail raises `email` even in an open chat where num stays 0. `unread` subtracts one from
      // the other and stops at 0, so the badge can't fall below zero.
      expect(list()[0]?.email).toBe(place.content ? 1 : 0)
    },
  )
})

describe('a message of a group that isn’t listed', () => {
  const inGroup = (toId: string, cid: number): ChatMessage => ({
    type: 'group',
    id: 'usr2',
    toId,
    cid,
    content: '到',
  })
  const reply = (...res: MsgListEntry[]) => ({
    status: 200,
    data: { contact: { mems: [] }, res: [entry('usr3', 1), ...res] },
  })

  // The fetch for an unlisted group comes after a delay, so the tests move the clock themselves.
  beforeEach(() => vi.useFakeTimers())
  afterEach(() => {
    vi.useRealTimers()
    outdateLists()
  })

  test('fetches the list once, and is told of when its group is there', async () => {
    // The first answer brings no list, so the group is still unknown and nothing is told. The
    // second lists 9005 with num 2, which already includes both messages.
    const ask = vi
      .spyOn(api, 'getMsgList')
      .mockResolvedValueOnce({})
      .mockResolvedValue(reply(entry('9005', 7, { cid: 8, num: 2 })))
    for (const cid of [7, 8]) opened.app._getChatMessage(inGroup('9005', cid))
    await vi.advanceTimersByTimeAsync(1000)
    expect([ask.mock.calls.length, createPushMessage.mock.calls]).toEqual([1, []])
    await opened.app.getMsgList()
    expect(list()).toEqual([
      expect.objectContaining({ id: '9005', num: 2 }),
      expect.objectContaining({ id: 'usr3' }),
    ])
    // Two messages waited for the group, but one notification goes out once it is listed.
    expect(createPushMessage.mock.calls).toEqual([[{}, expect.objectContaining({ id: '9005' })]])
    // Passing more time proves that no further fetch was left scheduled after the group had been
    // found.
    await vi.advanceTimersByTimeAsync(5000)
    expect(ask).toHaveBeenCalledTimes(2)
  })

  test('waits for a fetch that is on its way, and isn’t asked for again once it is known to be a stranger’s', async () => {
    const ask = vi.spyOn(api, 'getMsgList').mockImplementation(async () => {
      await new Promise((resolve) => setTimeout(resolve, 500))
      return reply()
    })
    // Deliberately not awaited: the message has to arrive during the 500 ms that this fetch takes.
    void opened.app.getMsgList()
    opened.app._getChatMessage(inGroup('9006', 7))
    await vi.advanceTimersByTimeAsync(400)
    expect(ask).toHaveBeenCalledTimes(1)
    // The answer under way may have been made before the message, so one more fetch follows. As
    // that one doesn't list 9006 either, later messages of the group cause no request.
    await vi.advanceTimersByTimeAsync(5000)
    expect(ask).toHaveBeenCalledTimes(2)
    for (const cid of [8, 9]) opened.app._getChatMessage(inGroup('9006', cid))
    await vi.advanceTimersByTimeAsync(5000)
    expect([ask.mock.calls.length, createPushMessage.mock.calls]).toEqual([2, []])
  })
})

test('the school’s groups stand first, then what the member pinned, then the newest', () => {
  $uStore('vuex_user.config', '{"top":"usr7,9001,usr404"}')
  const ids = ['usr3', 'usr7', 'edu1-bureau', 'sch1-duty', 'usr4', 'sch1-teach', 'usr5']
  // Positions serve as timestamps, so usr5 at place 6 ties with usr8 and keeps its lead from the
  // given order. The pinned usr404 has no conversation and is passed over.
  const given = [
    ...ids.map((id, at) => entry(id, at)),
    { id: '9001', timestamp: 0, content: 'x' },
    entry('usr8', 6),
  ]
  // usr9 has the latest timestamp but an empty content, which removes it. With the third argument
  // the sorted list is returned and the store stays empty.
  const sorted = opened.app.sortMsgList([...given, entry('usr9', 99, { content: '' })], true, true)
  const order = ['sch1-teach', 'sch1-duty', 'edu1-bureau', 'usr7', '9001', 'usr5', 'usr8', 'usr4', 'usr3']
  expect([sorted?.map(({ id }) => id), list()]).toEqual([order, []])
})

test('a conversation without a message stays in the list', () => {
  opened.app.sortMsgList(
    [{ id: 'cls4', username: '七1班', timestamp: 1 }, entry('usr3', 5), entry('usr4', 4)],
    true,
  )
  opened.app._getChatMessage(fromParent)
  expect(list().map(({ id }) => id)).toEqual(['par2', 'usr3', 'usr4', 'cls4'])
})

test('a dismissed group leaves the list, also when the service lists no conversation any more', async () => {
  $uStore('vuex_msglist', [entry('9001', 3), entry('9002', 2), entry('usr3', 1)])
  // The book still has 9002 but not 9001, so only 9001 goes. The empty `res` by itself must not
  // clear the list, and usr3 isn't a group and stays.
  const data = { contact: { groupes: [{ fromid: '9002', username: '备课组' }] }, res: [] }
  vi.spyOn(api, 'getMsgList').mockResolvedValue({ status: 200, data })
  await opened.app.getMsgList()
  expect(list().map(({ id }) => id)).toEqual(['9002', 'usr3'])
})

test('who belongs nowhere yet has an address book, too', async () => {
  const told = vi.fn()
  stops.push(events.on('contact-init', told))
  const data = { contact: { classes: [], mems: [] }, res: [] }
  vi.spyOn(api, 'getMsgList').mockResolvedValue({ status: 200, data })
  await opened.app.getMsgList()
  expect([told.mock.calls.length, state.vuex_contact]).toEqual([1, expect.objectContaining({ mems: [] })])
})

test('tabs that appear fetch the list, unless it is on its way', async () => {
  let answer = () => {}
  // The executor runs at once, so `answer` already resolves this promise when the test calls it
  // later. Until then the fetch counts as under way.
  const held = new Promise<object>((resolve) => (answer = () => resolve({})))
  const ask = vi.spyOn(api, 'getMsgList').mockReturnValue(held)
  $uStore('vuex_user.tabshow', 0)
  const asked = opened.app.getMsgList()
  opened.app._followTabs()
  // Lets pending work run first, so a second request would have been seen by now.
  await new Promise((resolve) => setTimeout(resolve))
  expect([ask.mock.calls.length, state.vuex_user.tabshow]).toEqual([1, 1])
  answer()
  await asked
  $uStore('vuex_user.tabshow', 0)
  opened.app._followTabs()
  await vi.waitFor(() => expect(ask).toHaveBeenCalledTimes(2))
})

describe('the badge', () => {
  // Each row gives the conversations, the system messages, the returned number and the dot's
  // arguments. In the first, 3 - 2 unread plus 2 system messages make 3. In the second, 1 - 2
  // stops at 0. The last returns 2 but hides the dot, as there is no conversation.
  test.each<[object[], number | string, number, unknown[]]>([
    // Counters may be strings: the sum must be 3, not "12".
    [[{ num: '3', email: '2' }], '2', 3, [3, 3]],
    [[{ num: 1, email: 2 }], 0, 0, []],
    [[{ num: 0, notice: 1 }], 1, 1, [3, 1]],
    [[], 2, 2, []],
  ])('of %j with %j system messages', (conversations, nototal, badge, dot) => {
    $uStore('vuex_noticelist', { nototal })
    $uStore('vuex_msglist', conversations)
    expect(opened.app.getMsgnum()).toBe(badge)
    expect(show.mock.calls).toEqual(dot.length ? [dot] : [])
    expect(hide.mock.calls).toEqual(dot.length ? [] : [[3]])
  })

  test('counts what is stored, also when the last conversation goes', () => {
    opened.app._getChatMessage(fromParent)
    // Reads the list at the moment of the event. 0 proves that the store was written before the
    // badge was told.
    const seen = vi.fn(() => list().length)
    stops.push(events.on('hidden-tabbar-dot', seen))
    opened.app.sortMsgList([], true)
    expect([list(), seen.mock.results[0]?.value]).toEqual([[], 0])
  })

  test('stays away while the tabs are hidden', () => {
    $uStore('vuex_user.tabshow', 0)
    $uStore('vuex_msglist', [entry('usr3', 1, { num: 4 })])
    expect([opened.app.getMsgnum(), show.mock.calls]).toEqual([4, []])
    // The spy still calls through while its argument is evaluated, so the real facts are copied
    // and just osName changes. The hide event comes from this second round alone: without android,
    // hidden tabs cause neither event.
    vi.spyOn(device, 'facts').mockReturnValue({ ...device.facts(), osName: 'android' })
    expect([opened.app.getMsgnum(), hide.mock.calls]).toEqual([0, [[3]]])
  })
})

/*
 * Checks the app's chat methods against fixed answers: the target built from a contact record, the
 * kinds and media found in a content, and what happens to a message on its way out. The sending
 * tests spy on `$socket.chat` and `api.chatMessage`, then compare the requests made with the
 * messages still waiting in `unechoed`. The tests share `opened`, which is replaced before each
 * test and closed after it.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { $base } from '@/config/base'
import { api } from '@/lib/api'
import { $uStore, type Open } from '@/store'
import { openApp } from './testing'

let opened: ReturnType<typeof openApp>
beforeEach(() => {
  // Storage is cleared before the app opens, so that nothing an earlier test saved can be read at
  // the start.
  localStorage.clear()
  opened = openApp()
})
afterEach(() => opened.close())

test.each<[string, Open, object | false]>([
  [
    'a person',
    { fromid: 'usr2', id: 2, username: '许文博', gender: 1, role_name: '', mobile: '138', type: 'x' },
    { id: 'usr2', type: 'friend', username: '许文博', avatar: '', gender: 1 },
  ],
  [
    'a department, by its short name',
    { fromid: 'dep5', username: '教务处语文组', shortname: '语文组' },
    { id: 'dep5', type: 'group', username: '语文组', avatar: '', headercode: 'usr1', masterid: 7 },
  ],
  [
    'a conversation of a custom group',
    { id: 9001, username: '合唱团', avatar: '/a.png' },
    { id: '9001', type: 'group', username: '合唱团', avatar: '/a.png' },
  ],
  ['nobody', {}, false],
  ['a nameless one', { fromid: 'usr2' }, false],
])('the chat target of %s', (_whom, record, target) => {
  // Only `dep5` is in the stored groups, so only its target gains `headercode` and `masterid`. The
  // stored name "x" must not replace the record's short name, and the empty `header` isn't passed
  // on.
  $uStore('vuex_group', [{ fromid: 'dep5', headercode: 'usr1', header: '', masterid: 7, username: 'x' }])
  expect(opened.app.getChatTo(record)).toEqual(target)
})

test.each([
  ['abc', 'img', 2, true, true],
  ['abc', 'img,video', 2, true, false],
  ['abc', ['img', 'video'], 2, true, true],
  ['你好', 'voice,img,audio,video,file', 1, false, true],
  ['img[/a.png]', 'img[', 1, true, true],
  [undefined, 'img', 2, true, false],
  ['abc', 7, 1, true, false],
])('%j is of the kinds %j (msg %j, positive %j): %j', (content, kinds, msg, positive, answer) => {
  // With msg 2, the unmarked "abc" counts as an image. One match in an array is enough, while the
  // string "img,video" gives false. With `positive` false the question is reversed: "你好" is none
  // of the listed kinds, so the answer is true.
  expect(opened.app.getContenttype(content, kinds, msg, positive)).toBe(answer)
})

test.each<[Open, string | string[]]>([
  [{ content: 'voice(/u/a.mp3)[7]' }, ['/u/a.mp3', '7']],
  [
    { content: 'file(/u/a.pdf)[第 1 课 &amp; 练习.pdf][pdf][1.50M]' },
    ['/u/a.pdf', '第 1 课 & 练习.pdf', 'pdf', '1.50M'],
  ],
  [{ content: 'img[/u/a.png]', path: 'old' }, `${$base.baseUrl}/u/a.png`],
  [{ url: '/u/b.png' }, `${$base.baseUrl}/u/b.png`],
  [{ content: 'img[blob:http://x/1#/a.png]' }, 'blob:http://x/1#/a.png'],
  [{}, ''],
])('the media of %j', (item, media) => {
  // Voice and file contents give a list of their bracketed parts, with `&amp;` decoded, whereas an
  // image gives one address. The content wins over `path`, and a blob address gets no base URL.
  expect(opened.app.getMedia(item)).toEqual(media)
})

test('a text becomes the content of its kind', () => {
  const { app } = opened
  expect([
    app.getChatContent(' 开会 '),
    app.getChatContent('开会', 1, '8'),
    app.getChatContent('/a.png', 4),
  ]).toEqual(['开会', 'notice[开会]', 'img[/a.png]'])
})

describe('sending', () => {
  const to = { id: 'usr2', type: 'friend' }
  // The content doubles as the uuid, so messages with different contents can't be taken for the
  // same one.
  const mine = (content: string) => ({ id: 'usr1', username: '林', content, uuid: content })

  test.each([
    [{}, to, 'mine or to is empty'],
    [mine('x'), {}, 'mine or to is empty'],
    [mine('x'), { id: 'usr1' }, 'chat is self'],
    [mine(''), to, 'content is empty'],
  ])('%j to %j is refused', async (message, target, reason) => {
    const chat = vi.spyOn(opened.app.$socket, 'chat')
    const post = vi.spyOn(api, 'chatMessage')
    // The reason is a plain string rather than an `Error`, hence `toBe`.
    await expect(opened.app.chatSend(message, target)).rejects.toBe(reason)
    expect([chat.mock.calls, post.mock.calls]).toEqual([[], []])
  })

  test('without the socket goes by request, one after the other, and none overtakes a blocked one', async () => {
    // The answers are used up in order: a gets 200, and b gets {}, which blocks the queue. Sending
    // d starts it again: b gets 400 and is dropped, c gets 200, and d finds no answer left, so it
    // alone stays in `unechoed`.
    const answers = [{ status: 200 }, {}, { status: 400 }, { status: 200 }]
    const post = vi.spyOn(api, 'chatMessage').mockImplementation(async () => answers.shift() ?? {})
    const posted = () => post.mock.calls.map(([data]) => JSON.parse(Reflect.get(data ?? {}, 'mine')).content)
    const send = (content: string) =>
      expect(opened.app.chatSend(mine(content), to)).rejects.toBe('sendSocketMessage:fail')
    await Promise.all([send('a'), send('b'), send('c')])
    // `chatSend` rejects without waiting for the request, so the requests have to be polled for. d
    // may only be sent once the queue has stopped at b.
    await vi.waitFor(() => expect(posted()).toEqual(['a', 'b']))
    await send('d')
    await vi.waitFor(() => expect(posted()).toEqual(['a', 'b', 'b', 'c', 'd']))
    expect(opened.app.$socket.unechoed.map((chat) => chat.mine.content)).toEqual(['d'])
  })

  test('names a message that has no name of its own, so that the service knows it again', async () => {
    const post = vi.spyOn(api, 'chatMessage').mockResolvedValue({})
    await opened.app.chatSend({ id: 'usr1', content: 'x' }, to).catch(() => undefined)
    const [waiting] = opened.app.$socket.unechoed
    expect(waiting.mine.uuid).toMatch(/.{36}/)
    // The request must carry the same generated uuid as the waiting copy, or a repeat would look
    // like a new message.
    expect(post).toHaveBeenCalledWith({ mine: JSON.stringify(waiting.mine), to: JSON.stringify(to) })
  })
})

test('the tabs take badges for members, though not for the account of the reviewers', () => {
  const { app } = opened
  const shown = (userInfo: Open, tabshow = 1) => {
    $uStore('vuex_user', { userInfo, tabshow })
    return app.getTabshow()
  }
  vi.spyOn($base, 'testnick', 'get').mockReturnValue('usr9')
  // A badge needs all three: `tabshow` set, a signed-in code, and a code other than `testnick`.
  // Each false case breaks just one of them.
  expect([
    shown({ uniquecode: 'usr1' }),
    shown({ uniquecode: 'usr1' }, 0),
    shown({}),
    shown({ uniquecode: 'usr9' }),
  ]).toEqual([true, false, false, false])
})

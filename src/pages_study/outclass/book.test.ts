import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent, h } from 'vue'
import { deferred, mountPage } from '@/common/page.fixture'
import { api } from '@/lib/api'
import type { Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { bookMixin } from './book-mixin'
import type { TitleRecord } from './library'

const image = JSON.stringify({ 0: { url: '/p.jpg' } })
const BOOKS: Record<string, TitleRecord> = {
  a: {
    list: [
      { describtion: '1_2_春晓', image, audio: '/a1.wav,一|,空|/a2.wav,二' },
      { describtion: '无图', audio: '/x.wav' },
      { describtion: '咏柳', image, audio: '/a3.wav' },
    ],
  },
  b: { list: [{ describtion: '江雪', image, audio: '/b1.wav' }] },
  mute: { title_name: '无声', list: [{ image }] },
}
const replyOf = (id: string): Reply<TitleRecord> => (BOOKS[id] ? { status: 200, data: BOOKS[id] } : {})
const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

async function open(...ids: string[]) {
  const view = vi
    .spyOn(api, 'getSchoolOutView')
    .mockImplementation(async (query) => replyOf(Reflect.get(query ?? {}, 'title_id')))
  const player = { play: vi.fn(), pause: vi.fn() }
  const Player = defineComponent({ methods: player, render: () => null })
  const { page, close } = mountPage({ extends: bookMixin, render: () => h(Player, { ref: 'audio' }) })
  const book = page as InstanceType<typeof bookMixin>
  Object.assign(book, { id: ids[0], titleList: ids.map((title_id) => ({ title_id })) })
  await settle()
  const clip = () => /(\w+)\.wav/.exec(book.src)?.[1]
  /** The sounds that are played next, each after the previous one has ended. */
  const hear = async (count: number) => {
    const heard = []
    while (heard.length < count) {
      book.audioEnd()
      await settle(1000)
      heard.push(clip())
    }
    return heard.join()
  }
  const choose = (title_id: string) => (book.clickTitleList({ title_id }), settle())
  return { book, view, player, clip, hear, choose, close }
}

test('clips follow one another; the mode counts at the end of a book, and each book is fetched once', async () => {
  const { book, view, hear } = await open('a', 'b')
  expect(book.entries.map(({ describtion }) => describtion)).toEqual(['春晓', '咏柳'])
  book.play()
  expect(await hear(3)).toBe('a2,a3,a1')
  book.changeMode()
  expect(await hear(7)).toBe('a2,a3,b1,a1,a2,a3,b1')
  expect(view).toHaveBeenCalledTimes(2)
})

test('a lone clip loops through the player, and ends in sequence with playback still on', async () => {
  const { book, player, hear } = await open('b')
  book.play()
  await hear(1)
  book.changeMode()
  await hear(1)
  expect([player.play.mock.calls.length, book.playing]).toEqual([1, true])
})

test.each(['stop', 'leave', 'tap'])('%s during the pause cancels the next clip', async (action) => {
  const { book, clip, close } = await open('a')
  book.play()
  book.audioEnd()
  await settle(999)
  if (action === 'stop') book.play()
  else if (action === 'leave') close()
  else book.playVoice(0)
  await settle(5000)
  expect(clip()).toBe('a1')
})

test('an entry chosen while stopped is only shown, and then starts with its own clip', async () => {
  const { book, clip } = await open('a')
  book.playVoice(1)
  book.clickList(0)
  expect(clip()).toBe('a2')
  book.play()
  book.clickList(1)
  expect(clip()).toBe('a2')
  book.play()
  expect(clip()).toBe('a3')
})

test('a late reply is kept under its own title and not shown', async () => {
  const { book, view, choose } = await open('a', 'b')
  const late = deferred<Reply<TitleRecord>>()
  view.mockReturnValueOnce(late.promise)
  await choose('b')
  await choose('a')
  late.resolve(replyOf('b'))
  await settle()
  expect(book.entry?.describtion).toBe('春晓')
  await choose('b')
  expect([book.entry?.describtion, view.mock.calls.length]).toEqual(['江雪', 2])
})

test('in sequence a book without clips is passed over, and one that fails stops playback with a word', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  const { book, hear } = await open('b', 'mute', 'a', 'lost')
  book.changeMode()
  book.play()
  expect(await hear(4)).toBe('a1,a2,a3,a3')
  expect([book.playing, toast.mock.calls.map(([{ title }]) => title)]).toEqual([false, ['加载失败']])
})

test('a clip that was only slow takes playback up again, unless another entry was chosen', async () => {
  const { book, hear } = await open('a')
  const timeOut = () => book.audioError({ detail: { errCode: -1, errMsg: '加载失败' } })
  book.play()
  timeOut()
  expect(book.playing).toBe(false)
  book.audioStart()
  expect(await hear(1)).toBe('a2')
  timeOut()
  book.clickList(1)
  book.audioStart()
  expect(book.playing).toBe(false)
})

test('books that fail or have no clips leave the pictures standing and are asked for again', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  const { book, view, choose } = await open('b', 'lost', 'mute')
  book.playVoice(1)
  for (const id of ['lost', 'lost', 'mute', 'b', 'mute']) await choose(id)
  book.play()
  expect([book.contentList.describtion, book.playing, view.mock.calls.length]).toEqual(['江雪', false, 5])
  expect(toast.mock.calls.map(([{ title }]) => title)).toEqual(['音频路径不能为空', '没有数据'])
})

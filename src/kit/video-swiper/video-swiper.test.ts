/*
 * Checks which slides a list gives, and when the swiper plays the video of a slide. The swiper is
 * found on its element and moved by setting its index and emitting its event, while fake timers
 * decide how long a slide stays. `play` is one mock for all tests, so its calls are cleared before
 * each.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Swiper } from 'swiper'
import { show } from '../testing'
import QorVideoSwiper from './qor-video-swiper.vue'
import { slidesOf } from './slides'

const host = 'https://school'

// Neither the query after `.webp` nor the capitals of `.HEIC` hide a picture, and `path` serves
// where `url` is missing.
it('tells pictures from videos, and leaves out what has no address', () => {
  const list = [{ url: '/a.webp?v=2' }, { path: '/b.mp4', poster: '/b.jpg' }, { url: '' }, { url: '/c.HEIC' }]
  expect(slidesOf(list, host)).toMatchObject([
    { url: `${host}/a.webp?v=2`, poster: '', isPicture: true },
    { url: `${host}/b.mp4`, poster: '/b.jpg', isPicture: false },
    { url: `${host}/c.HEIC`, isPicture: true },
  ])
})

const play = vi.fn(async () => {})
beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockImplementation(play)
  play.mockClear()
})
afterEach(() => vi.useRealTimers())

it('starts a video each time it is swiped to, and only then', async () => {
  const change = vi.fn()
  const list = [{ url: '/a.mp4' }, { url: '/b.jpg' }, { url: '/c.mp4' }]
  const shown = show(QorVideoSwiper, { list, domain: host, onChange: change })
  const { swiper } = shown.find('.swiper') as HTMLElement & { swiper: Swiper }
  const swipeTo = async (index: number, stay = 100) => {
    swiper.realIndex = index
    swiper.emit('realIndexChange')
    await shown.set({})
    vi.advanceTimersByTime(stay)
    await shown.set({})
  }
  const films = () => Array.from(shown.host.querySelectorAll('video'), ({ src }) => src)

  vi.advanceTimersByTime(1000)
  expect([films(), play.mock.calls.length]).toEqual([[`${host}/a.mp4`], 0])
  await swipeTo(1)
  expect(films()).toEqual([])
  await swipeTo(0)
  expect([films(), play.mock.calls.length]).toEqual([[`${host}/a.mp4`], 1])
  // This slide is only passed on the way to another.
  await swipeTo(2, 50)
  await swipeTo(1)
  // Slide 0 was started within its 100 ms; 50 ms on slide 2 were too short, though `change`
  // reports that slide too.
  expect(play).toHaveBeenCalledOnce()
  expect(change.mock.calls.map(([{ detail }]) => detail.current)).toEqual([1, 0, 2, 1])
  shown.close()
})

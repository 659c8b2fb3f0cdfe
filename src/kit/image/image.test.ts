/*
 * Checks the box style computed from a look and the picture's natural size, then the behaviour of
 * the mounted picture: waiting for view, loading, failing and appearing late enough. The browser's
 * part is played by hand: a stub replaces IntersectionObserver, and load and error events are
 * dispatched on the image. Fake timers control the least waiting time.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { $base } from '@/config/base'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import { boxStyle, type ImageLook } from './look'
import QorImage from './qor-image.vue'

/**
 * The base that each size case changes. The '100%' matters: widthFix and heightFix switch a side
 * to auto only while it has exactly this value.
 */
const usual: ImageLook = {
  mode: 'scaleToFill',
  width: '100%',
  height: '100%',
  ratio: '',
  radius: '0',
  filters: '',
}
const natural = { width: 600, height: 400 }

describe('size', () => {
  // In the range case, the given ratio adds the natural height as a second limit, hence min(500px,
  // 400px). The ratio '0:3' counts as none, because both parts must be above 0, so widthFix falls
  // back to the natural 600 / 400.
  const cases: [string, Partial<ImageLook>, object][] = [
    ['whole by default', { ratio: '2:3' }, { width: '100%', height: '100%' }],
    ['fixed', { width: 48, height: '3em' }, { width: '48px', height: '3em' }],
    [
      'a range with a ratio, never higher than the picture',
      { width: '100,300', height: '50,500', ratio: '3:2' },
      {
        minWidth: '100px',
        maxWidth: '300px',
        minHeight: '50px',
        maxHeight: 'min(500px, 400px)',
        aspectRatio: '3 / 2',
      },
    ],
    ['an open range', { height: ',200' }, { minHeight: undefined, maxHeight: '200px' }],
    ['one number is a square', { height: '10,', ratio: '1' }, { aspectRatio: '1 / 1' }],
    ['widthFix beats the default height', { mode: 'widthFix' }, { height: 'auto', aspectRatio: '600 / 400' }],
    ['widthFix with half a ratio', { mode: 'widthFix', ratio: '0:3' }, { aspectRatio: '600 / 400' }],
    ['a given height beats widthFix', { mode: 'widthFix', height: 50 }, { height: '50px' }],
    ['heightFix', { mode: 'heightFix', height: 40 }, { width: 'auto', aspectRatio: '600 / 400' }],
  ]
  it.each(cases)('%s', (_, look, style) =>
    expect(boxStyle({ ...usual, ...look }, natural)).toMatchObject(style),
  )
})

describe('picture', () => {
  // The callback of the observer created last. Calling it reports an element as visible.
  let report: (entries: { isIntersecting: boolean; target: Element }[]) => void
  // The elements observed at the moment, which are those still waiting to come into view.
  const seen = new Set<Element>()

  /** Scrolls the picture into view, if it is still waiting for that. */
  const scrollTo = async (image: ReturnType<typeof show>) => {
    const box = image.find('.box')
    if (seen.has(box)) report([{ isIntersecting: true, target: box }])
    await image.set({})
  }
  // Undefined means that there is no img, so nothing was requested.
  const asked = (image: ReturnType<typeof show>) => image.host.querySelector('img')?.getAttribute('src')
  // These events don't bubble, so they are dispatched on the img itself.
  const answer = async (image: ReturnType<typeof show>, event: 'load' | 'error') => {
    image.find('img').dispatchEvent(new Event(event))
    await image.set({})
  }

  beforeEach(() => {
    vi.useFakeTimers()
    // Must be in place before a picture is mounted, since the constructor hands over the callback
    // that the tests call.
    vi.stubGlobal(
      'IntersectionObserver',
      class {
        constructor(callback: typeof report) {
          report = callback
        }
        observe = (element: Element) => void seen.add(element)
        unobserve = (element: Element) => void seen.delete(element)
      },
    )
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  // Of two sources set while waiting, only the latest may be requested. After that, the box is no
  // longer observed, until a new address makes it wait again.
  it('asks for nothing before it is in view, also when its source changes', async () => {
    const image = show(QorImage, { src: '/uploads/a.jpg' })
    await image.set({ src: '/uploads/b.jpg' })
    expect(asked(image)).toBeUndefined()

    await scrollTo(image)
    expect(asked(image)).toBe(`${$base.baseUrl}/uploads/b.jpg`)
    expect(seen.size).toBe(0)

    // The picture was scrolled out of view, so its next address waits again.
    await image.set({ src: '/uploads/c.jpg', domain: 'https://files.school' })
    expect(asked(image)).toBeUndefined()
    await scrollTo(image)
    expect(asked(image)).toBe('https://files.school/uploads/c.jpg')
    image.close()
  })

  // The first error leads to `errorImg`, and an error of that one to an SVG. Two failures tell the
  // page of one error. The click on the failure picture is still passed on, but opens no preview,
  // so the counts are 1, 2 and 1.
  it('shows the failure picture, the given one first, and never opens it', async () => {
    const error = vi.fn()
    const click = vi.fn()
    const preview = vi.spyOn(feedback, 'previewImage').mockResolvedValue({ errMsg: 'ok' })
    const image = show(QorImage, {
      src: 'data:,a',
      errorImg: 'data:,b',
      preview: true,
      onError: error,
      onClick: click,
    })
    await scrollTo(image)
    image.find('img').click()
    expect(preview).toHaveBeenCalledExactlyOnceWith({ urls: ['data:,a'], current: 0 })

    await answer(image, 'error')
    expect(asked(image)).toBe('data:,b')
    await answer(image, 'error')
    expect(asked(image)).toMatch(/svg/)
    image.find('img').click()
    expect([error, click, preview].map(({ mock }) => mock.calls.length)).toEqual([1, 2, 1])
    image.close()
  })

  // No event is dispatched here: the missing source alone must cause the error.
  it('fails at once without a source', async () => {
    const error = vi.fn()
    const image = show(QorImage, { src: null, onError: error })
    await scrollTo(image)
    expect(error).toHaveBeenCalledOnce()
    image.close()
  })

  // The 500 ms count from coming into view, not from loading: 200 pass before the load event and
  // 299 after it, which makes 499, so one more ms brings the picture.
  it('appears no sooner than the least time after it came into view', async () => {
    const load = vi.fn()
    const destroyed = vi.fn()
    const image = show(QorImage, { src: 'data:,a', minTimeOut: 500, onLoad: load, onDestroyed: destroyed })
    await scrollTo(image)
    vi.advanceTimersByTime(200)
    await answer(image, 'load')
    vi.advanceTimersByTime(299)
    expect(load).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    expect(load.mock.calls[0][0].detail).toEqual({ width: 0, height: 0 })
    image.close()
    expect(destroyed).toHaveBeenCalledOnce()
  })
})

/*
 * Checks the split into rows by itself, then mounts the avatar and reads the `src` of its images.
 * The list of addresses shows which pictures are asked for, in which order, and what remains after
 * failures.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorAvatar from './qor-avatar.vue'
import { rowsOf } from './rows'

const members = (count: number) => Array.from({ length: count }, (_, n) => `data:,${n}`)

// The remainder goes into the first row: 7 pictures in 3 columns leave 7 % 3 = 1, hence "1 3 3".
it.each([
  [1, '1'],
  [2, '2'],
  [3, '1 2'],
  [4, '2 2'],
  [5, '2 3'],
  [6, '3 3'],
  [7, '1 3 3'],
  [8, '2 3 3'],
  [9, '3 3 3'],
])('%i pictures stand in rows of %s', (count, rows) => {
  expect(
    rowsOf(members(count))
      .map((row) => row.length)
      .join(' '),
  ).toBe(rows)
})

describe('avatar', () => {
  beforeEach(() => {
    // Reports each observed element as visible at once, so the tests need neither layout nor
    // scrolling.
    vi.stubGlobal(
      'IntersectionObserver',
      class {
        constructor(private report: (entries: object[]) => void) {}
        observe = (target: Element) => this.report([{ isIntersecting: true, target }])
        unobserve = () => undefined
      },
    )
    // Vitest runs a function returned from `beforeEach` as cleanup after the test.
    return () => void vi.unstubAllGlobals()
  })

  const sources = (avatar: ReturnType<typeof show>) =>
    [...avatar.host.querySelectorAll('img')].map((image) => image.getAttribute('src'))

  it('asks for no picture that has no place', async () => {
    // The empty address takes up no place: the nine shown are still the first nine real ones.
    const avatar = show(QorAvatar, { imageArr: ['', ...members(500)] })
    await avatar.set({})
    expect(sources(avatar)).toEqual(members(9))
    await avatar.set({ size: 'mini' })
    expect(sources(avatar)).toHaveLength(4)
    // An empty list leaves the four pictures standing.
    await avatar.set({ imageArr: [] })
    expect(sources(avatar)).toHaveLength(4)
  })

  it('closes the gap of a failed picture, and shows the failure picture once', async () => {
    const avatar = show(QorAvatar, { imageArr: members(2), imageError: 'data:,none' })
    await avatar.set({})
    const fail = async () => {
      avatar.find('img').dispatchEvent(new Event('error'))
      await avatar.set({})
    }
    await fail()
    // A new array with the same addresses must not bring the failed picture back.
    await avatar.set({ imageArr: members(2) })
    expect(sources(avatar)).toEqual(['data:,1'])
    await fail()
    expect(sources(avatar)).toEqual(['data:,none'])
    await fail()
    expect(sources(avatar)).toEqual([])
  })
})

/*
 * Checks the geometry and texts of a ring, then what the mounted circle reports while its
 * percentage changes. The first tests call `ringOf` directly; the others set props one after
 * another and compare the whole list of reports.
 */
import { describe, expect, it } from 'vitest'
import { show } from '../testing'
import QorCircle from './qor-circle.vue'
import { ringOf, type Ring, type RingLook } from './ring'

/**
 * Each row below overrides some of these values.
 */
const usual: RingLook = {
  type: 'circle',
  showInfo: true,
  status: 'normal',
  strokeColor: 'blue',
  strokeErrorColor: 'red',
  strokeSuccessColor: 'green',
  gapDegree: 360,
  gapPosition: 'top',
}

// `done` is a share of `sweep`: 25% of 360 is 90, and 50% of a dashboard's 270 is 135. Just the
// listed fields are compared.
it.each<[string, number, Partial<RingLook>, Partial<Ring>]>([
  ['grows from the top', 25, {}, { start: 270, sweep: 360, done: 90, color: 'blue', text: '25%', sign: '' }],
  ['is done', 100, {}, { done: 360, color: 'green', text: '', sign: 'tick' }],
  ['is called done', 30, { status: 'success' }, { done: 360, color: 'green', sign: 'tick' }],
  ['failed', 70, { status: 'exception' }, { done: 0, text: '', sign: 'cross' }],
  ['keeps its colour without info', 100, { showInfo: false }, { color: 'blue', text: '', sign: '' }],
  ['is a dashboard', 50, { type: 'dashboard', gapDegree: 90 }, { start: 135, sweep: 270, done: 135 }],
  ['is whole without a gap', 50, { gapDegree: 0, gapPosition: 'left' }, { start: 180, sweep: 360 }],
])('a ring that %s', (_, percent, look, ring) =>
  expect(ringOf({ ...usual, ...look }, percent)).toMatchObject(ring),
)

describe('circle', () => {
  const shown = (props: Record<string, unknown>) => {
    // Both events go into one list, so their order is checked too.
    const told: unknown[] = []
    const circle = show(QorCircle, {
      ...props,
      onProgress: (percent: number) => told.push(percent),
      onEnd: (well: boolean) => told.push(well),
    })
    return { circle, told }
  }

  it('draws nothing at 0, then each whole step and always the end', async () => {
    const { circle, told } = shown({ percent: 0 })
    await circle.set({})
    expect(circle.host.querySelector('circle')).toBeNull()
    for (const percent of [10, 10.5, 11, 99.4, 100, 150]) await circle.set({ percent })
    // 10.5 is less than a whole step after 10 and isn't reported. 99.4 is far enough from 11, and
    // 100 is reported although it is just 0.6 further. `true` comes from `onEnd`; 150 adds
    // nothing.
    expect(told).toEqual([10, 11, 99.4, 100, true])
  })

  it('adds up small steps', async () => {
    const { circle, told } = shown({ percent: 10 })
    for (const percent of [10.4, 10.8, 11.2]) await circle.set({ percent })
    // Steps count from the last reported value, not the last one set: 10.8 is 0.8 from 10, but
    // 11.2 is 1.2 away.
    expect(told).toEqual([10, 11.2])
  })

  it('tells of a failure before anything was done', async () => {
    const { circle, told } = shown({ percent: 0 })
    await circle.set({ status: 'exception' })
    // Unlike in normal progress, 0 is reported here, followed by `false` from `onEnd`.
    expect(told).toEqual([0, false])
  })
})

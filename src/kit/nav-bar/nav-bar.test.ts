/*
 * Checks the calculations behind the bar's look with plain numbers, then mounts the bar with a
 * fixed phone and fixed measurements to test its events and its status block.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { device } from '@/runtime/device'
import { show } from '../testing'
import { barColors, barHeight, fitTitle, statusHeight, type BarLook } from './look'
import QorNavBar from './qor-nav-bar.vue'

describe('look', () => {
  // Heights below 44 are raised to it, and text that isn't a number counts as 0.
  it.each([
    [30, 44],
    ['60', 60],
    ['tall', 44],
  ])('a height of %s gives %i px', (asked, height) => expect(barHeight(asked)).toBe(height))

  // The first value only switches the system's height on, with 20 as the least: 20 asked on a 24
  // px phone gives 24. Without a number the block is 20 px, even there.
  it.each([
    [20, 24, 24],
    ['20', 0, 20],
    ['none', 24, 20],
    ['', 24, 20],
  ])('a status block of %s on a phone with %i px is %i px high', (asked, system, height) =>
    expect(statusHeight(asked, system)).toBe(height),
  )

  it('darkens the ground only where the page gives none', () => {
    const bar = { dark: true, color: '', background: 'transparent' } as BarLook
    expect(barColors(bar)).toEqual({ color: '#fff', background: 'transparent' })
    expect(barColors({ ...bar, background: '' }).background).toBe('#333')
  })

  it('leaves a long title what its neighbours leave', () => {
    // 360 - 60.5 - 40 - 30 for margins leaves 229.5, which is cut to 229. The shorter title below
    // keeps its own width, cut to 100.
    expect(fitTitle(360, [60.5, 300, 40])).toBe(229)
    expect(fitTitle(360, [60.5, 100.9, 40])).toBe(100)
  })
})

describe('bar', () => {
  beforeEach(() => {
    const facts = { ...device.facts(), osName: 'android', platform: 'android', statusBarHeight: 24 }
    vi.spyOn(device, 'facts').mockReturnValue(facts)
    // Each element measures 360 by 68, which is where the height told by `ready` comes from.
    vi.spyOn(Element.prototype, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 360, 68))
  })
  afterEach(() => document.body.replaceChildren())

  it('reports what it measured, in order', async () => {
    const told: [string, unknown][] = []
    const tell = (name: string) => (value: unknown) => void told.push([name, value])
    show(QorNavBar, { onReady: tell('ready'), onSysinfo: tell('sysinfo'), onMenu: tell('menu') })
    await vi.waitFor(() => expect(told.map(([name]) => name)).toEqual(['menu', 'sysinfo', 'ready']))
    expect(told[0][1]).toEqual({ customBar: 74, pc: false, statusBarHeight: 24 })
    expect(told[2][1]).toMatchObject({ height: 68 })
  })

  it('counts a tap on a side icon once', () => {
    const clickLeft = vi.fn()
    const bar = show(QorNavBar, { leftIcon: 'left', onClickLeft: clickLeft })
    // The click starts at the icon and bubbles up, so listeners on both the icon and its container
    // would count it twice.
    bar.find('svg').dispatchEvent(new MouseEvent('click', { bubbles: true }))
    expect(clickLeft).toHaveBeenCalledOnce()
  })

  it('has no status block where the page lies under the status bar', () => {
    expect(show(QorNavBar, { statusBar: true }).host.querySelector('.status')).not.toBeNull()
    // `immersed` wins over `statusBar`.
    expect(show(QorNavBar, { statusBar: true, immersed: true }).host.querySelector('.status')).toBeNull()
  })
})

/*
 * Checks the styles computed from an icon's look, the glyph path that is drawn, and how taps and
 * long presses reach the listeners. The style tests call the functions of `look` directly, while
 * the others mount the component and read its DOM. Glyph fonts arrive by dynamic import, so those
 * tests wait for the path to appear. The tap tests use fake timers, since a long press depends on
 * elapsed time.
 */
import { h } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { show } from '../testing'
import { LONG_PRESS_TIME } from '../longpress'
import basic from './basic.json'
import bureau from './bureau.json'
import iconfont from './iconfont.json'
import qoricon from './qoricon.json'
import { containerStyle, glyphStyle, type IconLook } from './look'
import QorIcons from './qor-icons.vue'

describe('look', () => {
  const cases: [string, IconLook, object][] = [
    ['a number turns in degrees', { rotate: 90, scale: 1 }, { transform: 'rotate(90deg) scale(1)' }],
    ['a text turns as written', { rotate: '0.5turn', scale: 1 }, { transform: 'rotate(0.5turn) scale(1)' }],
    ['a mirror beats the turn', { rotate: 45, flip: 'x', scale: 2 }, { transform: 'scaleX(-1) scale(2)' }],
    ['margins get their unit', { margin: '0 10' }, { margin: '0 10px' }],
    ['no margin at all', { margin: '0', padding: 0 }, { margin: undefined, padding: undefined }],
    ['a border of its own', { border: 'bottom:2 solid red' }, { borderBottom: '2px solid red' }],
    ['a plain border', { border: 'all' }, { border: '1px solid' }],
    ['extra styles win', { color: 'red', containerStyles: '{"color":"blue"}' }, { color: 'blue' }],
    ['a filter takes the colour around it', { filter: true, color: 'red' }, { color: 'inherit' }],
  ]
  // Only the listed keys are compared, so a row says nothing about the rest of the style.
  it.each(cases)('%s', (_, look, style) => expect(containerStyle(look)).toMatchObject(style))

  // 'middle' is no key of BORDERS, so no border key may be added. Joining the names also catches
  // longer ones such as borderTop.
  it('ignores the border of an unknown side', () => {
    expect(Object.keys(containerStyle({ border: 'middle:2px' })).join()).not.toContain('border')
  })

  it('lets nothing colour a filtered glyph', () => {
    expect(glyphStyle({ filter: true, color: 'red', iconsize: 20 })).toMatchObject({
      color: undefined,
      fontSize: '20px',
    })
  })
})

describe('glyphs', () => {
  // Returns a function, because the path can change once a font has loaded. It gives undefined
  // while there is no path element.
  const shown = (props: Record<string, unknown>) => {
    const icon = show(QorIcons, props)
    return () => icon.host.querySelector('path')?.getAttribute('d')
  }

  it.each([
    ['by its name', { type: 'closeempty' }, basic.closeempty],
    ['of the kit, by prefix', { type: 'star', prefix: 'qoricon' }, qoricon.star],
    ['of the kit, by family', { type: 'qoricon-play', fontFamily: 'qoricon', noprefix: true }, qoricon.play],
    ['of the app', { type: 'icon-clock', prefix: 'iconfont', noprefix: true }, iconfont['icon-clock']],
    [
      'of a class list',
      { type: 'iconfont icon-team', customPrefix: 'bureau', noprefix: true },
      bureau['icon-team'],
    ],
    ['of the controls under a font prefix', { type: 'gear', prefix: 'iconfont', noprefix: true }, basic.gear],
  ])('finds one %s', async (_, props, path) => {
    // The font may still be loading at the first look, so the check repeats until the path
    // matches.
    const drawn = shown(props)
    await vi.waitFor(() => expect(drawn()).toBe(path))
  })

  // 'toString' exists on every plain object by inheritance. Without the Object.hasOwn check in
  // `named`, the lookup would return a function instead of ''.
  it('shows an unknown one as an empty glyph that still answers', () => {
    const click = vi.fn()
    const { host, find } = show(QorIcons, { type: 'toString', onClick: click })
    expect(host.querySelector('path')).toBeNull()
    find('.icon').click()
    expect(click).toHaveBeenCalledOnce()
  })
})

describe('taps', () => {
  beforeEach(() => void vi.useFakeTimers())
  afterEach(() => void vi.useRealTimers())

  // Puts the icon into a paragraph with its own click listener, so that a click that gets past the
  // icon shows up as a call of `row`.
  const inRow = (props: Record<string, unknown>) => {
    const row = vi.fn()
    const click = vi.fn()
    const longpress = vi.fn()
    const Row = {
      render: () =>
        h('p', { onClick: row }, h(QorIcons, { ...props, onClick: click, onLongpress: longpress })),
    }
    const icon = show(Row).find('.icon')
    // Vue ignores an event if its listener was added in the same moment.
    vi.advanceTimersByTime(1)
    return { icon, row, click, longpress }
  }
  const touch = (type: string) => new PointerEvent(type, { bubbles: true })

  it('stop at the icon', () => {
    const { icon, row, click } = inRow({ type: 'search' })
    icon.click()
    expect(click).toHaveBeenCalledOnce()
    expect(row).not.toHaveBeenCalled()
  })

  it('go on with bubble', () => {
    const { icon, row, click } = inRow({ type: 'search', bubble: true })
    icon.click()
    expect([click.mock.calls.length, row.mock.calls.length]).toEqual([1, 1])
  })

  // The click after a completed long press must not count as a tap too.
  it('tell a long press from a tap', () => {
    const { icon, click, longpress } = inRow({ type: 'search' })
    icon.dispatchEvent(touch('pointerdown'))
    vi.advanceTimersByTime(LONG_PRESS_TIME)
    icon.dispatchEvent(touch('pointerup'))
    icon.click()
    expect([longpress.mock.calls.length, click.mock.calls.length]).toEqual([1, 0])

    // Lets everything left from the first press run out. The second press is released with no time
    // passing, so only the click is added: the totals go from [1, 0] to [1, 1].
    vi.runAllTimers()
    icon.dispatchEvent(touch('pointerdown'))
    icon.dispatchEvent(touch('pointerup'))
    vi.runAllTimers()
    icon.click()
    expect([longpress.mock.calls.length, click.mock.calls.length]).toEqual([1, 1])
  })

  // `inRow` adds a click listener, which makes the icon a button with a label. Without a listener,
  // it must have no role.
  it('name the button for a screen reader, and only a button', () => {
    expect(inRow({ type: 'trash' }).icon.getAttribute('aria-label')).toBe('删除')
    expect(show(QorIcons, { type: 'trash' }).find('.icon').hasAttribute('role')).toBe(false)
  })
})

/*
 * Tests the colour functions on their own, then the mounted picker. `open` mounts it with three
 * modules unless told otherwise, replaces the toast with a spy and adds helpers that type, tap and
 * touch like a user. The picker tests read the result with `chosen`, which confirms and returns
 * what `onConfirm` got last. The body is emptied after each test, so no picker is left for the
 * next one.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { nextTick } from 'vue'
import { feedback } from '@/runtime/feedback'
import { show } from '../testing'
import { fromHsb, readColor, readTypedHex, toHex, toHsb, toText, type Color } from './color'
import QorColorPicker from './qor-color-picker.vue'

const color = (r: number, g: number, b: number, a?: number): Color =>
  a === undefined ? { r, g, b } : { r, g, b, a }

// Eight hex digits give alpha 1 here, while `readTypedHex` turns the 80 of the same text into 0.5.
it.each([
  ['#f0a', color(255, 0, 170, 1)],
  ['#FF00AA', color(255, 0, 170, 1)],
  ['#ff000080', color(255, 0, 0, 1)],
  ['rgb(1, 2, 3)', color(1, 2, 3)],
  ['RGBA(1,2,3,0.25)', color(1, 2, 3, 0.25)],
  ['rgba(0,0,0,0)', color(0, 0, 0, 0)],
  ['rgb(1,2,300)', undefined],
  ['#ff00', undefined],
  ['red', undefined],
])('reads %s', (text, read) => expect(readColor(text)).toEqual(read))

it('reads a typed text with its alpha', () => {
  expect(readTypedHex('#ff000080')).toEqual(color(255, 0, 0, 0.5))
  expect(['#f00', 'ff0000', '#gg0000', '#ff00000'].map(readTypedHex)).toEqual(Array(4).fill(undefined))
})

it('writes colours', () => {
  expect([color(255, 0, 170), color(0, 0, 0, 0), color(1, 2, 3, 0.5)].map(toHex)).toEqual([
    '#ff00aa',
    '#00000000',
    '#01020380',
  ])
  expect([color(1, 2, 3), color(0, 0, 0, 0)].map(toText)).toEqual(['rgb(1,2,3)', 'rgba(0,0,0,0)'])
})

// For 233, 30, 99 red is the greatest channel and the difference is 203, so the hue is 60 * (30 -
// 99) / 203 + 360, about 339.6.
it.each([
  [color(255, 0, 0), 0, 100, 100],
  [color(0, 255, 255), 180, 100, 100],
  [color(233, 30, 99), 339.6, 87.1, 91.4],
  [color(158, 158, 158), 0, 0, 62],
  [color(0, 0, 0), 0, 0, 0],
])('%o lies at hue %f, saturation %f and brightness %f, and comes back', (rgb, h, s, b) => {
  const hsb = toHsb(rgb)
  expect(hsb.h).toBeCloseTo(h, 0)
  expect(hsb.s).toBeCloseTo(s, 0)
  expect(hsb.b).toBeCloseTo(b, 0)
  // `fromHsb` rounds the hue to a whole degree, so 233, 30, 99 comes back as 233, 30, 98. Hence a
  // channel may be off by one.
  const back = fromHsb(hsb)
  for (const channel of ['r', 'g', 'b'] as const)
    expect(Math.abs(back[channel] - rgb[channel])).toBeLessThan(2)
})

it('takes 360 degrees for 0', () => expect(fromHsb({ h: 360, s: 100, b: 100 })).toEqual(color(255, 0, 0)))

afterEach(() => void (document.body.innerHTML = ''))

function open(props: Record<string, unknown> = {}) {
  const toast = vi.spyOn(feedback, 'toast').mockImplementation(() => {})
  const onConfirm = vi.fn()
  const shown = show(QorColorPicker, { modules: 'picker,input,mini', ...props, onConfirm })
  const fields = () => [...shown.host.querySelectorAll('input')]
  return {
    ...shown,
    toast,
    fields,
    swatches: () => [...shown.host.querySelectorAll<HTMLElement>('.palette > button')],
    // Assigning `value` fires no event, so both are sent by hand, `input` before `change`, as when
    // a user edits a field and leaves it.
    async type(field: number, text: string) {
      fields()[field].value = text
      fields()[field].dispatchEvent(new Event('input'))
      fields()[field].dispatchEvent(new Event('change'))
      await nextTick()
    },
    async tap(element: HTMLElement) {
      element.click()
      await nextTick()
    },
    /** Touches a bar or the field, at a position from 0 to 1. */
    async touch(selector: string, x: number, y = 0.5) {
      // The area gets a fixed box of 200 by 100 px at 10, 20, so x 0.5 and y 0.5 become the client
      // position 110, 70.
      const area = shown.find(selector)
      area.setPointerCapture = () => {}
      area.getBoundingClientRect = () => new DOMRect(10, 20, 200, 100)
      area.dispatchEvent(new PointerEvent('pointerdown', { clientX: 10 + 200 * x, clientY: 20 + 100 * y }))
      await nextTick()
    },
    chosen() {
      shown.find('.yes').click()
      return onConfirm.mock.lastCall![0]
    },
  }
}

it.each([
  ['#f0a', '#ff00aa'],
  ['rgba(0,0,0,0)', '#000000'],
  ['nothing', '#000000'],
])('starts from %s with %s', (start, hex) => expect(open({ color: start }).chosen()).toMatchObject({ hex }))

it('chooses on the field and on the bars', async () => {
  const { touch, chosen } = open({ color: '#ff0000' })
  // Half saturation and half brightness of red: the greatest channel is 128 and the others are 127
  // * 128 / 255, rounded to 64, or 40 in hex.
  await touch('.field', 0.5, 0.5)
  expect(chosen()).toMatchObject({ hex: '#804040' })
  // The hue bar brings back full saturation and brightness, so the halves chosen on the field are
  // gone.
  await touch('.hue', 0.5)
  expect(chosen().rgba).toEqual(color(0, 255, 255, 1))
  await touch('.alpha', 0.52)
  expect(chosen()).toMatchObject({ hex: '#00ffff80', rgbstr: 'rgba(0,255,255,0.5)' })
  // A position outside the field counts as its nearest corner, here full saturation and
  // brightness. The alpha stays.
  await touch('.field', 2, -1)
  expect(chosen().rgba).toEqual(color(0, 255, 255, 0.5))
})

it('takes typed values and refuses wrong ones', async () => {
  const { type, fields, tap, find, chosen, toast } = open()
  await type(0, '#00ff0080')
  expect(chosen().rgba).toEqual(color(0, 255, 0, 0.5))
  await type(0, 'green')
  expect([fields()[0].value, toast.mock.calls.length]).toEqual(['#00ff0080', 1])
  await tap(find('.switch'))
  // After the switch the fields hold the channels and the alpha. 300 and 2 are out of range, so
  // each adds a toast and leaves the colour alone.
  await type(0, '300')
  await type(3, '2')
  expect([chosen().rgba, toast.mock.calls.length]).toEqual([color(0, 255, 0, 0.5), 3])
  expect(toast).toHaveBeenLastCalledWith(expect.objectContaining({ title: '输入不合法' }))
  // Type the beginning of 0.7, then clear the field to type another number.
  await type(3, '0.')
  expect(fields()[3].value).toBe('0.')
  await type(3, '0.7')
  await type(0, '')
  expect([chosen().rgba, toast.mock.calls.length]).toEqual([color(0, 255, 0, 0.7), 3])
})

it('keeps a palette', async () => {
  const { swatches, tap, find, chosen, set } = open({ color: '#123456' })
  // Index 20 is the transparent swatch, the last of 21. Tapping the preview takes a colour out of
  // the palette, or puts a missing one in at the front.
  await tap(swatches()[20])
  expect(chosen()).toMatchObject({ hex: '#00000000', rgbstr: 'rgba(0,0,0,0)' })
  expect(find('.preview').textContent).toBe('-')
  await tap(find('.preview'))
  expect([swatches().length, find('.preview').textContent]).toEqual([20, '+'])
  await tap(find('.preview'))
  expect([chosen().spare.length, chosen().spare[0]]).toEqual([21, 'rgba(0,0,0,0)'])
  expect(swatches()[0].getAttribute('aria-pressed')).toBe('true')
  await set({ spareColor: ['#fff', 'pink', 'rgb(1,2,3)'] })
  // The name can't be read and is dropped. The hex colour gains alpha 1, so it is written as rgba.
  expect(chosen().spare).toEqual(['rgba(255,255,255,1)', 'rgb(1,2,3)'])
  await set({ modules: 'picker' })
  expect(chosen()).not.toHaveProperty('spare')
})

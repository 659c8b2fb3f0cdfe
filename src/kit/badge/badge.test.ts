/*
 * Checks the text, visibility and style of a badge as plain values, without mounting a component.
 * Each case overrides a few fields of `usual`.
 */
import { expect, it } from 'vitest'
import { badgeStyle, isHidden, shownText, type BadgeLook } from './look'

const usual: BadgeLook = {
  type: 'error',
  inverted: false,
  isDot: false,
  maxNum: 99,
  text: '',
  scale: 1,
  absolute: false,
  left: '',
  right: '',
  top: '',
  bottom: '',
}

// Here null stands for a hidden badge, while '' is a visible dot without text.
it.each<[Partial<BadgeLook>, string | null]>([
  [{ text: 99 }, '99'],
  [{ text: '120' }, '99+'],
  [{ text: '新' }, '新'],
  [{ text: 0 }, null],
  [{ text: '0' }, null],
  [{ text: 0, isDot: true }, ''],
])('%o shows %j', (look, shown) => {
  const badge = { ...usual, ...look }
  expect(isHidden(badge) ? null : shownText(badge)).toBe(shown)
})

// Only the named properties are compared. "120" has three characters, so its width is 0.5 * 3 + 1
// = 2.5em.
it.each<[string, Partial<BadgeLook>, object]>([
  ['is as wide as its own text', { text: 120 }, { minWidth: '2.5em' }],
  ['stands in the corner by itself', { absolute: true }, { position: 'absolute', top: 0, right: 0 }],
  ['takes an offset of 0', { absolute: true, left: 0, bottom: -6 }, { left: '0', bottom: '-6px' }],
  ['colours its text', { type: 'success', inverted: true }, { color: '#18bc37', background: 'transparent' }],
  ['lets extra styles win', { styles: { width: '9em' } }, { width: '9em' }],
])('%s', (_, look, style) => expect(badgeStyle({ ...usual, ...look })).toMatchObject(style))

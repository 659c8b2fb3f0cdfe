import { expect, test } from 'vitest'
import { FIXED_CHANNELS, rowFor, rowWith, type Channel } from './channels'

const [A, B, C, D] = [...'ABCD'].map((text, index) => ({ value: index + 1, text }))
const row = [...FIXED_CHANNELS, A, B, C]
const read = (channels: Channel[]) => channels.map(({ text }) => text).join(' ')

test.each([
  [D, '推荐 关注 D A B'],
  [{ value: '2', text: 'B' }, '推荐 关注 B A C'],
  [FIXED_CHANNELS[1], '推荐 关注 A B C'],
])('choosing %o in the grid gives %s', (chosen, expected) => {
  expect(read(rowWith(row, chosen))).toBe(expected)
})

test.each([
  [FIXED_CHANNELS, [A, B, C, D], '推荐 关注 A B C'],
  [[...FIXED_CHANNELS, D, A, B], [A, B, C, D], '推荐 关注 D A B'],
  [[...FIXED_CHANNELS, C], [A, B, C], '推荐 关注 C A B'],
  [row, [], '推荐 关注'],
])('fresh subjects keep what the row showed, each once (%#)', (before, subjects, expected) => {
  expect(read(rowFor(before, subjects))).toBe(expected)
})

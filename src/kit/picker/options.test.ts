/*
 * Checks that chosen values are turned into the options they stand for, and that the search stops
 * at the first value without a match.
 */
import { expect, it } from 'vitest'
import { optionsOf, type PickerColumns, type PickerValue } from './options'

const option = (value: number, text: string) => ({ value, text })
const span = [
  [option(0, '0天'), option(1, '1天')],
  [option(0, '0时'), option(8, '8时')],
]
/**
 * The value 1 is both a grade and a class. With `[1, 2]`, grade 1 is found but has no class 2, so
 * one option remains.
 */
const grades = [
  { ...option(1, '一年级'), children: [option(1, '甲班')] },
  { ...option(2, '二年级'), children: [option(1, '乙班'), option(2, '丙班')] },
]

it.each<[string, PickerColumns, PickerValue[], string[]]>([
  ['independent wheels', span, [0, 8], ['0天', '8时']],
  ['dependent wheels, numbers sent as text', grades, ['2', '1'], ['二年级', '乙班']],
  ['a class of another grade', grades, [1, 2], ['一年级']],
  ['an unknown first value', span, [5, 8], []],
  ['options that have not loaded yet', [], [1], []],
])('finds the chosen options: %s', (_, columns, values, texts) => {
  expect(optionsOf(columns, values).map(({ text }) => text)).toEqual(texts)
})

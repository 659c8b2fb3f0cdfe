/*
 * Checks how a recitation's memory test is parsed, which option counts as right, and what a
 * teacher reads if blanks and options don't match.
 */
import { expect, it } from 'vitest'
import { getAnswer, READING_HINT, readingFault, readRecite, rightOption } from './recite'

it.each([
  ['春眠不觉晓##春F不F晓##日眠T明#觉T光', '眠觉'],
  ['春眠##春f##日眠t', '眠'],
  [READING_HINT.split('示例：')[1], '光疑望故'],
  ['春眠##FF##日眠T', undefined],
  ['春眠##春F', undefined],
])('the right options of %s', (reading, right) =>
  expect(readRecite(reading)?.answer.map(rightOption).join('')).toBe(right),
)

it('blanks are numbered across lines, and the mark is never offered', () => {
  expect(readRecite('##F眠F#处F##春T#不T#处T')?.question).toEqual([
    [0, '眠', 1],
    ['处', 2],
  ])
  // The options come back shuffled, so both sides are sorted before they are compared.
  expect(getAnswer('日眠T明').sort()).toEqual([...'日眠明'].sort())
  expect(rightOption('T眠')).toBeUndefined()
})

it('a "#" after the last group adds no blank', () => {
  expect(readRecite('春眠##春F##眠T明#')?.answer).toEqual(['眠T明'])
})

// The fourth reading has two blanks, two marks and two groups, but both marks are in the first
// group: only the check of each group finds that.
it.each([
  ['', ''],
  [READING_HINT.split('示例：')[1], ''],
  ['春眠##春F不F晓##日眠T明', '填空2处，选项1组'],
  ['春眠##春F不F晓##日眠T明T#觉光', '填空2处，选项2组'],
  ['春眠不觉晓', '填空0处，选项0组'],
])('before "%s" is published, the teacher reads "%s"', (reading, fault) =>
  expect(readingFault(reading).split('，须')[0]).toBe(fault),
)

/** Reads the memory test of a recitation: "text##lines with F for a blank##options with T after the right one". */
import { shuffle } from '@/lib/arr'

export const READING_HINT =
  '输入规则:背诵诗句##记忆测评##记忆评测选项，换行#,填空F,正确是T,示例：' +
  '静夜思#唐 李白#床前明月光，疑是地上霜。#举头望明月，低头思故乡。##' +
  '静夜思#唐 李白#床前明月F，F是地上霜。#举头F明月，低头思F乡。##' +
  '先光T亮关#凝宜疑T移#望T忘往旺#古固顾故T'

export interface Recite {
  /** The characters of each line. A blank is represented by its number. */
  question: (string | number)[][]
  /** The options of each blank, including the mark. */
  answer: string[]
}

/** Parses a test. Returns undefined if the numbers of blanks and marks differ. */
export function readRecite(reading = ''): Recite | undefined {
  const [, test, options] = reading.split('##')
  if (!test || !options) return undefined
  let blanks = 0
  const question = test
    .split('#')
    .map((line) => [...line.trim()].map((sign) => (/f/i.test(sign) ? blanks++ : sign)))
  const marked = options.replaceAll('t', 'T')
  if (!blanks || blanks !== marked.split('T').length - 1) return undefined
  // An extra "#" would create a group without options, which nobody could answer.
  return { question, answer: marked.split('#').flatMap((group) => group.trim() || []) }
}

export function rightOption(group = ''): string | undefined {
  const signs = [...group]
  return signs[signs.indexOf('T') - 1]
}

/** Why students couldn't finish the test; '' if they can, or if there is none. */
export function readingFault(reading = ''): string {
  if (!reading.trim()) return ''
  const [, test = '', options = ''] = reading.split('##')
  const blanks = test.match(/f/gi)?.length ?? 0
  const groups = options
    .replaceAll('t', 'T')
    .split('#')
    .filter((group) => group.trim())
  const isSolvable = blanks > 0 && groups.length === blanks && groups.every(rightOption)
  return isSolvable && readRecite(reading)
    ? ''
    : `填空${blanks}处，选项${groups.length}组，须一一对应并标出答案`
}

export const getAnswer = (group = '') => shuffle([...group.replaceAll('T', '')])

// A parent's suggestion about a class's day is a letter, so that the school finds and answers it with the others.
import { Done } from '../core/index.ts'
import type { Call } from '../core/index.ts'
import type { Suggestion } from './letters.ts'
import { announceChange, write } from './operations.ts'

const SUGGESTION = 1
/** What the writer may have added in the mailbox's own form. */
const FILES = /<p><(img|video|audio|a) .*?<\/p>/g
const ENTITIES = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '\u00a0': '&nbsp;' }
const ANONYMOUS = '已匿名送到家校信箱'

const toHtml = (words: string) => {
  const escaped = Object.entries(ENTITIES).reduce((html, [sign, name]) => html.replaceAll(sign, name), words)
  return escaped
    .split('\n')
    .map((line) => `<p>${line}</p>`)
    .join('')
}

export const wordsOf = ({ content }: Suggestion) =>
  Object.entries(ENTITIES)
    .reverse()
    .reduce(
      (words, [sign, name]) => words.replaceAll(name, sign),
      content
        .replace(FILES, '')
        .replace(/<\/(p|li|div)>/g, '\n')
        .replace(/<[^>]*>/g, '')
        .trimEnd(),
    )

/** The caller's latest. */
export const letterAbout = ({ school, member }: Call, about: string) =>
  school.mailbox.letters.find((letter) => letter.about === about && letter.memcode === member.uniquecode)

/**
 * Until the letter is answered, a further suggestion about the same day changes its words. The parent had no say in
 * whether it is anonymous, so the reply tells; in the mailbox this can be changed.
 */
export function suggest(call: Call, about: string, title: string, words: string) {
  const content = toHtml(words)
  const former = letterAbout(call, about)
  if (!former || former.receipt) {
    const { data } = write(call, { title, content, type: SUGGESTION, anonymous: 0, about })
    return new Done(ANONYMOUS, data)
  }
  former.content = content + (former.content.match(FILES) ?? []).join('')
  announceChange(call, former, 'update')
  // Also when the first reply got lost.
  return new Done(former.anonymous ? '修改成功' : ANONYMOUS, former.id)
}

// Parents' suggestions about a class's day are stored as letters in the mailbox, so that the school can answer them.
import { Done } from '../core/index.ts'
import type { Call } from '../core/index.ts'
import type { Suggestion } from './letters.ts'
import { announceChange, write } from './operations.ts'

const SUGGESTION = 1
/** Files that the writer may have added in the mailbox's form. */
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

/** The caller's latest letter about this day. */
export const letterAbout = ({ school, member }: Call, about: string) =>
  school.mailbox.letters.find((letter) => letter.about === about && letter.memcode === member.uniquecode)

/**
 * Stores a suggestion. If there is already one about the same day without a reply, its text is replaced. The app
 * doesn't ask whether it should be anonymous, so the reply tells; it can be changed in the mailbox.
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
  // Also say so now, in case the first reply got lost.
  return new Done(former.anonymous ? '修改成功' : ANONYMOUS, former.id)
}

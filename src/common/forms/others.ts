/**
 * Two people may have the same record open. The one who saves second only saves their own changes: before sending,
 * `openForm` reads the record again and copies all other fields into the form. If both have changed the same field, lists
 * of files and people are merged; for anything else, a dialog shows both texts and asks which to keep.
 */
import { isMissing, succeeded, type Reply } from '@/lib/http'
import { plainText } from '@/lib/html/plain'
import { isRecord } from '@/lib/utils'
import { classChoices, gradeChoices, namesOf, subjectChoices } from '../choices'
import { choose } from '../dialogs'
import { CHANGED } from './decision'
import { pageOf, unsentOf, type Draft } from './draft'
import type { Conflict } from './versions'

export interface Newest {
  /** Reads the stored record and returns the form's fields filled from it; no data if it can't be found. */
  read: () => Promise<Reply<object>>
  /** Labels of the fields, by path, such as "formData.title". */
  names?: Record<string, string>
  /**
   * How to show a field that isn't stored as people read it, unless it is a choice in a row with its name. `other` is the
   * other person's version.
   */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  texts?: Record<string, (value: any, other: any) => string>
  /** False for automatic saves: if both sides have changed a field, nothing is saved instead of asking. */
  mayAsk?: boolean
}

const SHOWN_LENGTH = 80
/** How many characters of two long texts are shown before their first difference. */
const LEAD = 10

/** The choices behind fields that contain ids, by field name, so that a dialog can show their texts. */
const CHOICES: Record<string, typeof gradeChoices | typeof classChoices | undefined> = {
  ...{ grade_id: gradeChoices, gradeid: gradeChoices, gradeids: gradeChoices },
  ...{ subject_id: subjectChoices, subjectid: subjectChoices },
  ...{ classid: classChoices, classids: classChoices },
}

function wordsOf(value: unknown): string {
  if (typeof value === 'boolean') return value ? '是' : '否'
  if (Array.isArray(value)) return value.map(wordsOf).filter(Boolean).join('、')
  if (isRecord(value)) return plainText(value.name ?? value.title ?? value.text ?? value.key)
  return plainText(value)
}

/** A field's value as people read it: a choice has the text of its control. `other` is the value to compare it with. */
export function fieldText(
  draft: Draft | undefined,
  texts: Newest['texts'],
  path: string,
  value: unknown,
  other = value,
): string {
  const choices = CHOICES[path.slice(path.indexOf('.') + 1)]
  const ofChoice = choices && (() => namesOf(choices(), value))
  const textOf = texts?.[path] ?? ofChoice ?? draft?.rowOf(path)?.textOf ?? wordsOf
  return textOf(value, other)
}

/** Shortens two long texts to the part in which they differ. */
function excerptsOf(texts: string[]): string[] {
  const [one, other] = texts
  let same = 0
  while (same < one.length && one[same] === other[same]) same++
  let start = texts.some(({ length }) => length > SHOWN_LENGTH) ? Math.max(same - LEAD, 0) : 0
  // Half a time or number would read as another one.
  while (start && /[\d:.-]/.test(one[start - 1])) start--
  return texts.map((text) => {
    const end = start + SHOWN_LENGTH
    return (start ? '…' : '') + (text.slice(start, end) || '无') + (text.length > end ? '…' : '')
  })
}

/** How a dialog shows a field with the address of a picture. */
export const pictureText = (url: string) => url && '一张图片'

/** Takes others' changes over into the form. Returns undefined if the form may be sent, else the reason why not. */
export async function takeNewest(
  form: Parameters<typeof pageOf>[0],
  { read, names = {}, texts = {}, mayAsk = true }: Newest,
): Promise<Reply<never> | 'unwanted' | undefined> {
  // Whoever has sent a form may leave it before the reply.
  const unsent = unsentOf(form)
  const { data: newest, ...reply } = await read()
  // If the service has answered that there is no such record, it decides about the change itself.
  if (!succeeded(reply) && !isMissing(reply)) return reply
  if (!newest) return undefined
  const bothTexts = (both: Conflict) => {
    const { path } = both
    const [own, stored] = excerptsOf([
      fieldText(unsent, texts, path, both.own, both.stored),
      fieldText(unsent, texts, path, both.stored, both.own),
    ])
    return `${names[path] ?? unsent?.nameOf(path) ?? '内容'}\n我的：${own}\n已保存：${stored}`
  }
  const ask = async (both: Conflict[]) => {
    if (!mayAsk || pageOf(form)?.isLeft) return false
    const content = both.map(bothTexts).join('\n\n')
    const chosen = await choose(['用我的', '用已保存的'], {
      title: CHANGED,
      content,
      cancelText: '返回查看',
    })
    return chosen === undefined ? undefined : (['own', 'stored'] as const)[chosen]
  }
  const isReady = (await (unsentOf(form) ?? unsent)?.update(newest, ask)) ?? true
  return isReady ? undefined : 'unwanted'
}

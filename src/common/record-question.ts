/**
 * Asks for confirmation about a record that others may change meanwhile. The question then closes and says what has
 * changed, as the user's answer would be about outdated values:
 *
 *   await confirmRecord(this, '同意来访吗', '魏青 3月5日', () => ({ 来访时间: this.latest(row)?.start_time }))
 *
 * `factsOf` returns the values that matter for the answer, with their labels.
 */
import type { ComponentPublicInstance } from 'vue'
import { toast } from '@/lib/uniapi'
import { confirm } from './dialogs'
import { changedFacts, changedText, type Facts } from './forms/decision'

const NOTICE_TIME = 3000

export async function confirmRecord(
  page: Pick<ComponentPublicInstance, '$watch'>,
  question: string,
  content: string,
  factsOf: () => Facts,
): Promise<boolean> {
  const read = factsOf()
  const changes = () => changedFacts(read, factsOf())
  const closing = new AbortController()
  const unwatch = page.$watch(
    () => changes().length > 0,
    () => closing.abort(),
  )
  const isConfirmed = await confirm(question, content, { signal: closing.signal })
  unwatch()
  const changed = changes()
  if (changed.length) toast(changedText(changed), NOTICE_TIME)
  return isConfirmed && !changed.length
}

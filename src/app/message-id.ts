/**
 * The service's ids of messages. They grow with time and may have more digits than a `number` holds, so they are kept
 * and sent as texts.
 */
import { toText } from '@/lib/utils'

/** '' for a message that the service hasn't confirmed: it has no id yet, or "0". */
export function messageId(value: unknown): string {
  const id = toText(value)
  return id === '0' ? '' : id
}

/** For `sort`: earlier messages first. */
export const compareIds = (a: string, b: string) => a.length - b.length || Number(a > b) - Number(a < b)

export const isLater = (id: string, other: string) => compareIds(id, other) > 0

export const latestId = (ids: string[]) => ids.reduce((latest, id) => (isLater(id, latest) ? id : latest), '')

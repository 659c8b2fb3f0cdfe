/**
 * Message ids from the service. They increase with time, and may have more digits than a `number` can store, so they
 * are handled as text.
 */
import { toText } from '@/lib/utils'

/** The message's id; '' if the service hasn't confirmed it yet, when it has none or "0". */
export function messageId(value: unknown): string {
  const id = toText(value)
  return id === '0' ? '' : id
}

/** For `sort`: puts earlier messages first. */
export const compareIds = (a: string, b: string) => a.length - b.length || Number(a > b) - Number(a < b)

export const isLater = (id: string, other: string) => compareIds(id, other) > 0

export const latestId = (ids: string[]) => ids.reduce((latest, id) => (isLater(id, latest) ? id : latest), '')

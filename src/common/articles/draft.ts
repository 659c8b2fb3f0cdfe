/**
 * The change to a stored record that its page hasn't sent yet, in `vuex_draft`.
 *
 *   this.backFlag = !keepDraft({ title, content }, record, { menuid })
 */
import { toText } from '@/lib/utils'
import { $uStore, state, type Loose, type Open } from '@/store'

type Stored = { id?: Loose; mem_id?: Loose; mem_code?: string }
type Fields = Record<string, unknown>

/** A choice arrives as a number or as its text, and none as 0 or as nothing. */
const isSame = (typed: unknown, stored: unknown) =>
  typeof typed === 'number' ? typed === Number(stored) : toText(typed) === toText(stored)

/** A field that the record lacks isn't compared. */
export const differs = (fields: Fields, record: Fields): boolean =>
  Object.entries(fields).some(([name, value]) => name in record && !isSame(value, record[name]))

export const dropDraft = (): void => $uStore('vuex_draft', {})

/** True when there is something to keep. A new record leaves nothing. */
export function keepDraft(draft: Fields, record: Stored | undefined, mark: Open): boolean {
  const member = state.vuex_user.userInfo
  if (!record || !differs(draft, record)) {
    dropDraft()
    return false
  }
  const { id = 0, mem_id = member?.mem_id ?? 0, mem_code = member?.uniquecode ?? '' } = record
  $uStore('vuex_draft', { ...draft, ...mark, id, mem_id, mem_code })
  return true
}

/**
 * The change to a stored record that its page hasn't sent yet, in `vuex_draft`.
 *
 *   this.backFlag = !keepDraft({ title, content }, record, { menuid })
 */
import { toText } from '@/lib/utils'
import { $uStore, state, type Loose, type Open } from '@/store'

type Stored = { id?: Loose; mem_id?: Loose; mem_code?: string }
type Fields = Record<string, unknown>

/** A choice may be a number or its text, and no choice may be 0 or missing. */
const isSame = (typed: unknown, stored: unknown) =>
  typeof typed === 'number' ? typed === Number(stored) : toText(typed) === toText(stored)

/** Fields that the record lacks aren't compared. */
export const differs = (fields: Fields, record: Fields): boolean =>
  Object.entries(fields).some(([name, value]) => name in record && !isSame(value, record[name]))

export const dropDraft = (): void => $uStore('vuex_draft', {})

/** Keeps the draft, and returns whether there is anything to keep. Drafts of new records aren't kept here. */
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

/** What a form's developer is told while it is developed. Errors also make the journeys fail. */
import { isMissing, succeeded } from '@/lib/http'
import { empty, isRecord, toText } from '@/lib/utils'
import { rowsIn } from '../stored'
import { differing, isSent } from './arrival'
import type { Draft } from './draft'
import type { AnySpec } from './spec'

/** Only the finished app does without: the journeys' build has a mode of its own. */
const IS_CHECKED = import.meta.env.MODE !== 'production'

/** Whether `about` keeps the text for one stored record out of the others. */
export function checkAbout(row: unknown, { about }: AnySpec): void {
  if (!IS_CHECKED || !isRecord(row) || empty(row.id)) return
  const values = Object.values(row).map(toText)
  // An entry may be made of several codes.
  const names = about.join('-').split('-').filter(Boolean)
  if (!names.some((name) => values.includes(name)))
    console.warn(
      `\`about\` lacks the record's id: [${about}]. Its text would come back in other records, too.`,
    )
}

/** Whether a new record, which was just stored, would be found after a lost reply. */
export async function checkArrival(draft: Draft | undefined, spec: AnySpec): Promise<void> {
  if (!IS_CHECKED || !draft?.lost) return
  const { item, lost } = draft
  const { data, ...reply } = (await spec.list?.()) ?? {}
  const rows = rowsIn(data?.rows)
  if (!succeeded(reply) && !isMissing(reply)) return
  const found = rows.find((row) => isSent(row, draft, lost, spec))
  // A correction whose reply gets lost, too, is only found by the id.
  if (found && !(spec.change && empty(found.id))) return
  const [closest = []] = rows
    .map((row) => differing(row, draft, lost, spec))
    .sort((one, other) => one.length - other.length)
  const others = spec.holds ? 'what `holds` compares' : 'the time'
  const reason = `the closest row differs in ${closest.join(', ') || others}`
  const fault = found ? '`list` has rows without `id`' : rows.length ? reason : '`list` has no rows'
  console.error(`${item}: after a lost reply, this record would be stored twice: ${fault}`)
}

/**
 * Finds a new record whose reply got lost, so that it isn't stored twice. During development and in the journeys, every
 * record that was just stored is looked for as well, so that a form that couldn't be found says so at once.
 */
import { isMissing, succeeded, type Reply } from '@/lib/http'
import { getUnix } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import type { AnySpec } from '../form'
import { rowsIn } from '../stored'
import { differsFrom, type Lost, type Unsent } from '../unsent'

/** In ms. How much older than its request a record may be, as clocks differ. */
const TOLERANCE = 3_600_000

type Stored = { create_time?: Loose; timestamp?: Loose }

const createdAt = (row: Stored) => row.create_time ?? row.timestamp

/** The filled-in fields in which a row differs from what was sent; undefined if there are none to compare. */
const differing = (row: Stored, unsent: Unsent, lost: Lost, { fields }: AnySpec) =>
  differsFrom(lost, unsent.read(fields(row)))

function isSent(row: Stored, unsent: Unsent, lost: Lost, spec: AnySpec): boolean {
  const time = createdAt(row)
  const isRecent = empty(time) || getUnix(time) * 1000 >= lost.at - TOLERANCE
  const { holds } = spec
  return (
    isRecent &&
    (holds && lost.record ? holds(row, lost.record) : differing(row, unsent, lost, spec)?.length === 0)
  )
}

/** Undefined if the record isn't there, a failed reply if nobody can tell. */
export async function findSent(unsent: Unsent, spec: AnySpec): Promise<Reply<unknown> | undefined> {
  const { lost } = unsent
  const reply = await spec.list?.()
  if (!lost || !reply || isMissing(reply)) return undefined
  if (!succeeded(reply)) return reply
  const data = rowsIn<Stored>(reply.data?.rows).find((row) => isSent(row, unsent, lost, spec))
  return data && { ...reply, data }
}

/** For developers: says why a new record, which was just stored, wouldn't be found after a lost reply. */
export async function checkArrival(unsent: Unsent, spec: AnySpec): Promise<void> {
  const { lost } = unsent
  const reply = await spec.list?.()
  if (!lost || !reply || !succeeded(reply)) return
  const rows = rowsIn<Stored>(reply.data?.rows)
  if (rows.some((row) => isSent(row, unsent, lost, spec))) return
  const [closest] = rows
    .map((row) => differing(row, unsent, lost, spec) ?? ['nothing, as nothing was filled in'])
    .sort((one, other) => one.length - other.length)
  const reason = spec.holds
    ? '`holds` refuses it'
    : `\`fields\` differs in ${closest?.join(', ') || 'the time'}`
  const fault = rows.length ? reason : '`list` is empty'
  console.error(`${unsent.item}: after a lost reply, this record would be stored twice: ${fault}`)
}

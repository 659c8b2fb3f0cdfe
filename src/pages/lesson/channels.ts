import { sameId } from '@/common/list'
import type { Loose } from '@/store'

/** A channel. `value` is the id of a subject, or of one of the two fixed channels. */
export interface Channel {
  value: Loose
  text: string
}

export const RECOMMENDED: Channel = { value: -2, text: '推荐' }
export const FIXED_CHANNELS: Channel[] = [RECOMMENDED, { value: -1, text: '关注' }]

const SUBJECTS_IN_ROW = 3

const holds = (channels: Channel[], { value }: Channel) =>
  channels.some((other) => sameId(other.value, value))

/** Updates the row for a new list of subjects: those already in it stay, and others fill it up. */
export function rowFor(row: Channel[], subjects: Channel[]): Channel[] {
  const kept = row.filter((channel) => holds(subjects, channel))
  const others = subjects.filter((subject) => !holds(kept, subject))
  return [...FIXED_CHANNELS, ...[...kept, ...others].slice(0, SUBJECTS_IN_ROW)]
}

/** Moves the chosen subject to the front of the row, after the fixed channels. */
export function rowWith(row: Channel[], chosen: Channel): Channel[] {
  if (holds(FIXED_CHANNELS, chosen)) return row
  const others = row.filter((channel) => !holds([...FIXED_CHANNELS, chosen], channel))
  return [...FIXED_CHANNELS, ...[chosen, ...others].slice(0, SUBJECTS_IN_ROW)]
}

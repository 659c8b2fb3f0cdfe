/** Both ends of the page on which approvers or readers are ticked. */
import type { ComponentPublicInstance } from 'vue'
import { sameId } from '@/common/list'
import { rowsIn } from '@/common/stored'
import { split } from '@/lib/text'
import { parse, toText, type Row } from '@/lib/utils'
import { entriesOf, type Entry } from './record'

export const APPROVERS = 1
export const READERS = 2

interface Choice {
  id: typeof APPROVERS | typeof READERS
  candidates: Entry[]
  ticked: Entry[]
}

/** `onAnswer` isn't called when the user goes back without confirming. */
export function openChooser(
  opener: Pick<ComponentPublicInstance, 'go'>,
  { id, candidates, ticked }: Choice,
  onAnswer: (chosen: Entry[]) => unknown,
): void {
  opener.go('/pages_index/leave/list', {
    query: {
      id,
      ...(candidates.length > 0 && { data: JSON.stringify(candidates) }),
      idx: ticked.length ? JSON.stringify(ticked.map((entry) => entry.id)) : 0,
    },
    events: { dataList: ({ data }: { data?: unknown }) => onAnswer(entriesOf(data)) },
  })
}

export interface Candidate {
  /** Goes back to the opener as it came. */
  record: Row
  name: string
  pic: string
  checked: boolean
}

export function readCandidates(data?: string, idx?: string): Candidate[] {
  const ids = split(parse<unknown>(idx, []) || [])
  return rowsIn(data).map((record) => ({
    record,
    name: toText(record.name),
    pic: toText(record.pic),
    checked: ids.some((id) => sameId(id, record.id)),
  }))
}

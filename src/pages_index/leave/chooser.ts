/** Opens the page for choosing approvers or readers, and reads its answer. */
import type { ComponentPublicInstance } from 'vue'
import { rowsIn } from '@/common/stored'
import { split } from '@/lib/text'
import { parse, toText, type Row } from '@/lib/utils'
import type { Loose } from '@/store'
import type { Entry } from './record'

export const APPROVERS = 1
export const READERS = 2

interface Question {
  id: typeof APPROVERS | typeof READERS
  /** Returned with the answer, as the page that receives it may have been reloaded. */
  about: Loose | undefined
  candidates: Entry[]
  ticked: Entry[]
}

/** The answer that the opener receives as `dataList`, one of its `answers`, when the user confirms. */
export interface Choice {
  id: number
  about: string
  offered: Row[]
  data: Row[]
}

export function openChooser(
  opener: Pick<ComponentPublicInstance, 'go'>,
  { id, about, candidates, ticked }: Question,
): void {
  opener.go('/pages_index/leave/list', {
    query: {
      id,
      about,
      ...(candidates.length > 0 && { data: JSON.stringify(candidates) }),
      idx: ticked.length ? JSON.stringify(ticked.map((entry) => entry.id)) : 0,
    },
  })
}

export interface Candidate {
  id: string
  /** Returned to the opener unchanged. */
  record: Row
  name: string
  pic: string
}

export const readCandidates = (data?: string): Candidate[] =>
  rowsIn(data).map((record) => ({
    id: toText(record.id),
    record,
    name: toText(record.name),
    pic: toText(record.pic),
  }))

/** The ids of the people who were already chosen. */
export const tickedIn = (idx?: string): string[] => split(parse<unknown>(idx, []) || []).map(toText)

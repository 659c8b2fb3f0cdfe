/** Both ends of the page on which approvers or readers are ticked. */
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
  /** Comes back with the answer, which may reach a page that was reloaded meanwhile. */
  about: Loose | undefined
  candidates: Entry[]
  ticked: Entry[]
}

/** What the opener's page gets as `dataList`, among its `answers`, when the user confirms. */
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
  /** Goes back to the opener as it came. */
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

/** The ids of those who were chosen before. */
export const tickedIn = (idx?: string): string[] => split(parse<unknown>(idx, []) || []).map(toText)

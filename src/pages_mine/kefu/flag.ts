import type { Loose } from '@/store'

export const COMPLAINT = 1
export const REPORT = 2

export const flagOf = (query?: string): number => (Number(query) === REPORT ? REPORT : COMPLAINT)

export const kindWord = (flag: number): string => (flag === REPORT ? '举报' : '投诉')

/** A complaint, or a report about a group or lesson. */
export type Message = {
  id: Loose
  create_time?: Loose
  type?: Loose
  content?: string
  reply?: string
  annex?: string
  /** The group or lesson that is being reported. */
  whereinfo?: string
}

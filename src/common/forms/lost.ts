/** A request that went out and got no reply: what it held, to recognise its record later. */
import type { Loose } from '@/store'
import { isBlank, isSameText, type Texts } from './values'

/** A field's path, its value as JSON, and whether the user had changed it. */
export type Written = [path: string, text: string, isChanged: boolean]

export interface Lost {
  /** The service's time. */
  at: number
  /** The id of the stored record that was to be corrected. */
  id?: Loose
  /** What the form held. */
  written?: Written[]
  /** What the request contained, if the record can only be recognised by that. */
  record?: unknown
}

/** The fields that were filled in. */
export const filledIn = (lost?: Lost): Texts =>
  new Map(
    lost?.written?.flatMap(([path, text, isChanged]) => (isChanged && !isBlank(text) ? [[path, text]] : [])),
  )

/**
 * The paths of the filled-in fields that a stored record holds differently; undefined if none were filled in. Fields that
 * the record lacks don't count.
 */
export function differsFrom(lost: Lost, stored: Texts): string[] | undefined {
  const sent = [...filledIn(lost)]
  const differing = sent.filter(([path, text]) => !isSameText(text, stored.get(path) ?? text))
  return sent.length ? differing.map(([path]) => path) : undefined
}

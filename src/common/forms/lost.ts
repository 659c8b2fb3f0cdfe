/** A request that went out and got no reply: what it held, to recognise its record later. */
import type { Loose } from '@/store'
import { isBlank, isSameText, type Texts } from './values'

/** A field's path, its value as JSON, and whether the user had changed it. */
export type Written = [path: string, text: string, isChanged: boolean]

export interface Lost {
  /** The service's time. */
  at: number
  /** The id of its record, once that was found. */
  id?: Loose
  /** Whether it was to correct that record, which alone tells whether it has arrived. */
  isCorrection?: boolean
  /** What the form held. */
  written?: Written[]
  /** What the request contained, if the record can only be recognised by that. */
  record?: unknown
  /** The button that was tapped, where a form has several. */
  choice?: number
}

/** The fields that the user filled in. */
export const filledIn = (lost?: Lost): Texts =>
  new Map(
    lost?.written?.flatMap(([path, text, isChanged]) => (isChanged && !isBlank(text) ? [[path, text]] : [])),
  )

/**
 * The paths of the fields that a stored record holds differently. Those that were left empty don't count, since the
 * service may have filled them in, nor those that the record lacks.
 */
export const differsFrom = ({ written = [] }: Lost, stored: Texts): string[] =>
  written.flatMap(([path, text]) => (isBlank(text) || isSameText(text, stored.get(path) ?? text) ? [] : path))

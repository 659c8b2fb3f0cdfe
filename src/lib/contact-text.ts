import { checkForm, isFormat, type Format } from './formats'
import { split, trim } from './text'
import { empty } from './utils'

type Kind = Format | 'other'
type Pieces = Partial<Record<Kind, string[]>>

/** What a pasted text contains about a person: its parts, and the parts by kind if kinds were requested. */
export interface ContactText {
  raw?: string
  arr?: string[]
  reg?: Pieces
}

const KINDS: Format[] = ['card', 'phone', 'carno', 'email', 'qq', 'date', 'postal', 'chinese']

// The order matters: "身份证号码" first loses its last two characters.
const LABELS = ['姓名', '家长', '电话', '联系', '方式', '号码', '身份证号', '身份证']

/** Patterns to find within parts of unknown kind, such as when spaces are missing. The first match counts. */
const WITHIN: [Format, RegExp][] = [
  ['card', /[1-9]\d{5}[1-9]\d{3}(?:0\d|1[0-2])(?:[0-2]\d|3[01])\d{3}[\dX]/i],
  ['phone', /1[1-9]\d{9}/],
  ['chinese', /[\u4e00-\u9fa5]+/],
]

function findWithin(piece: string, from: number) {
  for (let at = from; at < WITHIN.length; at++) {
    const [kind, pattern] = WITHIN[at]
    const found = pattern.exec(piece)
    if (found) return { at, kind, text: found[0], start: found.index }
  }
}

function byKind(texts: string[], kinds: Format[]): Pieces {
  const sorted = new Map<Kind, Set<string>>()
  const add = (kind: Kind, piece: string) => sorted.set(kind, (sorted.get(kind) ?? new Set()).add(piece))
  // Each part with the first pattern still to be tried, so that long texts aren't searched again from the start.
  const unsorted: { piece: string; from: number }[] = []
  for (const piece of texts) {
    const kind = kinds.find((format) => checkForm(piece, format))
    if (kind) add(kind, piece)
    else unsorted.push({ piece, from: 0 })
  }
  for (const { piece, from } of unsorted) {
    const found = findWithin(piece, from)
    if (found) {
      const { at, kind, text, start } = found
      add(kind, text)
      unsorted.push({ piece: piece.slice(0, start), from: at + 1 })
      unsorted.push({ piece: piece.slice(start + text.length), from: at })
    } else if (piece) {
      add('other', piece)
    }
  }
  return Object.fromEntries([...sorted].map(([kind, pieces]) => [kind, [...pieces]]))
}

/** Splits a pasted text into names, phone numbers, ID numbers and so on. */
export function parse(text: unknown, kinds?: Format[] | string | true): ContactText {
  if (empty(text, false)) return {}
  const raw = trim(text)
  const texts = raw
    .split(/[\s:：,，。]+/)
    .map((piece) => LABELS.reduce((rest, label) => rest.replaceAll(label, ''), piece))
    .filter(Boolean)
  const arr = [...new Set(texts)]
  if (!kinds || !arr.length) return { raw, arr }
  const asked = kinds === true ? KINDS : split(kinds).filter(isFormat)
  return { raw, arr, reg: byKind(arr, asked) }
}

import { checkForm, isFormat, type Format } from './formats'
import { split, trim } from './text'
import { empty } from './utils'

type Kind = Format | 'other'
type Pieces = Partial<Record<Kind, string[]>>

/** What a pasted text says about a person: its pieces, and the same by kind when kinds were asked for. */
export interface ContactText {
  raw?: string
  arr?: string[]
  reg?: Pieces
}

const KINDS: Format[] = ['card', 'phone', 'carno', 'email', 'qq', 'date', 'postal', 'chinese']

// In this order: "身份证号码" loses its end first.
const LABELS = ['姓名', '家长', '电话', '联系', '方式', '号码', '身份证号', '身份证']

/** What may stand within a piece of no kind, as when blanks are missing; the first that is found counts. */
const WITHIN: [Format, RegExp][] = [
  ['card', /[1-9]\d{5}[1-9]\d{3}(?:0\d|1[0-2])(?:[0-2]\d|3[01])\d{3}[\dX]/i],
  ['phone', /1[1-9]\d{9}/],
  ['chinese', /[\u4e00-\u9fa5]+/],
]

function add(pieces: Pieces, kind: Kind, piece: string): void {
  const list = (pieces[kind] ??= [])
  if (!list.includes(piece)) list.push(piece)
}

function addParts(pieces: Pieces, unsorted: string[]): void {
  const waiting = [...unsorted]
  for (const piece of waiting) {
    const kind = WITHIN.find(([, pattern]) => pattern.test(piece))
    const found = kind?.[1].exec(piece)
    if (kind && found) {
      add(pieces, kind[0], found[0])
      waiting.push(piece.slice(0, found.index), piece.slice(found.index + found[0].length))
    } else if (piece) {
      add(pieces, 'other', piece)
    }
  }
}

function byKind(texts: string[], kinds: Format[]): Pieces {
  const pieces: Pieces = {}
  const unsorted: string[] = []
  for (const text of texts) {
    const kind = kinds.find((format) => checkForm(text, format))
    if (kind) add(pieces, kind, text)
    else unsorted.push(text)
  }
  addParts(pieces, unsorted)
  return pieces
}

/** Takes a pasted text apart into names, telephone numbers, identity numbers and the like. */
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

import { getFileName, isFileType } from '@/lib/file'
import { split } from '@/lib/text'
import { check, isRecord, parse, toText, type Row } from '@/lib/utils'
import { shownKind, type AttachItem } from './item'

/** The separators of fields and of items. */
const USUAL_PAIR = ',|'
const USUAL_FIELDS = 'url,name'

type PosterOf = (item: AttachItem) => string

function fieldsOf(fields: string): string[] {
  const names = split(fields || USUAL_FIELDS).filter(Boolean)
  return names.includes('url') ? names : ['url', ...names]
}

/** The items that can be stored: those that have been uploaded, and so have an address. */
export function storedItems(list: unknown): AttachItem[] {
  return Array.isArray(list) ? list.filter((item) => isRecord(item) && item.url) : []
}

/** Creates an item from its fields, which are identified by position, so nothing after an empty one counts. */
function itemOf(parts: string[], names: string[], kind: string, posterOf: PosterOf): AttachItem {
  const values = kind && parts[0] === kind ? parts.slice(1) : parts
  const [url = ''] = values
  const group = kind || isFileType(url)
  const item: AttachItem = { type: shownKind(group), url }
  const [, , extension] = getFileName(url) || []
  if (group === 'video' || extension === 'mp4') item.poster = posterOf(item)
  const end = values.indexOf('')
  const filled = end < 0 ? values : values.slice(0, end)
  names.slice(0, filled.length).forEach((name, index) => (item[name] = filled[index]))
  return item
}

/** Parses a text such as "/uploads/a.pdf,教案.pdf|/uploads/b.jpg". `pairs` are the separators to try, in order. */
export function readAttachText(
  text: unknown,
  { fields = '', kind = '', pairs = USUAL_PAIR as string | string[] },
  posterOf: PosterOf,
): AttachItem[] {
  if (typeof text !== 'string' || !text) return []
  const cuts = [pairs]
    .flat()
    .filter((pair) => pair.length === 2)
    .map(([field, item]) => text.split(item).map((part) => part.split(field)))
  const isEven = ([first, ...others]: string[][]) => others.every(({ length }) => length <= first.length)
  // If no separators match, use the first ones: an empty list would delete the files at the next save.
  const items = cuts.find(isEven) ?? cuts[0] ?? []
  return items.map((parts) => itemOf(parts, fieldsOf(fields), kind, posterOf))
}

const ADDRESS = /^(\/|\w+:\/\/)/

/** The full-width form of an ASCII character. */
export const wide = (sign: string) => String.fromCharCode(sign.charCodeAt(0) + 0xfee0)

/** Replaces separators within a value, which would otherwise split the item. */
function without(separators: string[], value: string, isAddress: boolean): string {
  const replace = isAddress ? encodeURIComponent : wide
  return separators.reduce((text, sign) => text.replaceAll(sign, replace(sign)), value)
}

export function writeAttachText(list: unknown, { fields = '', kind = '', pair = USUAL_PAIR }): string {
  const [field, item] = pair.length < 2 ? USUAL_PAIR : pair
  const valuesOf = (record: AttachItem) =>
    fieldsOf(fields)
      .filter((name) => record[name])
      .map((name) => {
        const value = toText(record[name])
        return without([field, item], value, name === 'url' || ADDRESS.test(value))
      })
  return storedItems(list)
    .map((record) => [kind, ...valuesOf(record)].filter(Boolean).join(field))
    .join(item)
}

function reduced(record: Row, names: string[]): Row {
  return Object.fromEntries(names.filter((name) => name in record).map((name) => [name, record[name]]))
}

/** Reads pictures from a JSON text such as {"0": {"url": "/uploads/a.jpg"}}, or from an object like that. */
export function readImageData(data: unknown, fields = ''): AttachItem[] {
  const records = parse<unknown>(data, [])
  if (!check(records, 'array') && !isRecord(records)) return []
  return storedItems(Object.values(records)).map((record) => ({
    ...reduced(record, fieldsOf(fields)),
    type: 'image',
  }))
}

export function writeImageData(list: unknown, fields = ''): string {
  const names = split(fields || USUAL_FIELDS)
  const filled = (record: AttachItem) =>
    reduced(
      record,
      names.filter((name) => record[name]),
    )
  return JSON.stringify({ ...storedItems(list).map(filled) })
}

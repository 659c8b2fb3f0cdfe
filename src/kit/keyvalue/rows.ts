import { isRecord, parse, toText, type Row } from '@/lib/utils'

/** The names of the fields that contain a row's name and value. */
export interface Fields {
  name: string
  value: string
}

export const blankRow = ({ name, value }: Fields): Row => ({ [name]: '', [value]: '' })

/** Converts rows to an object. If a name occurs several times, the last row counts. */
export function recordOf(rows: Row[], { name, value }: Fields): Row {
  return Object.fromEntries(rows.map((row) => [toText(row[name]), row[value]]))
}

/** Converts an object, its JSON text or a list to rows. There is always at least one, beside which rows can be added. */
export function rowsOf(model: unknown, fields: Fields, most = Infinity): Row[] {
  const given: unknown = typeof model === 'string' ? parse<unknown>(model) : model
  const rows = Array.isArray(given) ? given.filter(isRecord).slice(0, most) : entriesOf(given, fields)
  return rows.length ? rows : [blankRow(fields)]
}

function entriesOf(record: unknown, { name, value }: Fields): Row[] {
  return isRecord(record) ? Object.entries(record).map(([key, held]) => ({ [name]: key, [value]: held })) : []
}

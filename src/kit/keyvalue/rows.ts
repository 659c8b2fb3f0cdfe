import { isRecord, parse, toText, type Row } from '@/lib/utils'

/** The keys under which a row holds its name and its value. */
export interface Fields {
  name: string
  value: string
}

export const blankRow = ({ name, value }: Fields): Row => ({ [name]: '', [value]: '' })

/** Maps names to values. If a name repeats, the last row wins. */
export function recordOf(rows: Row[], { name, value }: Fields): Row {
  return Object.fromEntries(rows.map((row) => [toText(row[name]), row[value]]))
}

/** The rows of a record, its JSON text or a list. There is always one, because rows are added beside it. */
export function rowsOf(model: unknown, fields: Fields, most = Infinity): Row[] {
  const given: unknown = typeof model === 'string' ? parse<unknown>(model) : model
  const rows = Array.isArray(given) ? given.filter(isRecord).slice(0, most) : entriesOf(given, fields)
  return rows.length ? rows : [blankRow(fields)]
}

function entriesOf(record: unknown, { name, value }: Fields): Row[] {
  return isRecord(record) ? Object.entries(record).map(([key, held]) => ({ [name]: key, [value]: held })) : []
}

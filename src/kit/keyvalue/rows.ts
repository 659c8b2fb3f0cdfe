import { isRecord, parse, toText, type Row } from '@/lib/utils'

/** The fields of a row that hold its name and its value. */
export interface Fields {
  name: string
  value: string
}

export const blankRow = ({ name, value }: Fields): Row => ({ [name]: '', [value]: '' })

/** Each row's name with its value; of several rows with one name the last counts. */
export function recordOf(rows: Row[], { name, value }: Fields): Row {
  return Object.fromEntries(rows.map((row) => [toText(row[name]), row[value]]))
}

/** The rows of a record, of its JSON text or of a list. There is always one: without it none could be added. */
export function rowsOf(model: unknown, fields: Fields, most = Infinity): Row[] {
  const given: unknown = typeof model === 'string' ? parse<unknown>(model) : model
  const rows = Array.isArray(given) ? given.filter(isRecord).slice(0, most) : entriesOf(given, fields)
  return rows.length ? rows : [blankRow(fields)]
}

function entriesOf(record: unknown, { name, value }: Fields): Row[] {
  return isRecord(record) ? Object.entries(record).map(([key, held]) => ({ [name]: key, [value]: held })) : []
}

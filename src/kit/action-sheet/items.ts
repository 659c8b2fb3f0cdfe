import { toText } from '@/lib/utils'

/** A text, or a record that holds its text in a field. */
export type SheetItem = string | number | Record<string, unknown>

export function textOf(item: SheetItem | null | undefined, key: string): string {
  return toText(typeof item === 'object' ? item?.[key] : item)
}

/** The options to show, each with its position in `items`. */
export function offer(items: SheetItem[], key: string): { text: string; position: number }[] {
  return items.map((item, position) => ({ text: textOf(item, key), position })).filter(({ text }) => text)
}

/** The items as records. Those without a text are left out. */
export function asRecords(items: SheetItem[], key: string): Record<string, unknown>[] {
  return items
    .map((item, value) => (typeof item === 'object' ? item : { value, [key]: toText(item) }))
    .filter((record) => textOf(record, key))
}

import { toText } from '@/lib/utils'

/** A text, or a record that holds its text in a field. */
export type SheetItem = string | number | Record<string, unknown>

export function textOf(item: SheetItem | null | undefined, key: string): string {
  return toText(typeof item === 'object' ? item?.[key] : item)
}

/** What is offered, and at which position of the range each text stands. */
export function offer(items: SheetItem[], key: string): { text: string; position: number }[] {
  return items.map((item, position) => ({ text: textOf(item, key), position })).filter(({ text }) => text)
}

/** Texts as records; those without a text are left out. */
export function asRecords(items: SheetItem[], key: string): Record<string, unknown>[] {
  return items
    .map((item, value) => (typeof item === 'object' ? item : { value, [key]: toText(item) }))
    .filter((record) => textOf(record, key))
}

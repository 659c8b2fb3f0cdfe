import { sort } from '@/lib/rows'
import { split } from '@/lib/text'
import { check, empty, equal, toText, type Row } from '@/lib/utils'

/** The names of an option's fields. */
export interface Keys {
  valuekey: string
  textkey: string
  showkey: string
}

export type Option = Row

const NAMELESS = '未命名'
const NO_SUCH_FIELD = '键名不存在'

/** Turns plain values into options with that value and text. `null` is a list that hasn't loaded yet. */
export function toOptions(localdata: readonly unknown[] | null, { valuekey, textkey }: Keys): Option[] {
  const toOption = (entry: unknown) =>
    check(entry, 'object') ? entry : { [valuekey]: entry, [textkey]: entry }
  return localdata?.map(toOption) ?? []
}

/** Whether two lists hold the same options in any order. */
export function sameOptions(one: Option[], other: Option[], { valuekey }: Keys): boolean {
  return equal(sort(one, valuekey), sort(other, valuekey))
}

/** The values in the model. Zero is a value, although `empty` says otherwise. */
function valuesOf(model: unknown, multiple: boolean): string[] {
  const text = toText(model)
  if (empty(model) && text !== '0') return []
  return multiple ? split(text) : [text]
}

export function isLocked(option: Option): boolean {
  return Boolean(option.disable)
}

/** Whether the model is empty or names a disabled option. */
export function namesNone(options: Option[], model: unknown, { valuekey }: Keys): boolean {
  const text = toText(model)
  return !text || options.some((option) => isLocked(option) && toText(option[valuekey]) === text)
}

/** The chosen options, ascending by value. */
export function chosenOf(options: Option[], model: unknown, multiple: boolean, keys: Keys): Option[] {
  if (namesNone(options, model, keys)) return []
  const find = (value: string) => options.find((option) => toText(option[keys.valuekey]) === value)
  const chosen = valuesOf(model, multiple)
    .map(find)
    .filter((option) => option !== undefined)
  return sort(chosen, keys.valuekey)
}

/** The model value of a choice: its values in ascending order, joined by commas. */
export function modelOf(chosen: Option[], { valuekey }: Keys): string {
  return sort(chosen, valuekey)
    .map((option) => toText(option[valuekey]))
    .join(',')
}

/** The text of a chosen option. A format such as "{name} ({class})" is filled with its fields. */
export function shownText(option: Option, format: string, { textkey, showkey }: Keys): string {
  const text = format
    ? format.replace(/\{(\w+)\}/g, (_, field: string) => toText(option[field]))
    : toText(option[textkey]) || NAMELESS
  const shown = showkey === textkey ? text : toText(option[showkey]) || text
  return shown || NO_SUCH_FIELD
}

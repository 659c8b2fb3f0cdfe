import { sort } from '@/lib/rows'
import { split } from '@/lib/text'
import { check, empty, equal, toText, type Row } from '@/lib/utils'

/** The names of an option's properties. */
export interface Keys {
  valuekey: string
  textkey: string
  showkey: string
}

export type Option = Row

const NAMELESS = '未命名'
const NO_SUCH_FIELD = '键名不存在'

/** Converts plain values to options. `null` is a list that isn't loaded yet. */
export function toOptions(localdata: readonly unknown[] | null, { valuekey, textkey }: Keys): Option[] {
  const toOption = (entry: unknown) =>
    check(entry, 'object') ? entry : { [valuekey]: entry, [textkey]: entry }
  return localdata?.map(toOption) ?? []
}

/** Whether two lists contain the same options, in any order. */
export function sameOptions(one: Option[], other: Option[], { valuekey }: Keys): boolean {
  return equal(sort(one, valuekey), sort(other, valuekey))
}

/** The values in the model. 0 counts as a value, unlike for `empty`. */
function valuesOf(model: unknown, multiple: boolean): string[] {
  const text = toText(model)
  if (empty(model) && text !== '0') return []
  return multiple ? split(text) : [text]
}

export function isLocked(option: Option): boolean {
  return Boolean(option.disable)
}

/** Whether the model is empty, or its option is disabled. */
export function namesNone(options: Option[], model: unknown, { valuekey }: Keys): boolean {
  const text = toText(model)
  return !text || options.some((option) => isLocked(option) && toText(option[valuekey]) === text)
}

/** The chosen options, sorted by value. */
export function chosenOf(options: Option[], model: unknown, multiple: boolean, keys: Keys): Option[] {
  if (namesNone(options, model, keys)) return []
  const find = (value: string) => options.find((option) => toText(option[keys.valuekey]) === value)
  const chosen = valuesOf(model, multiple)
    .map(find)
    .filter((option) => option !== undefined)
  return sort(chosen, keys.valuekey)
}

/** The model for a choice: its values in ascending order, joined by ",". */
export function modelOf(chosen: Option[], { valuekey }: Keys): string {
  return sort(chosen, valuekey)
    .map((option) => toText(option[valuekey]))
    .join(',')
}

/** The text of a chosen option. A format such as "{name} ({class})" can contain its properties. */
export function shownText(option: Option, format: string, { textkey, showkey }: Keys): string {
  const text = format
    ? format.replace(/\{(\w+)\}/g, (_, field: string) => toText(option[field]))
    : toText(option[textkey]) || NAMELESS
  const shown = showkey === textkey ? text : toText(option[showkey]) || text
  return shown || NO_SUCH_FIELD
}

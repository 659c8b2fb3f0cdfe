import { split } from '@/lib/text'
import { toText } from '@/lib/utils'

type Value = string | number

export interface CheckOption {
  value: Value
  text: Value
  disable?: boolean
  disabled?: boolean
  /** False or 0 hides the option. */
  show?: unknown
}

export interface Mark extends CheckOption {
  disabled: boolean
  show: boolean
  selected: boolean
}

/** The chosen values. The model may be a list, a text joined by "," or, for a single choice, one value. */
function valuesOf(model: unknown, multiple: boolean): string[] {
  if (Array.isArray(model)) return (multiple ? model : model.slice(0, 1)).map(toText)
  const text = toText(model)
  return multiple ? split(text) : [text]
}

/** The options, each with its state for the given model. */
export function getDataList(
  options: readonly CheckOption[] | null,
  model: unknown,
  multiple: boolean,
): Mark[] {
  const values = valuesOf(model, multiple)
  return (options ?? []).map((option) => ({
    ...option,
    disabled: Boolean(option.disable || option.disabled),
    show: option.show === undefined || Boolean(option.show),
    selected: values.includes(toText(option.value)),
  }))
}

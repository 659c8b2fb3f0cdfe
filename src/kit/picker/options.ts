export type PickerValue = string | number

export interface PickerOption {
  text: string
  value: PickerValue
  /** The options of the next wheel if this one is chosen. */
  children?: PickerOption[]
}

/** A list of options for each wheel, or a single list whose `children` are the options of further wheels. */
export type PickerColumns = PickerOption[] | PickerOption[][]

const isIndependent = (columns: PickerColumns): columns is PickerOption[][] => Array.isArray(columns[0])

/** The options with these values, up to the first value that isn't found. Numbers may also be given as text. */
export function optionsOf(columns: PickerColumns, values: PickerValue[]): PickerOption[] {
  const found: PickerOption[] = []
  for (const [wheel, value] of values.entries()) {
    const options = isIndependent(columns) ? columns[wheel] : wheel ? found[wheel - 1].children : columns
    const option = options?.find((one) => String(one.value) === String(value))
    if (!option) break
    found.push(option)
  }
  return found
}

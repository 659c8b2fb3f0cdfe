export type PickerValue = string | number

export interface PickerOption {
  text: string
  value: PickerValue
  /** The next wheel's options while this one is chosen. */
  children?: PickerOption[]
}

/** One list a wheel; or a single list, whose `children` make further wheels. */
export type PickerColumns = PickerOption[] | PickerOption[][]

const isIndependent = (columns: PickerColumns): columns is PickerOption[][] => Array.isArray(columns[0])

/** The options that the values name, up to the first that names none. The service may send a number as text. */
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

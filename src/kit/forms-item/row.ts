import { inject } from 'vue'

/** What a control may know of the row that it stands in. */
interface FormItem {
  readonly label: string
  /** What is wrong with the field. */
  readonly msg: string
  /** For a control whose value isn't the field of the form's model itself. */
  setValue(value: unknown): unknown
  onFieldChange(value: unknown, force: boolean): unknown
}

export function useFormItem(): FormItem | undefined {
  return inject<FormItem | undefined>('qorFormItem', undefined)
}

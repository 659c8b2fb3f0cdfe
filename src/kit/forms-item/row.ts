import { inject } from 'vue'

/** The part of a form row that the control in it uses. */
interface FormItem {
  readonly label: string
  readonly tips: string
  /** The validation message shown under the field. */
  readonly msg: string
  /** For controls whose value isn't bound to the form's model. */
  setValue(value: unknown): unknown
  onFieldChange(value: unknown, force: boolean): unknown
}

export function useFormItem(): FormItem | undefined {
  return inject<FormItem | undefined>('qorFormItem', undefined)
}

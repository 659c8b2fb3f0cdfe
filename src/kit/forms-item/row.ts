import { inject } from 'vue'

/** What a control can use of the form row that contains it. */
interface FormItem {
  readonly label: string
  readonly tips: string
  /** The error message shown below the field. */
  readonly msg: string
  /** Set by controls that show a value as something else: the text for a choice. */
  textOf?(value: unknown): string
  /** Sets the value, for controls that aren't bound to the form's model. */
  setValue(value: unknown): unknown
  onFieldChange(value: unknown, force: boolean): unknown
}

export function useFormItem(): FormItem | undefined {
  return inject<FormItem | undefined>('qorFormItem', undefined)
}

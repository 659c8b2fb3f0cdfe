import { inject } from 'vue'

/** What a control may know of the row that it stands in. */
export interface FormItem {
  readonly label: string
  /** What is wrong with the field. */
  readonly msg: string
}

export function useFormItem(): FormItem | undefined {
  return inject<FormItem | undefined>('qorFormItem', undefined)
}

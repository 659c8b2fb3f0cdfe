import type { InjectionKey } from 'vue'
import type { Row } from '@/lib/utils'
import type { Fault, FormRule } from './rules'

/** A field's name in the model, or its path through nested objects. */
export type FieldName = string | string[]

/** What the form uses of its rows. */
export interface FormRow {
  readonly $el: Element
  readonly name: FieldName
  readonly label: string
  /** How the control shows a value, if that isn't the value itself. */
  textOf?(value: unknown): string
  /** Validates the field and shows the result. */
  onFieldChange(value: unknown, force?: boolean): Promise<Fault | null>
}

/** What the rows use of their form. */
export interface FormContainer {
  readonly labelPosition: '' | 'left' | 'top'
  readonly labelWidth: string | number
  readonly labelAlign: '' | 'left' | 'center' | 'right'
  /** Where error messages are shown. */
  readonly errShowType: 'undertext' | 'toast' | 'modal'
  /** When fields are validated apart from submitting: on each change, or when they lose the focus. */
  readonly validateTrigger: 'bind' | 'blur' | 'submit'
  readonly model: Row
  /** The converted values by key, which are validated and submitted. */
  readonly values: Row
  rows: FormRow[]
  rulesOf(name: FieldName): FormRule[]
  /** Replaces the form's rules for a field. Without `rules`, the form's own apply again. */
  setRules(name: FieldName, rules?: FormRule[]): void
  check(name: FieldName, value: unknown): Fault | null
}

export const formKey: InjectionKey<FormContainer> = Symbol('form')

export function keyOf(name: FieldName): string {
  return Array.isArray(name) ? name.join('.') : name
}

export function valueOf(record: Row, name: FieldName): unknown {
  const way = Array.isArray(name) ? name : [name]
  return way.reduce<unknown>(
    (inner, key) => (inner instanceof Object ? Reflect.get(inner, key) : undefined),
    record,
  )
}

/** The visible rows that have a name, in the order of the document. */
export function shownRows({ rows }: FormContainer, form: Element): FormRow[] {
  const isShown = (element: Element) => element.getClientRects().length > 0
  const inOrder = rows
    .filter(({ name }) => keyOf(name))
    .sort((a, b) => (a.$el.compareDocumentPosition(b.$el) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1))
  // If the whole form is hidden, all its rows are validated.
  return isShown(form) ? inOrder.filter(({ $el }) => isShown($el)) : inOrder
}

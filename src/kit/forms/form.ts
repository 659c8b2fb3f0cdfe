import type { InjectionKey } from 'vue'
import type { Row } from '@/lib/utils'
import type { Fault, FormRule } from './rules'

/** A field's key in the model, or its path through nested records. */
export type FieldName = string | string[]

/** The part of a row that the form uses. */
export interface FormRow {
  readonly $el: Element
  readonly name: FieldName
  /** Validates the field and shows the result. */
  onFieldChange(value: unknown, force?: boolean): Promise<Fault | null>
}

/** The part of the form that its rows use. */
export interface FormContainer {
  readonly labelPosition: '' | 'left' | 'top'
  readonly labelWidth: string | number
  readonly labelAlign: '' | 'left' | 'center' | 'right'
  /** Where validation messages are shown. */
  readonly errShowType: 'undertext' | 'toast' | 'modal'
  /** When a field is validated besides the submit: on each change, or on blur. */
  readonly validateTrigger: 'bind' | 'blur' | 'submit'
  readonly model: Row
  /** The converted values by key, which are validated and submitted. */
  readonly values: Row
  rows: FormRow[]
  rulesOf(name: FieldName): FormRule[]
  /** Overrides the form's rules for a field; without `rules` the form's apply again. */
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

/** The visible named rows in document order. */
export function shownRows({ rows }: FormContainer, form: Element): FormRow[] {
  const isShown = (element: Element) => element.getClientRects().length > 0
  const inOrder = rows
    .filter(({ name }) => keyOf(name))
    .sort((a, b) => (a.$el.compareDocumentPosition(b.$el) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1))
  // If the whole form is hidden, all its rows are validated.
  return isShown(form) ? inOrder.filter(({ $el }) => isShown($el)) : inOrder
}

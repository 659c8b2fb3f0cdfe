import type { InjectionKey } from 'vue'
import type { Row } from '@/lib/utils'
import type { Fault, FormRule } from './rules'

/** A field's key in the model; a list is the way to it through inner records. */
export type FieldName = string | string[]

/** What a form asks of its rows. */
export interface FormRow {
  readonly $el: Element
  readonly name: FieldName
  /** Checks the field and tells its fault. */
  onFieldChange(value: unknown, force?: boolean): Promise<Fault | null>
}

/** What a form offers its rows. */
export interface FormContainer {
  readonly labelPosition: '' | 'left' | 'top'
  readonly labelWidth: string | number
  readonly labelAlign: '' | 'left' | 'center' | 'right'
  /** Lines between the rows: the first one has none above it. */
  readonly border: boolean
  hasFirstRow: boolean
  /** Where a fault is told. */
  readonly errShowType: 'undertext' | 'toast' | 'modal'
  /** When a field is checked, besides the submit: as it changes or as it is left. */
  readonly validateTrigger: 'bind' | 'blur' | 'submit'
  readonly model: Row
  /** The rows' values by key, as they are checked and submitted. */
  readonly values: Row
  rows: FormRow[]
  rulesOf(name: FieldName): FormRule[]
  /** A row's own rules take the place of the form's; without any the form's count again. */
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

/** The rows to check, from the top of the page down. */
export function shownRows({ rows }: FormContainer, form: Element): FormRow[] {
  const isShown = (element: Element) => element.getClientRects().length > 0
  const inOrder = rows
    .filter(({ name }) => keyOf(name))
    .sort((a, b) => (a.$el.compareDocumentPosition(b.$el) & Node.DOCUMENT_POSITION_FOLLOWING ? -1 : 1))
  // A form that is out of sight as a whole is still checked.
  return isShown(form) ? inOrder.filter(({ $el }) => isShown($el)) : inOrder
}

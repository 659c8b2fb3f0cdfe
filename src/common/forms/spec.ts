/** What a form says about itself: see `form.ts`. */
import type { Paged, Reply } from '@/lib/http'
import type { Loose } from '@/store'
import type { Facts } from './decision'
import type { KeepOptions } from './keep'
import type { Newest } from './others'

type Rare = Pick<
  KeepOptions,
  'hidden' | 'lists' | 'merges' | 'names' | 'omit' | 'onRestored' | 'secret' | 'whose'
>

export interface FormSpec<Fields, Row, Sent, Data> extends Rare, Pick<Newest, 'texts'> {
  /** Identifies the record among others on this page, by its id; in a panel, with a word of its own. */
  about: (Loose | undefined)[]
  /** What the user fills in, by the names of the component's data: empty, or filled from the stored record. */
  fields: (row?: Row) => Fields
  /** The stored record, if the page has it already. */
  row?: Row
  /** Reads the stored record. Without `row`, the page shows that it is loading until the record is there. */
  read?(): Promise<Reply<Row>>
  /**
   * What is sent, from the fields and the newest stored record, or a text that says what is wrong. In a panel it must
   * read nothing else of the component, which may show another record by then. `choice` comes from the button.
   */
  record(fields: Fields, row?: Row, choice?: number): Sent | string
  /** Stores a new record. Returns nothing if the user changes their mind about a last question. */
  add?(record: NoInfer<Sent>): Promise<Reply<Data> | undefined>
  /**
   * The member's own newest records, to find a new one whose reply got lost; also those that the school has dealt with
   * since. If it has other people's, too, `holds` tells them apart.
   */
  list?(): Promise<Reply<Paged<Row>>>
  /**
   * Whether a row is the record that was sent, where the form can't tell: by default, all its fields are compared with the
   * row's, except those that were left empty. Texts come trimmed, as services store them.
   */
  holds?(row: Row, record: NoInfer<Sent>): boolean
  /** Changes the stored record. For a new one: corrects it, if it was stored although the reply got lost. */
  change?(record: NoInfer<Sent>, row: Row): Promise<Reply<Data>>
  /** For an answer or a decision: what it is based on, by label. */
  facts?(row: Row): Facts
  /** Shows the record's newest version, if it isn't the one that the user has read. */
  show?(row: Row): void
}

// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type AnySpec = FormSpec<any, any, any, any>

/**
 * What types ask for. A form says `list: undefined` where a record that is stored twice does no harm, and
 * `read: undefined` where a change can't undo anybody else's.
 */
export type Complete<Spec> = (Spec extends { add: unknown } ? { list: unknown } : unknown) &
  (Spec extends { list: unknown } ? { add: unknown } : unknown) &
  (Spec extends { change: unknown } ? { read: unknown } : unknown) &
  (Spec extends { read: unknown } ? { change: unknown } : unknown)

/**
 * What a form knows about each of its fields, and how two people's changes come together. It needs no component and no
 * storage: its methods return what the form has to show.
 */
import { merged } from './merge'
import { isSameText, textOf, valueOf, type Texts } from './values'

/** A field's versions, as JSON. */
interface Field {
  /** The stored value that the user has seen. If the record has another one by now, somebody else has changed it. */
  seen?: string
  /** What the form shows without the user's change: mostly `seen`, or a default that was chosen later. */
  start?: string
  /** What the user has made of it; missing if that is the same as `start`. */
  own?: string
  /** What came back from an earlier visit. "不要了" takes it out of `own`. */
  restored?: string
}

/** A field that both have changed, with what is saved for each answer. */
export interface Conflict {
  path: string
  own: unknown
  stored: unknown
}

type Answer = 'own' | 'stored'
/** Returns undefined if the user wants to look at the form first, and false if it couldn't ask. */
export type Ask = (both: Conflict[]) => Promise<Answer | undefined | false>

export interface MergeOptions {
  /** Paths of lists of codes or names, as an array or joined by commas: what both have added stays. Files need none. */
  lists?: string[]
  /**
   * How to merge lists of records, by path. Where both have changed the same record, `isOwnFirst` tells which change to
   * keep: the user is asked if that makes a difference.
   */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  merges?: Record<string, (newest: any, opened: any, edited: any, isOwnFirst: boolean) => unknown>
}

export class Versions {
  private readonly fields = new Map<string, Field>()

  constructor(
    shown: Texts,
    private readonly options: MergeOptions,
  ) {
    for (const [path, text] of shown) this.fields.set(path, { seen: text, start: text })
  }

  /** One version of all fields that have it. */
  all(version: keyof Field): Texts {
    const texts: Texts = new Map()
    for (const [path, { [version]: text }] of this.fields) if (text !== undefined) texts.set(path, text)
    return texts
  }

  of(path: string): Field {
    const field = this.fields.get(path) ?? {}
    this.fields.set(path, field)
    return field
  }

  /** The user's changes are over: they were sent or given up. Later ones count from what the form shows. */
  begin(shown: Texts): void {
    for (const [path, { seen }] of this.fields) this.fields.set(path, { seen })
    for (const [path, text] of shown) this.of(path).start = text
  }

  /** The record was stored as `shown`, or, without it, in a form that only reading it again will tell. */
  settle(shown?: Texts): void {
    for (const [path, field] of this.fields) field.seen = shown?.get(path)
  }

  /** The form shows something else. Before the user has touched it, that is a default that comes late. */
  compare(shown: Texts, isTouched: boolean): void {
    for (const [path, text] of shown) {
      const field = this.of(path)
      if (!isTouched && field.own === undefined) field.start = text
      else field.own = isSameText(text, field.start, true) ? undefined : text
    }
  }

  /**
   * Brings back what was written when the stored value was `against`. Where somebody else has changed that since, `update`
   * asks about it.
   */
  restore(path: string, text: string, against?: string): string {
    const field = this.of(path)
    const { own, stored } = this.merge(path, field.seen ?? text, against, text)
    if (own !== stored && against !== undefined) field.seen = against
    field.own = field.restored = own
    return own
  }

  /** The page has read its record again while the user was typing. */
  goOnFrom(former: Versions): void {
    for (const field of this.fields.values()) field.restored = undefined
    for (const [path, { seen, own, restored }] of former.fields) {
      const field = this.of(path)
      if (own !== undefined && seen !== undefined) field.seen = seen
      field.restored = restored
    }
  }

  /** Takes out what was restored, but not what was typed or added since. */
  drop(isKept: (path: string) => boolean): Texts {
    const shown: Texts = new Map()
    for (const [path, text] of this.all('restored')) {
      const field = this.of(path)
      field.restored = undefined
      if (isKept(path)) continue
      const { start = 'null' } = field
      const { own } = this.merge(path, start, text, field.own ?? start)
      field.own = own === start ? undefined : own
      field.seen = start
      shown.set(path, own)
    }
    return shown
  }

  /**
   * Takes over what others have stored, but keeps the user's own changes. `ask` gets the fields that both have changed and
   * that can't be merged; the same question isn't asked again. What of `sent`, a request without a reply, is stored isn't
   * somebody else's change. Returns undefined if the form mustn't be sent now.
   */
  async update(newest: Texts, sent: Texts, ask: Ask): Promise<Texts | undefined> {
    const moved = [...newest].flatMap(([path, text]) => {
      const { seen, own } = this.of(path)
      if (text === seen) return []
      const isOwn = isSameText(text, sent.get(path))
      const edited = own ?? (isOwn ? seen : undefined)
      const both =
        edited === undefined
          ? { own: text, stored: text }
          : this.merge(path, text, isOwn ? text : seen, edited)
      return { path, text, edited, ...both }
    })
    const both = moved.filter(({ own, stored }) => own !== stored)
    const answer = both.length
      ? await ask(both.map(({ path, own, stored }) => ({ path, own: valueOf(own), stored: valueOf(stored) })))
      : 'own'
    if (answer === false) return undefined
    for (const { path, text } of answer ? moved : both)
      Object.assign(this.of(path), { seen: text, start: text })
    if (!answer) return undefined
    const shown: Texts = new Map()
    for (const { path, text, edited, [answer]: value } of moved) {
      this.of(path).own = value === text ? undefined : value
      if (value !== edited) shown.set(path, value)
    }
    return shown
  }

  /** Merges two changes of a field. The results differ if only the user can decide. */
  private merge(path: string, newest: string, opened = newest, edited = opened): Record<Answer, string> {
    const [now, before, own] = [newest, opened, edited].map((text) => JSON.parse(text))
    const { merges, lists } = this.options
    const mergeAs = (isOwnFirst: boolean) =>
      textOf(
        merges?.[path]
          ? merges[path](now, before, own, isOwnFirst)
          : merged(now, before, own, isOwnFirst, lists?.includes(path)),
      )
    return { own: mergeAs(true), stored: mergeAs(false) }
  }
}

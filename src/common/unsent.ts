/**
 * Keeps what was typed into a form but not sent, and restores it when the form is opened again.
 *
 *   onLoad({ id = '' }) {
 *     this.editid = id
 *     keepUnsent(this, ['formData', 'annexList'], { about: [id], stored: Boolean(id) })
 *   }
 *
 * Call it when the form is filled with its start values: the defaults, or the stored record. Later changes are kept for
 * a week. When they are restored, the page or panel says so, with a button that brings the start values back. `sending`
 * deletes them after a success. A panel calls it just before it opens, with a word of its own in `about`, such as
 * ['reply', row.id]. Forms that parents fill in for a child add the child's code.
 *
 * The options for each kind of form:
 *
 *   a new record                                    none, as the defaults may be different the next time
 *   the text of a stored record: a notice, a log    `stored`: if others have changed the text meanwhile, the user's
 *                                                   version isn't restored, but offered
 *   a reply, an opinion, a rating, handed in work   `stored` and `answers`: the same if what it answers has changed
 *   settings, choices, decisions about people       `stored` and `whileOpen`: kept after a reload, a notification or an
 *                                                   expired session, but not after the user has gone back
 *
 * How an editor takes over others' changes before it saves: see `newest.ts`.
 */
import { onBeforeUnmount, type ComponentPublicInstance } from 'vue'
import { addKept, removeKept, type KeptForm, type KeptNotice } from '@/kit/kept/kept'
import { currentMember } from '@/lib/http'
import { isRecord, toText } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { pages } from '@/runtime/pages'
import { storage } from '@/runtime/storage'
import type { Loose } from '@/store'
import { merged } from './merge'
import { signOutCount, typedItem, typedItems } from './typed-items'

type Part = Pick<ComponentPublicInstance, '$' | '$page' | '$parent' | '$watch' | 'isSending'>

/** A request that went out and got no reply. */
interface Lost {
  at: number
  /** What the request contained, if the record can only be recognised by that. */
  record?: unknown
  written?: Written[]
}

/** A field's path, its value as JSON, and whether that differs from the start value. */
type Written = [path: string, text: string, isChanged: boolean]

interface Entry {
  at: number
  /** The fields that differ from the start values, by path, such as "formData.title". */
  changes: Record<string, unknown>
  /** The stored record's values of these fields when they were changed, as JSON. */
  against?: Record<string, string>
  answers?: string
  /** Values that others had saved meanwhile, as JSON: the user was asked about them, and went back to the form. */
  shown?: Record<string, string>
  lost?: Lost
}

/** A field that both have changed, with what is saved for each answer. */
export interface Conflict {
  path: string
  own: unknown
  stored: unknown
}

type Answer = 'own' | 'stored'

interface Options {
  /** Identifies the record among others of its kind, by its id or the child's code. */
  about?: (Loose | undefined)[]
  /** Fields that this form doesn't change. */
  omit?: string[]
  /** Fields that must never be stored on the phone, such as an ID number. */
  secret?: string[]
  /** Paths of fields that the form doesn't show. They are restored without a notice. */
  hidden?: string[]
  /** Paths of lists of codes or names, as an array or joined by commas: what both have added stays. Files need none. */
  lists?: string[]
  /**
   * How to merge lists of records, by path. Where both have changed the same record, `isOwnFirst` tells which change to
   * keep: the user is asked if that makes a difference.
   */
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  merges?: Record<string, (newest: any, opened: any, edited: any, isOwnFirst: boolean) => unknown>
  /** Paths of the fields that say whom the text is about, such as "formData.memcode". They are kept with the text. */
  whose?: string[]
  /** The paths of fields that are filled in from another record, such as a sibling's. They are kept with the text. */
  prefilled?: () => string[]
  /** Whether the start values come from a stored record, which others may change. */
  stored?: boolean
  /** What the text replies to or judges, such as the letter or the homework. */
  answers?: unknown
  /** Whether going back, or closing the panel, discards unsent changes. */
  whileOpen?: boolean
  /** Called after unsent changes were restored, immediately or later, to update what depends on them. */
  onRestored?: () => unknown
}

const SAVE_DELAY = 500
const LIFETIME = 7 * 86_400_000
const BLANK = ['""', 'null', '[]', '{}']

/** Text typed while nobody is signed in. It is never written to storage. */
const unsigned = new Map<string, Entry>()
const forms = new Map<object, Unsent>()
/** Closed forms of pages that are still open, such as those in the rows of a list. */
const gone = new WeakMap<object, Map<string, Unsent>>()

/** The page that contains this component: only the page itself has `$page`. */
export const pageOf = (part: Pick<Part, '$page' | '$parent'>): Part['$page'] =>
  part.$page ?? (part.$parent && pageOf(part.$parent))

/** Leaves out what can't be restored after the app was closed: files not yet uploaded, and local paths. */
function storable(_name: string, value: unknown): unknown {
  if (Array.isArray(value)) return value.filter((item) => !isRecord(item) || !item.path || item.url)
  if (!isRecord(value) || !value.url || !value.path) return value
  return { ...value, path: undefined, progress: undefined }
}

const textOf = (value: unknown) => JSON.stringify(value, storable) ?? 'null'

const isRecent = (entry: unknown) => isRecord(entry) && clock.now() - Number(entry.at) < LIFETIME

const isCurrent = (entry: unknown): entry is Entry =>
  isRecord(entry) && isRecord(entry.changes) && isRecent(entry)

/** Restores one field of the form, unless the object that contains it is missing by now. */
function fillIn(part: object, path: string, value: unknown): void {
  const [field, name] = path.split(/\.(.*)/s)
  const holder = Reflect.get(part, field)
  if (name === undefined) Reflect.set(part, field, value)
  else if (isRecord(holder)) holder[name] = value
}

/** JSON texts by path. */
type Texts = Map<string, string>

const valueOf = (text: string): unknown => JSON.parse(text) ?? undefined

/** Keeps the unsent text of one form. */
class Unsent {
  /** The fields as they were when the record was loaded. */
  private readonly opened: Texts
  /** The same, updated with default values that were set later. */
  private start: Texts
  private readonly changes: Texts = new Map()
  /** Earlier changes that weren't restored automatically, as the record has changed since. The user can restore them. */
  private offered?: Entry
  /** Paths of the earlier changes that were restored. */
  private restored: string[] = []
  private shown: Entry['shown'] = {}
  private lastLost?: Lost
  /** Whether the user has touched the form. Changes before that are late default values, and not unsent text. */
  private isTouched = false
  private timer?: Timer
  private readonly signOuts = signOutCount()
  private readonly unwatch: () => void
  private readonly kept: KeptForm

  constructor(
    private readonly part: Part,
    private readonly fields: string[],
    private readonly options: Options,
    private readonly member: string,
    readonly item: string,
    former?: Unsent,
  ) {
    this.start = this.read()
    this.opened = new Map(this.start)
    this.kept = addKept(part, {
      page: pageOf(part),
      onPanelClosed: () => this.onLeft(),
    })
    // If the page has reloaded its record while the user is typing, go on as before. A panel was closed in between.
    const isSame = former?.item === item && !this.kept.panel
    const entry = member ? storage.get(item) : unsigned.get(item)
    if (isCurrent(entry)) this.takeUp(entry, isSame ? former : undefined)
    this.unwatch = part.$watch(
      () => [...this.read().values()].join('\n'),
      () => this.compare(),
    )
  }

  get isInPanel(): boolean {
    return Boolean(this.kept.panel)
  }

  get lost(): Lost | undefined {
    return this.lastLost
  }

  set lost(request: Lost | undefined) {
    this.lastLost = request
    this.save()
  }

  get written(): Written[] {
    return [...this.read()]
      .filter(([path]) => this.isStorable(path))
      .map(([path, text]) => [path, text, text !== this.start.get(path)])
  }

  /** Whether the user has changed anything since the unanswered request. Default values may change by themselves. */
  get isCorrected(): boolean {
    const sent = new Map(this.lastLost?.written?.map(([path, ...field]) => [path, field]))
    return (
      sent.size > 0 &&
      this.written.some(([path, text, isChanged]) => {
        const [before, wasChanged] = sent.get(path) ?? []
        return text !== before && (isChanged || wasChanged)
      })
    )
  }

  /** Called after a success. When the page then empties the form, that isn't a change by the user. */
  settle(): void {
    const { offered } = this
    const others = Object.entries(offered?.changes ?? {}).filter(([path]) => !this.changes.has(path))
    this.lastLost = undefined
    // The service may store the text differently, trimmed for example, so wait for the record to be read again.
    this.opened.clear()
    this.giveUp()
    if (!offered || !others.length) return
    // Keep offering the earlier text of other fields than the ones just saved.
    this.offer({ ...offered, changes: Object.fromEntries(others) })
    this.save()
  }

  /** Discards the changes, but remembers an unanswered request: otherwise the next one could create a duplicate. */
  giveUp(): void {
    this.start = this.read()
    this.changes.clear()
    this.offered = undefined
    this.shown = {}
    this.isTouched = false
    this.kept.notice = undefined
    this.save()
  }

  onTouch(page?: { id: number }): void {
    if (!page || page.id === pageOf(this.part)?.id) this.isTouched = true
  }

  /** Stores changes now that would otherwise be stored after a short delay. */
  flush(): void {
    if (this.timer !== undefined) this.save()
  }

  /** What is being sent isn't discarded, as the request may fail. After a success, no changes are left. */
  private onLeft(): void {
    const isBeingSent = this.part.isSending && this.changes.size > 0
    if (this.options.whileOpen && !isBeingSent) this.giveUp()
  }

  /** Stops watching the form. `hasLeft` means that the user went back from the page. */
  end(hasLeft = false): void {
    if (hasLeft) this.onLeft()
    this.flush()
    this.unwatch()
  }

  /**
   * Takes others' changes over into the form, but keeps the user's own. `ask` gets the fields that both have changed
   * and that can't be merged; without an answer, the form stays as it is and the result is false.
   */
  async update(newest: object, ask: (both: Conflict[]) => Promise<Answer | undefined>): Promise<boolean> {
    const moved = [...this.read(newest)].flatMap(([path, text]) => {
      const opened = this.opened.get(path)
      const edited = this.changes.get(path)
      if (text === opened) return []
      const merged =
        edited === undefined ? { own: text, stored: text } : this.merge(path, text, opened, edited)
      return { path, text, edited, ...merged }
    })
    const both = moved.filter(({ own, stored }) => own !== stored)
    const answer = both.length
      ? await ask(both.map(({ path, own, stored }) => ({ path, own: valueOf(own), stored: valueOf(stored) })))
      : 'own'
    if (!answer) {
      const shown = both.filter(({ path }) => this.isStorable(path))
      this.shown = Object.fromEntries(shown.map(({ path, text }) => [path, text]))
      this.save()
      return false
    }
    for (const { path, text, edited, [answer]: value } of moved) {
      this.opened.set(path, text)
      this.start.set(path, text)
      if (value === text) this.changes.delete(path)
      else this.changes.set(path, value)
      if (value !== edited) fillIn(this.part, path, valueOf(value))
    }
    return true
  }

  /** Merges two changes of a field, as JSON. The results differ if only the user can decide. */
  private merge(path: string, newest: string, opened = newest, edited = opened): Record<Answer, string> {
    const [now, before, own] = [newest, opened, edited].map((text) => JSON.parse(text))
    const merge = this.options.merges?.[path]
    if (merge)
      return { own: textOf(merge(now, before, own, true)), stored: textOf(merge(now, before, own, false)) }
    const together = merged(now, before, own, this.options.lists?.includes(path))
    if (together === undefined) return { own: edited, stored: newest }
    return { own: textOf(together), stored: textOf(together) }
  }

  private takeUp({ changes, lost, ...entry }: Entry, former?: Unsent): void {
    this.lastLost = lost
    const { whose = [], hidden = [], answers } = this.options
    // Drop what the stored record already contains: its request may have arrived, and it would undo later changes.
    const unsent = Object.entries(changes).filter(([path, value]) => textOf(value) !== this.start.get(path))
    const rest = { ...entry, changes: Object.fromEntries(unsent) }
    const answered = answers === undefined ? undefined : entry.answers
    const isOutdated =
      (answered !== undefined && answered !== textOf(answers)) ||
      unsent.some(([path, value]) => {
        const { own, stored } = this.together(path, value, entry)
        return path in (entry.shown ?? {}) || own !== stored
      })
    if (former) this.goOn(rest, former)
    else if (unsent.every(([path]) => whose.includes(path) || hidden.includes(path))) this.restore(rest)
    else if (isOutdated) this.offer(rest)
    else this.restore(rest, true)
    for (const path of former?.changes.keys() ?? []) {
      const before = former?.opened.get(path)
      if (before !== undefined) this.opened.set(path, before)
    }
    if (Object.keys(changes).some((path) => !(path in rest.changes) && !whose.includes(path))) this.save()
  }

  /** The page has reloaded its record: keep offering, or showing as restored, the same text as before. */
  private goOn(entry: Entry, { offered, kept }: Unsent): void {
    if (offered) this.offer(entry)
    else this.restore(entry, Boolean(kept.notice))
  }

  private offer(entry: Entry): void {
    this.offered = entry
    this.kept.notice = {
      text: '内容已有更新，可恢复未提交的修改',
      actions: [{ text: '恢复', run: () => this.restoreOffered(entry) }, this.dropping],
    }
  }

  /** Restores the offered text. The changes that the user was already asked about (`shown`) don't count as new. */
  private restoreOffered(entry: Entry): void {
    for (const [path, text] of Object.entries(entry.shown ?? {})) this.opened.set(path, text)
    this.restore(entry, true)
  }

  /** Merges an earlier change with what others have changed since, as JSON. */
  private together(
    path: string,
    value: unknown,
    { against }: Pick<Entry, 'against'>,
  ): Record<Answer, string> {
    const own = textOf(value)
    return this.merge(path, this.opened.get(path) ?? own, against?.[path], own)
  }

  private restore(entry: Entry, isNoticed = false): void {
    this.offered = undefined
    this.restored = Object.keys(entry.changes)
    for (const [path, value] of Object.entries(entry.changes)) {
      const text = this.together(path, value, entry).own
      this.changes.set(path, text)
      fillIn(this.part, path, valueOf(text))
    }
    if (this.restored.length) this.options.onRestored?.()
    if (isNoticed) this.kept.notice = { text: '已恢复上次未提交的内容', actions: [this.dropping] }
  }

  private get dropping(): KeptNotice['actions'][number] {
    return { text: '不要了', run: () => this.drop() }
  }

  /** Puts the start values back, and leaves alone what was typed since. */
  private drop(): void {
    for (const path of this.restored) {
      const start = this.start.get(path) ?? 'null'
      // The default person is only chosen after the form has opened, and not once more.
      if (start === '""' && this.options.whose?.includes(path)) continue
      this.changes.delete(path)
      fillIn(this.part, path, valueOf(start))
    }
    this.restored = []
    this.offered = undefined
    this.kept.notice = undefined
    this.save()
  }

  private compare(): void {
    for (const [path, text] of this.read()) {
      if (!this.isTouched && !this.changes.has(path)) this.start.set(path, text)
      else if (text === this.start.get(path)) this.changes.delete(path)
      else this.changes.set(path, text)
    }
    if (!this.changes.size && !this.offered) this.kept.notice = undefined
    if (this.isTouched) this.timer ??= clock.setTimeout(() => this.save(), SAVE_DELAY)
  }

  private read(from: object = this.part): Texts {
    const texts: Texts = new Map()
    for (const field of this.fields) {
      if (!(field in from)) continue
      const value: unknown = Reflect.get(from, field)
      if (!isRecord(value)) texts.set(field, textOf(value))
      else
        for (const [name, one] of Object.entries(value))
          if (!this.options.omit?.includes(name)) texts.set(`${field}.${name}`, textOf(one))
    }
    return texts
  }

  private isStorable(path: string): boolean {
    return !this.options.secret?.some((name) => path.endsWith(`.${name}`))
  }

  /** An expired session doesn't end it: the text waits for the same member. */
  private mayStore(): boolean {
    return this.signOuts === signOutCount() && [this.member, ''].includes(currentMember())
  }

  private save(): void {
    clock.clearTimeout(this.timer)
    this.timer = undefined
    if (!this.mayStore()) return
    const { whose = [], prefilled = () => [], stored, answers } = this.options
    // In a stored record, an emptied field is a change like any other.
    const isBlank = ([path, text]: [string, string]) =>
      (!stored && BLANK.includes(text)) || whose.includes(path)
    const typed = [...this.changes].filter(([path]) => this.isStorable(path))
    const isEmpty = !this.lost && !this.offered && typed.every(isBlank)
    const along = [...this.read()].filter(([path]) => [...whose, ...prefilled()].includes(path))
    const own = Object.fromEntries([...typed, ...along].map(([path, text]) => [path, JSON.parse(text)]))
    const changes = { ...this.offered?.changes, ...own }
    const against = Object.keys(changes).map((path) => [path, this.opened.get(path)])
    const entry: Entry = {
      at: clock.now(),
      changes,
      ...(stored && { against: { ...Object.fromEntries(against), ...this.offered?.against } }),
      ...(answers !== undefined && { answers: this.offered?.answers ?? textOf(answers) }),
      shown: this.offered?.shown ?? this.shown,
      lost: this.lost,
    }
    if (!this.member) unsigned.set(this.item, entry)
    else if (isEmpty) storage.remove(this.item)
    else storage.set(this.item, entry)
  }
}

function start(): void {
  const onTouch = () => forms.forEach((form) => form.onTouch(pages.current()))
  for (const type of ['pointerdown', 'keydown', 'input']) addEventListener(type, onTouch, { capture: true })
  device.onBackground(() => forms.forEach((form) => form.flush()))
  for (const item of typedItems()) if (!isRecent(storage.get(item))) storage.remove(item)
}

function forget(form: Part): void {
  const page = pageOf(form)
  const unsent = forms.get(form)
  unsent?.end(page?.isLeft)
  if (page && unsent && !unsent.isInPanel)
    gone.set(page, (gone.get(page) ?? new Map()).set(unsent.item, unsent))
  forms.delete(form)
  removeKept(form)
}

let isStarted = false

export function keepUnsent<Form extends Part, Field extends keyof Form & string>(
  form: Form,
  fields: Field[],
  options: Options = {},
): void {
  if (!isStarted) start()
  isStarted = true
  const former = forms.get(form)
  former?.end()
  if (!former) onBeforeUnmount(() => forget(form), form.$)
  const page = pageOf(form)
  const member = currentMember()
  const item = typedItem(member, page?.route ?? '', ...(options.about ?? []).map(toText))
  const earlier = former ?? (page && gone.get(page)?.get(item))
  forms.set(form, new Unsent(form, fields, options, member, item, earlier))
}

/** The unsent text of a form that keeps it. */
export const unsentOf = (form: object): Unsent | undefined => forms.get(form)

/**
 * Keeps what was typed, uploaded or chosen in a form until it is sent, and restores it when the form is opened again.
 *
 * Forms use it through `openForm` (see `form.ts`). Call it directly where there is nothing to send, or no form: a chat's
 * draft, a comment box, a page that hands its values back to an editor.
 *
 *   keepUnsent(this, ['formData', 'annexList'], { about: [id], stored: Boolean(id) })
 *
 * Call it when the fields have their start values: the defaults, or the stored record. Changes are kept for a week. When
 * they are restored, the page or panel says so, with a button that takes them out again. A panel calls it just before it
 * opens, with a word of its own in `about`, such as ['reply', row.id]. Forms that parents fill in for a child add the
 * child's code.
 */
import { onBeforeUnmount, shallowReactive, type ComponentPublicInstance } from 'vue'
import { hasFailedUploads, hasUploads } from '@/kit/file-picker/uploads'
import type { FieldName } from '@/kit/forms/form'
import { addKept, removeKept, type KeptForm } from '@/kit/kept/kept'
import { currentMember } from '@/lib/http'
import { date } from '@/lib/time'
import { toast } from '@/lib/uniapi'
import { isRecord, toText } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { pages } from '@/runtime/pages'
import { storage } from '@/runtime/storage'
import type { Loose } from '@/store'
import { looksSame, merged } from './merge'
import { signOutCount, typedItem, typedItems } from './typed-items'

type Part = Pick<
  ComponentPublicInstance,
  '$' | '$nextTick' | '$page' | '$parent' | '$refs' | '$watch' | 'isSending'
>

/** A request that went out and got no reply. */
export interface Lost {
  at: number
  /** The id of the stored record that was to be corrected. */
  id?: Loose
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
  /** What the text was written about, as JSON. */
  answers?: string
  /** Whether something was typed or uploaded, rather than only chosen. */
  isWritten?: boolean
  /** Paths of fields that were filled in, but must not be stored. */
  unstored?: string[]
  /** Whether files weren't uploaded yet. */
  lacksFiles?: boolean
  lost?: Lost
}

/** A field that both have changed, with what is saved for each answer. */
export interface Conflict {
  path: string
  own: unknown
  stored: unknown
}

type Answer = 'own' | 'stored'

export interface KeepOptions {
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
  /** Labels of the fields, by path, where the form's rows don't tell them. */
  names?: Record<string, string>
  /**
   * Whether the start values come from a stored record, which others may change. Choices alone are then given up when
   * the user goes back.
   */
  stored?: boolean
  /** What the text replies to or judges, such as the letter or the homework. */
  answers?: unknown
  /** Called after unsent changes were restored, immediately or later, to update what depends on them. */
  onRestored?: () => unknown
}

const SAVE_DELAY = 500
const LIFETIME = 7 * 86_400_000
const BLANK = ['""', 'null', '[]', '{}']
const RESTORED = '已恢复上次未提交的内容'
const LACKS_FILES = '，未上传完的文件请重新添加'
const TEXT_FIELDS =
  'textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=range], [type=file])'

/** Text typed while nobody is signed in. It is never written to storage. */
const unsigned = new Map<string, Entry>()
const forms = new Map<object, Unsent>()
/** Closed forms of pages that are still open, such as those in the rows of a list. */
const gone = new WeakMap<object, Map<string, Unsent>>()
/** Whether the requests that are running succeed, by form. */
const running = new Map<string, Promise<boolean>>()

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

/** Whether a day was still to come when it was chosen, and is over now. */
function hasPassed(value: unknown, chosenAt: number): boolean {
  const [day] = /^\d{4}-\d{2}-\d{2}/.exec(toText(value)) ?? []
  return day !== undefined && day >= date('yy-mm-dd', chosenAt) && day < date('yy-mm-dd')
}

/** Restores one field of the form, unless the object that contains it is missing by now. */
function fillIn(part: object, path: string, value: unknown): void {
  const [field, name] = path.split(/\.(.*)/s)
  const holder = Reflect.get(part, field)
  if (name === undefined) Reflect.set(part, field, value)
  else if (!isRecord(holder)) return
  // A part that was only added while editing, such as what one receiver of a task has to do.
  else if (value === undefined) delete holder[name]
  else holder[name] = value
}

/** JSON texts by path. */
type Texts = Map<string, string>

export const valueOf = (text: string): unknown => JSON.parse(text) ?? undefined

const isSameText = (one: string, other: string | undefined, hasNames = false) =>
  one === other || (other !== undefined && looksSame(valueOf(one), valueOf(other), hasNames))

/** The fields that the user had filled in when the request was sent. */
export const filledIn = (lost?: Lost): Texts =>
  new Map(
    lost?.written?.flatMap(([path, text, isChanged]) =>
      isChanged && !BLANK.includes(text) ? [[path, text]] : [],
    ),
  )

/**
 * The paths of the filled-in fields that a stored record holds differently; undefined if none were filled in. Fields that
 * the record lacks don't count.
 */
export function differsFrom(lost: Lost, stored: Texts): string[] | undefined {
  const sent = [...filledIn(lost)]
  const differing = sent.filter(([path, text]) => !isSameText(text, stored.get(path) ?? text))
  return sent.length ? differing.map(([path]) => path) : undefined
}

/** Keeps the unsent text of one form. */
export class Unsent {
  /** The fields as they were when the record was loaded. */
  private readonly opened: Texts
  /** The same, updated with default values that were set later. */
  private start: Texts
  private readonly changes: Texts = new Map()
  /** The earlier changes that were restored. */
  private readonly restored: Texts = new Map()
  /** Fields that were filled in earlier, but not stored. */
  private unstored: string[] = []
  private lastLost?: Lost
  /** Whether the user has touched the form. Changes before that are late default values, and not unsent text. */
  private isTouched = false
  private isWritten = false
  private answers?: string
  private timer?: Timer
  private readonly signOuts = signOutCount()
  private readonly unwatch: () => void
  private readonly kept: KeptForm

  constructor(
    private readonly part: Part,
    private readonly fields: string[],
    private readonly options: KeepOptions,
    private readonly member: string,
    readonly item: string,
    former?: Unsent,
  ) {
    this.start = this.read()
    this.opened = new Map(this.start)
    if (options.answers !== undefined) this.answers = textOf(options.answers)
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

  /** What the text was written about. That may have changed since. */
  get answered(): unknown {
    return this.answers === undefined ? undefined : valueOf(this.answers)
  }

  set answered(facts: unknown) {
    this.answers = textOf(facts)
    this.save()
  }

  /** Closes the panel that contains the form, unless it shows another record by now. */
  closePanel(): void {
    if (forms.get(this.part)?.item === this.item) this.kept.panel?.shut()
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
        return !isSameText(text, before) && (isChanged || wasChanged)
      })
    )
  }

  /** The filled-in fields of the unanswered request, as JSON, by path. */
  private get sent(): Texts {
    return filledIn(this.lastLost)
  }

  /** The label of a field's row. */
  nameOf(path: string): string | undefined {
    const { rows = [] }: { rows?: { name: FieldName; label?: string }[] } = Object(this.part.$refs.form)
    const row = rows.find(({ name }) => [name].flat().join('.') === path.replace(/^[^.]*\./, ''))
    return this.options.names?.[path] ?? (toText(row?.label).replace(/[:：]$/, '') || undefined)
  }

  /** Called after a success. When the page then empties the form, that isn't a change by the user. */
  settle(): void {
    this.lastLost = undefined
    // The service may store the text differently, trimmed for example, so wait for the record to be read again.
    this.opened.clear()
    this.giveUp()
  }

  /** Discards the changes, but remembers an unanswered request: otherwise the next one could create a duplicate. */
  giveUp(): void {
    this.start = this.read()
    this.changes.clear()
    this.restored.clear()
    this.unstored = []
    this.isTouched = false
    this.isWritten = false
    this.kept.notice = undefined
    this.save()
  }

  onTouch(page?: { id: number }, isTyping = false): void {
    if (page && page.id !== pageOf(this.part)?.id) return
    this.isTouched = true
    this.isWritten ||= isTyping
  }

  /** Files that are still being uploaded, or have failed, go with the app. */
  private get lacksFiles(): boolean {
    const page = pageOf(this.part)
    return hasUploads(page) || hasFailedUploads(page)
  }

  /** Stores now what would otherwise be stored after a short delay. */
  flush(): void {
    if (this.timer !== undefined || this.lacksFiles) this.save()
  }

  /**
   * Locks the form until its request has an outcome, as what is typed meanwhile wouldn't be sent. Whoever opens it again
   * before that finds it locked, too. A page that is about to close `stays` locked.
   */
  follow(outcome: Promise<boolean>, stays: boolean): void {
    running.set(this.item, outcome)
    this.kept.isLocked = true
    void outcome.then((isDone) => {
      if (running.get(this.item) === outcome) running.delete(this.item)
      this.kept.isLocked = stays && isDone
    })
  }

  private async awaitOutcome(outcome: Promise<boolean>): Promise<void> {
    const { notice } = this.kept
    this.kept.notice = undefined
    this.kept.isLocked = this.part.isSending = true
    const isDone = await outcome
    if (forms.get(this.part) !== this) return
    this.kept.isLocked = this.part.isSending = false
    if (!isDone) this.kept.notice = notice
    else if (this.options.stored) this.takeAsSaved()
    else this.empty()
  }

  /** The form shows what was saved: later changes count from there. */
  private takeAsSaved(): void {
    for (const [path, text] of this.read()) this.opened.set(path, text)
    this.lastLost = undefined
    this.giveUp()
  }

  /** Puts the start values back. */
  empty(): void {
    for (const path of this.changes.keys())
      if (!this.isLateDefault(path)) fillIn(this.part, path, valueOf(this.start.get(path) ?? 'null'))
    this.lastLost = undefined
    this.giveUp()
  }

  private onLeft(): void {
    const hasFiles = () => [...this.changes.values()].some((text) => /"url":"[^"]/.test(text))
    // What is being sent isn't discarded, as the request may fail. After a success, no changes are left.
    const isBeingSent = this.part.isSending && this.changes.size > 0
    if (this.options.stored && !this.isWritten && !isBeingSent && !hasFiles()) this.giveUp()
  }

  /** Stops watching the form. `hasLeft` means that the user went back from the page. */
  end(hasLeft = false): void {
    if (hasLeft) this.onLeft()
    this.flush()
    this.unwatch()
  }

  /**
   * Takes others' changes over into the form, but keeps the user's own. `ask` gets the fields that both have changed
   * and that can't be merged. If the user wants to look at the form first, the result is false, and the same question
   * isn't asked again. `ask` returns false if it couldn't ask.
   */
  async update(
    newest: object,
    ask: (both: Conflict[]) => Promise<Answer | undefined | false>,
  ): Promise<boolean> {
    const { sent } = this
    const moved = [...this.read(newest)].flatMap(([path, text]) => {
      const opened = this.opened.get(path)
      if (text === opened) return []
      // A request whose reply got lost has arrived: that isn't somebody else's change.
      const isOwn = isSameText(text, sent.get(path))
      const edited = this.changes.get(path) ?? (isOwn ? opened : undefined)
      const merged =
        edited === undefined
          ? { own: text, stored: text }
          : this.merge(path, text, isOwn ? text : opened, edited)
      return { path, text, edited, ...merged }
    })
    const both = moved.filter(({ own, stored }) => own !== stored)
    const answer = both.length
      ? await ask(both.map(({ path, own, stored }) => ({ path, own: valueOf(own), stored: valueOf(stored) })))
      : 'own'
    if (answer === false) return false
    for (const { path, text } of answer ? moved : both) {
      this.opened.set(path, text)
      this.start.set(path, text)
    }
    if (!answer) {
      this.save()
      return false
    }
    for (const { path, text, edited, [answer]: value } of moved) {
      if (value === text) this.changes.delete(path)
      else this.changes.set(path, value)
      if (value !== edited) fillIn(this.part, path, valueOf(value))
    }
    return true
  }

  /** Merges two changes of a field, as JSON. The results differ if only the user can decide. */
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

  private takeUp(entry: Entry, former?: Unsent): void {
    const { whose = [], hidden = [] } = this.options
    this.lastLost = entry.lost
    this.isWritten = entry.isWritten ?? true
    // Drop what the stored record already contains: its request may have arrived, and it would undo later changes.
    const unsent = Object.entries(entry.changes).filter(
      ([path, value]) => !isSameText(textOf(value), this.start.get(path), true),
    )
    const [passed, current] = [true, false].map((isOver) =>
      unsent.filter(([, value]) => hasPassed(value, entry.at) === isOver),
    )
    if (this.answers !== undefined && current.length) this.answers = entry.answers ?? this.answers
    for (const [path, value] of current) this.restore(path, textOf(value), entry.against?.[path])
    for (const path of former?.changes.keys() ?? []) {
      const before = former?.opened.get(path)
      if (before !== undefined) this.opened.set(path, before)
    }
    this.unstored = entry.unstored ?? []
    const lacking = [...passed.map(([path]) => path), ...this.unstored]
    const isNews =
      current.some(([path]) => !whose.includes(path) && !hidden.includes(path)) ||
      (this.options.stored && lacking.length > 0)
    if (former) this.restored.clear()
    for (const [path, text] of former?.restored ?? []) this.restored.set(path, text)
    if (this.changes.size) this.options.onRestored?.()
    if (former ? former.kept.notice : isNews)
      this.showNotice(lacking, !former && this.options.stored, entry.lacksFiles ? LACKS_FILES : '')
    if (Object.keys(entry.changes).some((path) => !this.changes.has(path) && !whose.includes(path)))
      this.save()
  }

  /** Where somebody else has changed the field since, that is asked about before the form is sent. */
  private restore(path: string, text: string, against?: string): void {
    const { own, stored } = this.merge(path, this.opened.get(path) ?? text, against, text)
    if (own !== stored && against !== undefined) this.opened.set(path, against)
    this.changes.set(path, own)
    this.restored.set(path, own)
    fillIn(this.part, path, valueOf(own))
  }

  /** Says what was restored, and which fields have to be filled in again, even if they show the stored record's value. */
  private showNotice(emptied: string[], isReplaced = false, more = ''): void {
    // A new file that is still being uploaded isn't in the form's text yet, and would go as well.
    const run = () => (hasUploads(pageOf(this.part)) ? toast('请等待上传完成') : this.drop())
    const actions = [{ text: '不要了', run }]
    const notice = shallowReactive({ text: RESTORED + more, actions })
    this.kept.notice = notice
    if (!emptied.length) return
    // The form's rows, which have the labels, come with the next render.
    void this.part.$nextTick(() => {
      const isBlank = (path: string) => BLANK.includes(this.read().get(path) ?? 'null')
      const lacking = emptied.filter((path) => isReplaced || isBlank(path))
      const names = lacking.flatMap((path) => this.nameOf(path) ?? [])
      if (names.length)
        notice.text = `${this.restored.size ? `${RESTORED}，` : ''}请重新填写${names.join('、')}${more}`
    })
  }

  /** The default person is only chosen after the form has opened, and not once more. */
  private isLateDefault(path: string): boolean {
    return this.start.get(path) === '""' && Boolean(this.options.whose?.includes(path))
  }

  /** Takes out what was restored, but not what was typed or added since. */
  drop(): void {
    for (const [path, text] of this.restored) {
      const start = this.start.get(path) ?? 'null'
      if (this.isLateDefault(path)) continue
      const { own } = this.merge(path, start, text, this.changes.get(path) ?? start)
      if (own === start) this.changes.delete(path)
      else this.changes.set(path, own)
      this.opened.set(path, start)
      fillIn(this.part, path, valueOf(own))
    }
    this.restored.clear()
    this.unstored = []
    this.kept.notice = undefined
    if (this.answers !== undefined) this.answers = textOf(this.options.answers)
    this.save()
  }

  private compare(): void {
    for (const [path, text] of this.read()) {
      if (!this.isTouched && !this.changes.has(path)) this.start.set(path, text)
      else if (isSameText(text, this.start.get(path), true)) this.changes.delete(path)
      else this.changes.set(path, text)
    }
    if (!this.changes.size) this.kept.notice = undefined
    if (this.isTouched) this.timer ??= clock.setTimeout(() => this.save(), SAVE_DELAY)
  }

  /** The fields of the form, or those that a stored record would fill in. */
  read(from: object = this.part): Texts {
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
    const { whose = [], stored } = this.options
    // In a stored record, an emptied field is a change like any other.
    const isBlank = ([path, text]: [string, string]) =>
      (!stored && BLANK.includes(text)) || whose.includes(path)
    const typed = [...this.changes].filter(([path]) => this.isStorable(path))
    const secrets = [...this.changes.keys()].filter((path) => !this.isStorable(path))
    const unstored = [...new Set([...this.unstored, ...secrets])]
    const along = [...this.read()].filter(([path]) => whose.includes(path))
    const changes = Object.fromEntries([...typed, ...along].map(([path, text]) => [path, JSON.parse(text)]))
    const entry: Entry = {
      at: clock.now(),
      changes,
      ...(stored && { against: Object.fromEntries([...this.opened].filter(([path]) => path in changes)) }),
      answers: this.answers,
      isWritten: this.isWritten,
      ...(unstored.length && { unstored }),
      ...(this.lacksFiles && { lacksFiles: true }),
      lost: this.lost,
    }
    if (!this.member) unsigned.set(this.item, entry)
    // An editor shows the stored number again, and has to say that a corrected one is missing.
    else if (!this.lost && typed.every(isBlank) && !(stored && unstored.length)) storage.remove(this.item)
    else storage.set(this.item, entry)
  }

  /** Called once the form is registered. A request of the record that a panel showed before doesn't lock this one. */
  begin(former?: Unsent): void {
    const outcome = running.get(this.item)
    if (outcome) void this.awaitOutcome(outcome)
    else if (former && former.item !== this.item) this.part.isSending = false
  }
}

function start(): void {
  const onTouch = ({ type, target }: Event) => {
    const isTyping = type === 'input' && target instanceof Element && target.matches(TEXT_FIELDS)
    forms.forEach((form) => form.onTouch(pages.current(), isTyping))
  }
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
  options: KeepOptions = {},
): void {
  if (!isStarted) start()
  isStarted = true
  const page = pageOf(form)
  const member = currentMember()
  const item = typedItem(member, page?.route ?? '', ...(options.about ?? []).map(toText))
  const former = forms.get(form)
  // To show another record is to leave this one.
  former?.end(former.item !== item)
  if (!former) onBeforeUnmount(() => forget(form), form.$)
  const earlier = former ?? (page && gone.get(page)?.get(item))
  const unsent = new Unsent(form, fields, options, member, item, earlier)
  forms.set(form, unsent)
  unsent.begin(former)
}

/** The unsent text of a form that keeps it. */
export const unsentOf = (form: object): Unsent | undefined => forms.get(form)

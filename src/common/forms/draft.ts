/**
 * The unsent text of one form, from the first touch until it is sent or given up: what is stored of it, and what comes
 * back. `keepUnsent` makes one for each form; `versions.ts` knows what its fields hold.
 */
import type { ComponentPublicInstance } from 'vue'
import { hasFailedUploads, hasUploads } from '@/kit/file-picker/uploads'
import { keyOf, type FormRow } from '@/kit/forms/form'
import { addKept, type KeptForm } from '@/kit/kept/kept'
import { serviceClock } from '@/lib/service-clock'
import { toText } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { EntryStore, hasPassed, type Entry } from './entry'
import type { KeepOptions } from './keep'
import { filledIn, type Lost, type Written } from './lost'
import { restoredNotice } from './restored'
import { fillIn, isBlank, isSameText, textOf, textsIn, valueOf, type Texts } from './values'
import { Versions, type Ask } from './versions'

export type Form = Pick<
  ComponentPublicInstance,
  '$' | '$nextTick' | '$page' | '$parent' | '$refs' | '$watch' | 'isSending'
>

const SAVE_DELAY = 500

/** Those of the open forms. */
export const drafts = new Map<object, Draft>()

/** The unsent text of a form that keeps it. */
export const unsentOf = (form: object): Draft | undefined => drafts.get(form)

/** The page that contains this component: only the page itself has `$page`. */
export const pageOf = (part: Pick<Form, '$page' | '$parent'>): Form['$page'] =>
  part.$page ?? (part.$parent && pageOf(part.$parent))

export class Draft {
  readonly kept: KeptForm
  private readonly versions: Versions
  readonly store: EntryStore
  private readonly unwatch: () => void
  /** Fields that were filled in earlier, but not stored. */
  private unstored: string[] = []
  private lastLost?: Lost
  /** Whether the user has touched the form. Changes before that are late default values, and not unsent text. */
  isTouched = false
  /** Whether something was typed or uploaded: in the form for a new record, since it was last sent. */
  isWritten = false
  private answers?: string
  private timer?: Timer

  constructor(
    readonly form: Form,
    private readonly fields: string[],
    readonly options: KeepOptions,
    member: string,
    readonly item: string,
    former?: Draft,
  ) {
    this.versions = new Versions(this.read(), options)
    this.store = new EntryStore(item, member)
    if (options.answers !== undefined) this.answers = textOf(options.answers)
    this.kept = addKept(form, { page: pageOf(form), onPanelClosed: () => this.onLeft() })
    // If the page has reloaded its record while the user is typing, go on as before. A panel was closed in between.
    const isSame = former?.item === item && !this.kept.panel
    const entry = this.store.read()
    if (entry) this.takeUp(entry, isSame ? former : undefined)
    this.unwatch = form.$watch(
      () => [...this.read().values()].join('\n'),
      () => this.compare(),
    )
  }

  /** What the text was written about. That may have changed since. */
  get answered(): unknown {
    return this.answers === undefined ? undefined : valueOf(this.answers)
  }

  set answered(facts: unknown) {
    this.answers = textOf(facts)
    this.save()
  }

  /** The request that got no reply, if there is one. */
  get lost(): Lost | undefined {
    return this.lastLost
  }

  set lost(request: Lost | undefined) {
    this.lastLost = request
    this.isWritten &&= Boolean(this.options.stored)
    this.save()
  }

  /** What the form holds now. */
  get written(): Written[] {
    return [...this.read()].map(([path, text]) => [path, text, text !== this.versions.of(path).start])
  }

  /**
   * Whether the user has changed anything since the unanswered request, whose record was found. Default values may change
   * by themselves.
   */
  isCorrected(found: object): boolean {
    const stored = this.read(found)
    const { written, isCorrection } = this.lost ?? {}
    const sent = new Map(written?.map(([path, ...field]) => [path, field]))
    return (
      sent.size > 0 &&
      this.written.some(([path, text, isChanged]) => {
        const [before, wasChanged] = sent.get(path) ?? []
        const now = stored.get(path)
        // The record may lack an ID number. Others may have changed it since.
        const isHeld = isSameText(text, now ?? before) || (!isCorrection && isSameText(text, before))
        return !isHeld && (isChanged || wasChanged)
      })
    )
  }

  /** What of a request is stored on the phone. A list may lack ID numbers, so they don't identify a record either. */
  withoutSecrets(request: Lost): Lost {
    return { ...request, written: request.written?.filter(([path]) => this.isStorable(path)) }
  }

  get hasRestored(): boolean {
    return this.versions.all('restored').size > 0
  }

  /** The fields of the form, or those that a stored record would fill in. */
  read(from: object = this.form): Texts {
    return textsIn(from, this.fields, this.options.omit)
  }

  /** The row of a field that has one. */
  rowOf(path: string): FormRow | undefined {
    const { rows = [] }: { rows?: FormRow[] } = Object(this.form.$refs.form)
    return rows.find(({ name }) => keyOf(name) === path.replace(/^[^.]*\./, ''))
  }

  nameOf(path: string): string | undefined {
    return this.options.names?.[path] ?? (toText(this.rowOf(path)?.label).replace(/[:：]$/, '') || undefined)
  }

  /** Closes the panel that contains the form, unless it shows another record by now. */
  closePanel(): void {
    if (unsentOf(this.form)?.item === this.item) this.kept.panel?.shut()
  }

  /**
   * Called after a success. When the page then empties the form, that isn't a change by the user. The service may store
   * the text differently, trimmed for example: without `stored`, the next reading of the record tells.
   */
  settle(stored?: Texts): void {
    this.lastLost = undefined
    this.versions.settle(stored)
    this.giveUp()
  }

  /** Discards the changes, but remembers an unanswered request: otherwise the next one could create a duplicate. */
  giveUp(): void {
    this.versions.begin(this.read())
    this.unstored = []
    this.isTouched = false
    this.isWritten = false
    this.kept.notice = undefined
    this.save()
  }

  /** Puts the start values back. */
  empty(): void {
    const paths = [...this.versions.all('own').keys()].filter((path) => !this.isLateDefault(path))
    fillIn(
      this.form,
      paths.map((path) => [path, this.versions.of(path).start ?? 'null']),
    )
    this.lastLost = undefined
    this.giveUp()
  }

  /** Takes out what was restored, but not what was typed or added since. */
  drop(): void {
    fillIn(
      this.form,
      this.versions.drop((path) => this.isLateDefault(path)),
    )
    this.unstored = []
    this.kept.notice = undefined
    if (this.answers !== undefined) this.answers = textOf(this.options.answers)
    this.save()
  }

  /** Takes others' changes over into the form. Returns false if it mustn't be sent now: see `Versions.update`. */
  async update(newest: object, ask: Ask): Promise<boolean> {
    const shown = await this.versions.update(this.read(newest), filledIn(this.lost), ask)
    if (shown) fillIn(this.form, shown)
    else this.save()
    return shown !== undefined
  }

  onTouch(page?: { id: number }, isTyping = false): void {
    if (page && page.id !== pageOf(this.form)?.id) return
    this.isTouched = true
    this.isWritten ||= isTyping
  }

  /** Stores now what would otherwise be stored after a short delay. */
  flush(): void {
    if (this.timer !== undefined || this.lacksFiles) this.save()
  }

  /** Stops watching the form. `hasLeft` means that the user went back from the page. */
  end(hasLeft = false): void {
    if (hasLeft) this.onLeft()
    this.flush()
    this.unwatch()
  }

  private onLeft(): void {
    const changes = [...this.versions.all('own').values()]
    const hasFiles = changes.some((text) => /"url":"[^"]/.test(text))
    // What is being sent isn't discarded, as the request may fail. After a success, no changes are left.
    const isBeingSent = this.form.isSending && changes.length > 0
    if (this.options.stored && !this.isWritten && !isBeingSent && !hasFiles) this.giveUp()
  }

  private takeUp(entry: Entry, former?: Draft): void {
    const { versions } = this
    const { whose = [], hidden = [], stored } = this.options
    this.lastLost = entry.lost
    this.isWritten = entry.lacksFiles ?? entry.isWritten ?? true
    // Drop what the stored record already contains: its request may have arrived, and it would undo later changes.
    const unsent = Object.entries(entry.changes).filter(
      ([path, value]) => !isSameText(textOf(value), versions.of(path).start, true),
    )
    const passed = unsent.flatMap(([path, value]) => (hasPassed(value, entry.at) ? path : []))
    const current = unsent.filter(([path]) => !passed.includes(path))
    if (this.answers !== undefined && current.length) this.answers = entry.answers ?? this.answers
    for (const [path, value] of current)
      fillIn(this.form, [[path, versions.restore(path, textOf(value), entry.against?.[path])]])
    if (former) versions.goOnFrom(former.versions)
    this.unstored = entry.unstored ?? []
    const lacking = [...passed, ...this.unstored]
    const isNews =
      current.some(([path]) => !whose.includes(path) && !hidden.includes(path)) ||
      (stored && lacking.length > 0)
    if (current.length) this.options.onRestored?.()
    if (former ? former.kept.notice : isNews)
      this.kept.notice = restoredNotice(this, {
        lacking,
        isReplaced: !former && stored,
        lacksFiles: entry.lacksFiles,
      })
    const changes = versions.all('own')
    if (Object.keys(entry.changes).some((path) => !whose.includes(path) && !changes.has(path))) this.save()
  }

  /** The default person is only chosen after the form has opened, and not once more. */
  private isLateDefault(path: string): boolean {
    return this.versions.of(path).start === '""' && Boolean(this.options.whose?.includes(path))
  }

  private isStorable(path: string): boolean {
    return !this.options.secret?.some((name) => path.endsWith(`.${name}`))
  }

  /** Files that are still being uploaded, or have failed, go with the app. */
  private get lacksFiles(): boolean {
    const page = pageOf(this.form)
    return hasUploads(page) || hasFailedUploads(page)
  }

  private compare(): void {
    this.versions.compare(this.read(), this.isTouched)
    if (!this.versions.all('own').size) this.kept.notice = undefined
    if (this.isTouched) this.timer ??= clock.setTimeout(() => this.save(), SAVE_DELAY)
  }

  private save(): void {
    clock.clearTimeout(this.timer)
    this.timer = undefined
    if (!this.store.isOpen) return
    const { whose = [], stored } = this.options
    const lost = this.lost && this.withoutSecrets(this.lost)
    const own = [...this.versions.all('own')]
    const typed = own.filter(([path]) => this.isStorable(path))
    const secrets = own.flatMap(([path]) => (this.isStorable(path) ? [] : path))
    const unstored = [...new Set([...this.unstored, ...secrets])]
    const along = [...this.read()].filter(([path]) => whose.includes(path))
    const changes = Object.fromEntries([...typed, ...along].map(([path, text]) => [path, JSON.parse(text)]))
    const seen = [...this.versions.all('seen')].filter(([path]) => path in changes)
    const entry: Entry = {
      at: serviceClock.now(),
      changes,
      ...(stored && { against: Object.fromEntries(seen) }),
      answers: this.answers,
      isWritten: this.isWritten,
      ...(unstored.length && { unstored }),
      ...(this.lacksFiles && { lacksFiles: true }),
      lost,
    }
    // In a stored record, an emptied field is a change like any other.
    const isChange = ([path, text]: [string, string]) => (stored || !isBlank(text)) && !whose.includes(path)
    // An editor shows the stored number again, and has to say that a corrected one is missing.
    const lacksSecret = Boolean(stored && unstored.length)
    this.store.write(entry, Boolean(lost) || typed.some(isChange) || lacksSecret)
  }
}

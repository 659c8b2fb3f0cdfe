/**
 * What was typed into a form and not sent is there when the form opens again, however it was left.
 *
 *   onLoad({ id = '' }) {
 *     this.editid = id
 *     keepUnsent(this, ['formData', 'annexList'], { about: [id] })
 *   }
 *
 * Call it when the start values stand: the defaults, or the stored record. Only what the person changes after that is
 * kept, for a week, and laid over the start values of the next time; true when there was something. `sending` drops it
 * once the form has arrived. A panel calls it whenever it opens, with a word of its own in `about`: ['reply', row.id].
 * A family's form names the child there, too.
 */
import { onBeforeUnmount, type ComponentPublicInstance } from 'vue'
import { currentMember } from '@/lib/http'
import { isRecord, toText } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { pages } from '@/runtime/pages'
import { storage } from '@/runtime/storage'
import type { Loose } from '@/store'
import { signOutCount, typedItem, typedItems } from './typed-items'

type Part = Pick<ComponentPublicInstance, '$' | '$page' | '$parent' | '$watch'>

/** A request that went out and had no answer. */
interface Lost {
  at: number
  /** What it held, where only that tells its record from others. */
  record?: unknown
  written?: Written[]
}

/** A field's path, its JSON text, and whether that differs from the start value. */
type Written = [path: string, text: string, isChanged: boolean]

interface Entry {
  at: number
  /** Only what differs from the start values, by its path: "formData.title". */
  changes: Record<string, unknown>
  lost?: Lost
}

interface Options {
  /** Tells this record from others of its kind: its id, the child's code. */
  about?: (Loose | undefined)[]
  /** Fields of the kept records that must not be stored, such as an ID number. */
  omit?: string[]
  /** Paths such as "formData.memcode": whom the text concerns. Kept with it, also where the form chose them itself. */
  whose?: string[]
  /** For a page that only chooses: what wasn't confirmed outlasts a reload, and is given up by going back. */
  whileOpen?: boolean
}

const SAVE_DELAY = 500
const LIFETIME = 7 * 86_400_000
const BLANK = ['""', 'null', '[]', '{}']

/** Signed out, a text lasts as long as the app runs. */
const unsigned = new Map<string, Entry>()
const forms = new Map<object, Unsent>()

/** Only the page itself has `$page`; a panel finds it above. */
export const pageOf = (part: Pick<Part, '$page' | '$parent'>): Part['$page'] =>
  part.$page ?? (part.$parent && pageOf(part.$parent))

/** What was never uploaded is gone with the app, and so is the address that a file has on this phone. */
function storable(_name: string, value: unknown): unknown {
  if (Array.isArray(value)) return value.filter((item) => !isRecord(item) || !item.path || item.url)
  if (!isRecord(value) || !value.url || !value.path) return value
  return { ...value, path: undefined, progress: undefined }
}

const textOf = (value: unknown) => JSON.stringify(value, storable) ?? 'null'

const isRecent = (entry: unknown) => isRecord(entry) && clock.now() - Number(entry.at) < LIFETIME

const isCurrent = (entry: unknown): entry is Entry =>
  isRecord(entry) && isRecord(entry.changes) && isRecent(entry)

/** Lays a kept value over the form, unless the record that held it is missing. */
function fillIn(part: object, path: string, value: unknown): void {
  const [field, name] = path.split(/\.(.*)/s)
  const holder = Reflect.get(part, field)
  if (name === undefined) Reflect.set(part, field, value)
  else if (isRecord(holder)) holder[name] = value
}

/** The unsent text of one form. */
class Unsent {
  private start: Map<string, string>
  /** Both hold JSON texts by their path. */
  private readonly changes = new Map<string, string>()
  private lastLost?: Lost
  /** What changes before the person has touched anything, a default that comes late, belongs to the start values. */
  private isTouched = false
  private timer?: Timer
  private readonly signOuts = signOutCount()
  private readonly unwatch: () => void

  constructor(
    private readonly part: Part,
    private readonly fields: string[],
    private readonly omitted: string[],
    private readonly whose: string[],
    private readonly member: string,
    private readonly item: string,
  ) {
    this.start = this.read()
    const kept = member ? storage.get(item) : unsigned.get(item)
    if (isCurrent(kept)) {
      this.lastLost = kept.lost
      const changes = Object.entries(kept.changes)
      // A change whose answer got lost may have arrived. Kept, it would undo what others change later.
      const unsent = changes.filter(([path, value]) => textOf(value) !== this.start.get(path))
      for (const [path, value] of unsent) {
        this.changes.set(path, textOf(value))
        fillIn(part, path, value)
      }
      if (changes.some((change) => !unsent.includes(change) && !whose.includes(change[0]))) this.save()
    }
    this.unwatch = part.$watch(
      () => [...this.read().values()].join('\n'),
      () => this.compare(),
    )
  }

  get isRestored(): boolean {
    return this.changes.size > 0
  }

  get lost(): Lost | undefined {
    return this.lastLost
  }

  set lost(request: Lost | undefined) {
    this.lastLost = request
    this.save()
  }

  get written(): Written[] {
    return [...this.read()].map(([path, text]) => [path, text, text !== this.start.get(path)])
  }

  /** Whether the person has changed anything since the request that had no answer. Defaults may move by themselves. */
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

  /** The form has arrived. What its page clears afterwards isn't the person's doing. */
  settle(): void {
    this.start = this.read()
    this.changes.clear()
    this.isTouched = false
    this.lost = undefined
  }

  onTouch(page?: { id: number }): void {
    if (!page || page.id === pageOf(this.part)?.id) this.isTouched = true
  }

  /** Stores what still waits for its moment. */
  flush(): void {
    if (this.timer !== undefined) this.save()
  }

  end(): void {
    this.flush()
    this.unwatch()
  }

  private compare(): void {
    for (const [path, text] of this.read()) {
      if (!this.isTouched && !this.changes.has(path)) this.start.set(path, text)
      else if (text === this.start.get(path)) this.changes.delete(path)
      else this.changes.set(path, text)
    }
    if (this.isTouched) this.timer ??= clock.setTimeout(() => this.save(), SAVE_DELAY)
  }

  private read(): Map<string, string> {
    const texts = new Map<string, string>()
    for (const field of this.fields) {
      const value: unknown = Reflect.get(this.part, field)
      if (!isRecord(value)) texts.set(field, textOf(value))
      else
        for (const [name, one] of Object.entries(value))
          if (!this.omitted.includes(name)) texts.set(`${field}.${name}`, textOf(one))
    }
    return texts
  }

  /** An expired session doesn't end it: the text waits for the same member. */
  private mayStore(): boolean {
    return this.signOuts === signOutCount() && [this.member, ''].includes(currentMember())
  }

  private save(): void {
    clock.clearTimeout(this.timer)
    this.timer = undefined
    if (!this.mayStore()) return
    const isBlank = ([path, text]: [string, string]) => BLANK.includes(text) || this.whose.includes(path)
    const isEmpty = !this.lost && [...this.changes].every(isBlank)
    const people = [...this.read()].filter(([path]) => this.whose.includes(path))
    const texts = [...this.changes, ...people]
    const changes = Object.fromEntries(texts.map(([path, text]) => [path, JSON.parse(text)]))
    const entry: Entry = { at: clock.now(), changes, lost: this.lost }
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

let isStarted = false

export function keepUnsent<Form extends Part, Field extends keyof Form & string>(
  form: Form,
  fields: Field[],
  { about = [], omit = [], whose = [], whileOpen }: Options = {},
): boolean {
  if (!isStarted) start()
  isStarted = true
  const former = forms.get(form)
  former?.end()
  if (!former) {
    onBeforeUnmount(() => {
      if (whileOpen) forms.get(form)?.settle()
      forms.get(form)?.end()
      forms.delete(form)
    }, form.$)
  }
  const member = currentMember()
  const item = typedItem(member, pageOf(form)?.route ?? '', ...about.map(toText))
  const unsent = new Unsent(form, fields, omit, whose, member, item)
  forms.set(form, unsent)
  return unsent.isRestored
}

/** The unsent text of a form that keeps it. */
export const unsentOf = (form: object): Unsent | undefined => forms.get(form)

/** Where a form's unsent text is stored, and what of it may come back. */
import { currentMember } from '@/lib/http'
import { serviceClock } from '@/lib/service-clock'
import { date } from '@/lib/time'
import { isRecord, toText } from '@/lib/utils'
import { storage } from '@/runtime/storage'
import type { Lost } from './lost'
import { signOutCount, typedItem, typedItems } from './typed-items'

export interface Entry {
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

const LIFETIME = 7 * 86_400_000

/** Text typed while nobody is signed in. It is never written to storage. */
const unsigned = new Map<string, Entry>()

const isRecent = (entry: unknown) => isRecord(entry) && serviceClock.now() - Number(entry.at) < LIFETIME

const isCurrent = (entry: unknown): entry is Entry =>
  isRecord(entry) && isRecord(entry.changes) && isRecent(entry)

/** Whether a day was still to come when it was chosen, and is over now. */
export function hasPassed(value: unknown, chosenAt: number): boolean {
  const [day] = /^\d{4}-\d{2}-\d{2}/.exec(toText(value)) ?? []
  return day !== undefined && day >= date('yy-mm-dd', chosenAt) && day < date('yy-mm-dd')
}

export function removeOldEntries(): void {
  for (const item of typedItems()) if (!isRecent(storage.get(item))) storage.remove(item)
}

/** The places of a page's entries. */
export function storesOn(route: string): EntryStore[] {
  const member = currentMember()
  const items = member ? typedItems(member) : [...unsigned.keys()]
  const ofPage = items.filter((item) => item.startsWith(typedItem(member, route, '')))
  return ofPage.map((item) => new EntryStore(item, member))
}

/** The place of one form's entry, for the member who has opened the form. */
export class EntryStore {
  private readonly signOuts = signOutCount()

  constructor(
    private readonly item: string,
    private readonly member: string,
  ) {}

  read(): Entry | undefined {
    const entry = this.member ? storage.get(this.item) : unsigned.get(this.item)
    return isCurrent(entry) ? entry : undefined
  }

  /** An expired session doesn't end it: the text waits for the same member. */
  get isOpen(): boolean {
    return this.signOuts === signOutCount() && [this.member, ''].includes(currentMember())
  }

  /** Notes which record an unanswered request has stored, also after its form was closed. */
  identify({ at, id }: Lost): void {
    const entry = this.read()
    if (entry?.lost?.at === at) this.write({ ...entry, lost: { ...entry.lost, id } }, true)
  }

  write(entry: Entry, isNeeded: boolean): void {
    if (!this.member) unsigned.set(this.item, entry)
    else if (isNeeded) storage.set(this.item, entry)
    else storage.remove(this.item)
  }
}

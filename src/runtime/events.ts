// An untyped bus leaves the payload to the emitter and its listeners.
// eslint-disable-next-line @typescript-eslint/no-explicit-any
export type Listener = (...values: any[]) => void

/**
 * The events of the global bus, each with its arguments. Declare an event in the file that emits it:
 *
 *     declare module '@/runtime/events' {
 *       interface GlobalEvents {
 *         'leave-approved': [id: number]
 *       }
 *     }
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface GlobalEvents {}

/** A component's `events` option. */
export type GlobalListeners = { [Name in keyof GlobalEvents]?: (...values: GlobalEvents[Name]) => void }

/** An `EventBus` that takes declared events only. */
interface GlobalBus {
  on<Name extends keyof GlobalEvents>(name: Name, fn: (...values: GlobalEvents[Name]) => void): () => void
  once<Name extends keyof GlobalEvents>(name: Name, fn: (...values: GlobalEvents[Name]) => void): () => void
  off<Name extends keyof GlobalEvents>(name: Name, fn?: (...values: GlobalEvents[Name]) => void): void
  has(name: keyof GlobalEvents): boolean
  emit<Name extends keyof GlobalEvents>(name: Name, ...values: GlobalEvents[Name]): void
}

interface Entry {
  fn: Listener
  once: boolean
  ended: boolean
}

/** A set of named events: the app shares one (`events`), and a module can make its own. */
export class EventBus {
  private readonly entries = new Map<string, Entry[]>()

  /** Gives the function that ends this one listening, and no other. */
  on(name: string, fn: Listener): () => void {
    return this.add(name, fn, false)
  }

  once(name: string, fn: Listener): () => void {
    return this.add(name, fn, true)
  }

  /** Without a function every listener of that name goes. */
  off(name: string, fn?: Listener): void {
    this.remove(name, (entry) => !fn || entry.fn === fn)
  }

  has(name: string): boolean {
    return this.entries.has(name)
  }

  emit(name: string, ...values: unknown[]): void {
    // A copy, since listeners come and go while they run; one that was ended meanwhile stays silent.
    for (const entry of [...(this.entries.get(name) ?? [])]) {
      if (entry.ended) continue
      if (entry.once) this.remove(name, (other) => other === entry)
      try {
        entry.fn(...values)
      } catch (error) {
        // One broken listener must not keep the news from the others.
        console.error(`listener of "${name}" failed`, error)
      }
    }
  }

  private add(name: string, fn: Listener, once: boolean): () => void {
    const entry: Entry = { fn, once, ended: false }
    const list = this.entries.get(name)
    if (list) list.push(entry)
    else this.entries.set(name, [entry])
    return () => this.remove(name, (other) => other === entry)
  }

  private remove(name: string, goes: (entry: Entry) => boolean): void {
    const stay: Entry[] = []
    for (const entry of this.entries.get(name) ?? []) {
      if (goes(entry)) entry.ended = true
      else stay.push(entry)
    }
    if (stay.length) this.entries.set(name, stay)
    else this.entries.delete(name)
  }
}

/** The global bus, for names that are only known at run time. */
export const untypedEvents = new EventBus()

/** The global bus. */
export const events: GlobalBus = untypedEvents

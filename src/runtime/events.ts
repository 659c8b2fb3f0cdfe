// On an untyped bus, the emitter and its listeners agree on the arguments.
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

/** An `EventBus` restricted to declared events. */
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

  /** Adds a listener. Returns the function that removes this one only. */
  on(name: string, fn: Listener): () => void {
    return this.add(name, fn, false)
  }

  once(name: string, fn: Listener): () => void {
    return this.add(name, fn, true)
  }

  /** Removes a listener, or all listeners of the event if none is given. */
  off(name: string, fn?: Listener): void {
    this.remove(name, (entry) => !fn || entry.fn === fn)
  }

  has(name: string): boolean {
    return this.entries.has(name)
  }

  emit(name: string, ...values: unknown[]): void {
    // Iterate over a copy, since listeners may be added and removed meanwhile. Removed ones aren't called any more.
    for (const entry of [...(this.entries.get(name) ?? [])]) {
      if (entry.ended) continue
      if (entry.once) this.remove(name, (other) => other === entry)
      try {
        entry.fn(...values)
      } catch (error) {
        // A listener that fails must not keep the event from the others.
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

import { toRaw } from 'vue'
import { EventBus, type Listener } from '../events'

export type Message = [name: string, values: unknown[]]

/**
 * One end of the connection between a page and its opener: each end receives what the other emits. Events wait for a
 * listener, since the opener may send the first record before the page is ready.
 */
export class EventChannel {
  private readonly bus = new EventBus()
  private waiting: Message[] = []
  private closed = false
  private deliver: (message: Message) => void = () => {}
  private keep: (message: Message) => void = () => {}

  /** Creates both ends. `onHanded` is called with everything that the opener sends. */
  static pair(onHanded: (message: Message) => void = () => {}): [opener: EventChannel, page: EventChannel] {
    const [opener, page] = [new EventChannel(), new EventChannel()]
    page.keep = onHanded
    page.deliver = (message) => opener.receive(message)
    opener.deliver = (message) => {
      onHanded(message)
      page.receive(message)
    }
    return [opener, page]
  }

  emit(name: string, ...values: unknown[]): void {
    this.deliver([name, values.map((value) => copyOf(value))])
  }

  /** Replaces the values that the opener has sent with this event. After a reload, the page receives these instead. */
  renew(name: string, ...values: unknown[]): void {
    this.keep([name, copyOf(values)])
  }

  /** Adds a listener. Returns the function that removes this one only. */
  on(name: string, fn: Listener): () => void {
    const end = this.bus.on(name, fn)
    this.release(name)
    return end
  }

  once(name: string, fn: Listener): () => void {
    const end = this.bus.once(name, fn)
    this.release(name)
    return end
  }

  off(name: string, fn?: Listener): void {
    this.bus.off(name, fn)
  }

  /** Stops receiving events. Those that this end still emits are delivered. */
  close(): void {
    this.closed = true
    this.waiting = []
  }

  receive(message: Message): void {
    if (this.closed) return
    if (this.bus.has(message[0])) this.bus.emit(message[0], ...message[1])
    else this.waiting.push(message)
  }

  private release(name: string): void {
    const due = this.waiting.filter((message) => message[0] === name)
    this.waiting = this.waiting.filter((message) => message[0] !== name)
    due.forEach((message) => this.receive(message))
  }
}

/** Copies arrays and plain objects, so that the two pages can't change each other's data. Other values are passed on. */
export function copyOf<T>(value: T): T
export function copyOf(value: unknown): unknown {
  return copy(value, new Map())
}

function copy(value: unknown, seen: Map<unknown, unknown>): unknown {
  const source = toRaw(value)
  if (!isPlain(source)) return source
  if (seen.has(source)) return seen.get(source)
  const target: object = Array.isArray(source) ? [] : {}
  seen.set(source, target)
  for (const [key, item] of Object.entries(source)) Reflect.set(target, key, copy(item, seen))
  return target
}

function isPlain(value: unknown): value is object {
  if (typeof value !== 'object' || value === null) return false
  const kind = Object.getPrototypeOf(value)
  return Array.isArray(value) || kind === Object.prototype || kind === null
}

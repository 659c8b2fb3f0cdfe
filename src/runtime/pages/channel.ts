import { toRaw } from 'vue'
import { EventBus, type Listener } from '../events'

export type Message = [name: string, values: unknown[]]

/**
 * One end of the line between a page and its opener: what one emits, the other receives. Events wait until
 * somebody listens, since a page is still being made when its opener hands it the first record.
 */
export class EventChannel {
  private readonly bus = new EventBus()
  private waiting: Message[] = []
  private closed = false
  private deliver: (message: Message) => void = () => {}
  private keep: (message: Message) => void = () => {}

  /** Gives the opener's end and the page's; `onHanded` sees what the opener sends. */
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

  /** The page has changed what its opener handed over under this name: after a reload it gets these values. */
  renew(name: string, ...values: unknown[]): void {
    this.keep([name, copyOf(values)])
  }

  /** Gives the function that ends this one listening. */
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

  /** This end receives nothing any more; what it still emits arrives. */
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

/** Lists and records are copied, so that neither page changes the other's; files, dates and functions pass. */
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

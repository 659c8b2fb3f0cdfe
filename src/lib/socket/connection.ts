import { clock as systemClock, type Clock, type Timer } from '@/runtime/clock'
import { events } from '@/runtime/events'
import { net } from '@/runtime/net'
import { child } from '../rows'
import { from as deviceKind } from '../uniapi'
import { attempt, empty, isRecord, type Row } from '../utils'
import { PingPeriod } from './pings'
import { SendQueue, type WaitingChat } from './queue'

declare module '@/runtime/events' {
  interface GlobalEvents {
    socketOpen: []
    socketError: []
    socketClose: []
    socketRepeat: [seconds: number]
  }
}

interface SocketOptions {
  url: string
  protocols?: string | string[]
  /** "vantor" for a sports device, which uses its own format. */
  server?: string
}

export interface SendResult {
  errMsg: string
}

/** Callbacks for this connection and all later ones. */
type Callbacks = [
  onOpen?: ((client: SocketConnection) => void) | null,
  onError?: ((event: Event) => void) | null,
  onClose?: ((reason: string) => void) | null,
]

const SECOND = 1000
const COUNTER_AFTER_OPEN = 2
/** In ms. When offline, browsers keep trying, or keep a dead connection open, for minutes. */
const OPEN_PATIENCE = 15 * SECOND
const ECHO_PATIENCE = 15 * SECOND
const LONGEST_PATIENCE = 300 * SECOND

const VANTOR = 'vantor'
const VANTOR_HEART = 50

const positive = (value: unknown) => Math.max(0, Number(value) || 0)

/** Decodes a text that contains a JSON object or list. Others are returned unchanged. */
function decode(text: unknown): unknown {
  if (typeof text !== 'string') return text
  const value = attempt<unknown>(() => JSON.parse(text), text)
  return typeof value === 'object' && value ? value : text
}

/** A connection that reconnects by itself, with a queue of messages to send. */
export class SocketConnection {
  readonly option: SocketOptions
  readonly from = deviceKind()
  /** The longest delay in seconds before reconnecting; 0 turns it off. */
  readonly repeat: number
  /** The seconds between two heartbeats; 0 turns them off. */
  readonly heart: number
  readonly socketserver: string

  /** The connection's id, which the service sends at the start. */
  clientid = ''
  socketStart = false
  /** The delivery id of the last message that was passed on. */
  unique = ''
  /** The last error; empty while the connection is open. */
  errorMsg = ''
  socketTask: WebSocket | null = null

  protected readonly queue = new SendQueue()
  private callbacks: Callbacks = []
  private handler?: (frame: unknown) => void
  private heartTimer?: Timer
  private repeatTimer?: Timer
  private repeatCount = 1
  private signTimer?: Timer
  private echoPatience = ECHO_PATIENCE
  private readonly pings = new PingPeriod()
  private silenceTimer?: Timer
  private lastFrameAt = 0

  /** The second argument is ignored. */
  constructor(
    address: string | SocketOptions,
    _unused?: unknown,
    repeat: unknown = 10,
    heart: unknown = 0,
    private readonly clock: Clock = systemClock,
  ) {
    this.option = typeof address === 'string' ? { url: address } : { ...address }
    if (!/^wss?:\/\//.test(this.option.url)) {
      this.option.url = ''
      this.errorMsg = 'websocket的服务器url不符合ws://或wss://格式'
    }
    this.repeat = positive(repeat)
    this.socketserver = this.option.server ?? ''
    this.heart = positive(heart) || (this.socketserver === VANTOR ? VANTOR_HEART : 0)
  }

  /** The member's chat messages that the service hasn't echoed yet, oldest first. */
  get unechoed(): WaitingChat[] {
    return this.queue.unechoed
  }

  /** The member's chat messages that the service has refused in the last day. */
  get refused(): WaitingChat[] {
    return this.queue.refused
  }

  /** Sends the chat messages that this member couldn't send before, perhaps in an earlier run. */
  speakFor(member: unknown): void {
    this.queue.speakFor(String(member))
    this.drain()
  }

  /** Replaces the current connection with a new one. Returns false if there is no address. */
  socketinit(...callbacks: Callbacks): boolean {
    if (!this.option.url) {
      this.errorMsg = 'websocket的url不能为空'
      return false
    }
    this.clock.clearTimeout(this.repeatTimer)
    this.callbacks = callbacks
    this.abandon()
    try {
      this.listen(net.openSocket(this.option.url, this.option.protocols))
    } catch {
      this.failed(new Event('error'))
    }
    return true
  }

  /** Sets the function that receives all messages. */
  onmessage(handler: (frame: unknown) => void): void {
    this.handler = handler
  }

  /** Closes the connection, which then reconnects as after any other end. */
  close({ code, reason }: { code?: number; reason?: string } = {}): void {
    this.socketTask?.close(code, reason)
    this.socketStart = false
  }

  /** Checks how long the service has been silent. Timers stop while a phone sleeps, so this runs on its return. */
  checkSilence(): void {
    const limit = this.pings.silenceLimit
    this.clock.clearTimeout(this.silenceTimer)
    if (!limit || !this.socketStart) return
    const left = Math.min(limit, this.lastFrameAt + limit - this.clock.now())
    if (left <= 0) this.dropSilent()
    else this.silenceTimer = this.clock.setTimeout(() => this.dropSilent(), left)
  }

  reset(): void {
    this.clientid = ''
    this.socketStart = false
    this.unique = ''
    this.errorMsg = ''
  }

  socketHeart(on = true): void {
    if (!this.heart) return
    this.clock.clearInterval(this.heartTimer)
    if (!on) return
    const beat = () => (this.socketserver === VANTOR ? this.vantorheart() : this.ping())
    this.heartTimer = this.clock.setInterval(beat, this.heart * SECOND)
  }

  socketRepeat(on = true, ...callbacks: Callbacks): void {
    if (!this.repeat) return
    this.clock.clearTimeout(this.repeatTimer)
    if (!on) return
    this.repeatCount = Math.min(this.repeatCount + 1, this.repeat)
    events.emit('socketRepeat', this.repeatCount)
    const wait = this.repeatCount * SECOND
    this.repeatTimer = this.clock.setTimeout(() => this.socketinit(...callbacks), wait)
  }

  /** Sends a message. Rejects if that isn't possible now; it stays queued, so the rejection can be ignored. */
  send(message: object = {}, fields = ''): Promise<SendResult> {
    const sent = this.transmit(message, fields)
    sent.catch(() => undefined)
    return sent
  }

  /** Queues a message and returns the next one to send. If an equal one is waiting, only its time is updated. */
  addQueue(message: object, fields = ''): Row | undefined {
    this.enqueue(message, fields)
    return this.queue.next()?.message
  }

  /** Sends the queued messages in order, while the connection is open. */
  nextQueue(): void {
    for (let entry = this.queue.next(); entry && this.isOpen(); entry = this.queue.next()) {
      const { message, fields } = entry
      this.socketTask?.send(JSON.stringify(fields ? child(message, fields) : message))
      this.queue.handedOver(entry)
    }
    if (this.isOpen() && this.queue.awaitsEcho) this.expectSign(this.echoPatience)
  }

  ping(from: string | number | null = null): Promise<SendResult> {
    return this.send({ type: 'ping', from })
  }

  vantorheart(): Promise<SendResult> {
    return this.send({ cmd: 1 }, 'cmd')
  }

  private async transmit(message: object, fields: string): Promise<SendResult> {
    if (!this.enqueue(message, fields)) {
      this.errorMsg = '请检查发送消息格式'
      throw this.errorMsg
    }
    if (!this.isOpen()) {
      this.errorMsg = '未连接WebSocket,请检查'
      throw 'sendSocketMessage:fail'
    }
    this.nextQueue()
    return { errMsg: 'sendSocketMessage:ok' }
  }

  /** Sends the queue. What can't be sent now waits for the next connection. */
  private drain(): void {
    attempt(() => this.nextQueue(), undefined)
  }

  private enqueue(message: object, fields: string): boolean {
    if (!isRecord(message)) return false
    const from = message.from === 0 ? 0 : message.from || this.from
    return this.queue.add({ ...message, from }, fields)
  }

  /** Asks the socket itself, since one that is closing still accepts messages, and drops them. */
  private isOpen(): boolean {
    return this.socketTask?.readyState === WebSocket.OPEN
  }

  private listen(task: WebSocket): void {
    this.socketTask = task
    type Events = WebSocketEventMap
    const on = <Name extends keyof Events>(name: Name, react: (event: Events[Name]) => void) =>
      task.addEventListener(name, (event) => {
        // A connection that was replaced may still report its end.
        if (this.socketTask === task) react(event)
      })
    on('open', () => this.opened())
    on('message', ({ data }) => this.receive(data))
    on('error', (event) => this.failed(event))
    on('close', () => this.closed())
    this.expectSign(OPEN_PATIENCE)
  }

  private opened(): void {
    this.gotSign()
    this.socketStart = true
    this.errorMsg = ''
    this.socketHeart()
    this.pings.onOpen()
    this.restartSilence()
    this.queue.startOver()
    this.drain()
    const [onOpen] = this.callbacks
    onOpen?.(this)
    events.emit('socketOpen')
    this.repeatCount = COUNTER_AFTER_OPEN
  }

  private failed(event: Event): void {
    this.ended('WebSocket连接打开失败，请检查！')
    const [, onError] = this.callbacks
    onError?.(event)
    events.emit('socketError')
  }

  private closed(): void {
    this.ended('WebSocket 已关闭!')
    const [, , onClose] = this.callbacks
    onClose?.('socket close')
    events.emit('socketClose')
  }

  private ended(reason: string): void {
    this.gotSign()
    this.clock.clearTimeout(this.silenceTimer)
    this.socketHeart(false)
    this.socketStart = false
    this.errorMsg = reason
    this.socketRepeat(true, ...this.callbacks)
  }

  private receive(raw: unknown): void {
    this.gotSign()
    const frame = decode(raw)
    if (isRecord(frame) && frame.type === 'ping') this.pings.onPing(this.clock.now())
    this.restartSilence()
    if (isRecord(frame) && frame.type === 'chat') this.settle(decode(frame.data))
    if (this.queue.awaitsEcho) this.expectSign(this.echoPatience)
    if (!empty(raw)) this.handler?.(frame)
  }

  /** Stops sending a chat message again, as the service has answered it, or it was recalled. */
  settle(message: unknown): void {
    if (isRecord(message) && this.queue.settle(message)) this.echoPatience = ECHO_PATIENCE
  }

  /** Replaces the connection if the service doesn't answer within this time. */
  private expectSign(patience: number): void {
    this.signTimer ??= this.clock.setTimeout(() => this.giveUp(), patience)
  }

  private gotSign(): void {
    this.clock.clearTimeout(this.signTimer)
    this.signTimer = undefined
  }

  private giveUp(): void {
    // If the service never answers, don't reconnect more and more often.
    if (this.socketStart) this.echoPatience = Math.min(2 * this.echoPatience, LONGEST_PATIENCE)
    this.abandon()
    this.closed()
  }

  private restartSilence(): void {
    this.lastFrameAt = this.clock.now()
    this.checkSilence()
  }

  /** Replaces a half-open connection. It reports no error, and is only recognised by missing pings. */
  private dropSilent(): void {
    this.pings.onTimeout()
    this.abandon()
    this.closed()
  }

  /** Gives the connection up without waiting for its close event, which may take minutes. */
  private abandon(): void {
    const task = this.socketTask
    this.socketTask = null
    this.socketStart = false
    this.gotSign()
    this.clock.clearTimeout(this.silenceTimer)
    task?.close()
  }
}

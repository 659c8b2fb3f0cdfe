import { chatContentCodec } from './chat-content'
import { SocketConnection, type SendResult } from './socket/connection'
import { empty, isRecord, type Row } from './utils'

export type { WaitingChat } from './socket/queue'

/** The sender of a message. By default, this kind of device; 0 stays 0. */
type Sender = string | number | null

type Sent = Promise<SendResult>

const holds = (data: unknown, ...fields: string[]): data is Row =>
  isRecord(data) && fields.every((field) => !empty(data[field]))

/** The app's realtime connection, with a method for each type of message. Messages without their data aren't sent. */
export class SocketClient extends SocketConnection {
  /** Builds and reads the content of chat messages. */
  readonly tool = chatContentCodec

  /** False between a logout and the next login, while refusals by the service can be ignored. */
  wantsLogin = false

  login(data: object | null = null, from: Sender = null): Sent | undefined {
    if (!holds(data, 'mid')) return undefined
    this.wantsLogin = true
    const sent = this.send({ type: 'login', data, from })
    this.speakFor(data.mid)
    return sent
  }

  logout(data: object = {}, from: Sender = null): Sent {
    this.wantsLogin = false
    const sent = this.send({ type: 'logout', data, from })
    this.speakFor('')
    return sent
  }

  groupin(data: object | null = null, from: Sender = null): Sent {
    return this.send({ type: 'groupin', data, from })
  }

  groupout(data: object | null = null, from: Sender = null): Sent {
    return this.send({ type: 'groupout', data, from })
  }

  subscribe(data: unknown = {}, from: Sender = null): Sent | undefined {
    return empty(data) ? undefined : this.send({ type: 'subscribe', data, from })
  }

  unsubscribe(data: unknown = {}, from: Sender = null): Sent | undefined {
    return empty(data) ? undefined : this.send({ type: 'unsubscribe', data, from })
  }

  publish(data: object = {}, from: Sender = null): Sent | undefined {
    return holds(data, 'channel', 'type', 'data') ? this.send({ type: 'publish', data, from }) : undefined
  }

  /** Sends a chat message. It is repeated until the service echoes it, even after the app was restarted. */
  chat(data: object = {}, from: Sender = null): Sent | undefined {
    if (!holds(data, 'mine', 'to')) return undefined
    if (holds(data.mine, 'id')) this.speakFor(data.mine.id)
    return this.send({ type: 'chat', data, from })
  }

  /** Asks whether one or more connections are online. The answer arrives as the event `online-message`. */
  online(data: unknown = null, from: Sender = null): Sent | undefined {
    return empty(data) ? undefined : this.send({ type: 'online', data, from })
  }

  /** Makes the service pass `data` on to the connection `mid`, as a message of this `type`. */
  cmd(data: object = {}, from: Sender = null): Sent | undefined {
    return holds(data, 'mid', 'type') ? this.send({ type: 'cmd', data, from }) : undefined
  }

  pong(from: Sender = null): Sent {
    return this.send({ type: 'pong', from })
  }

  vantor(cmd = 0, data: unknown = {}): Sent {
    return this.send({ cmd, data }, 'cmd,data')
  }
}

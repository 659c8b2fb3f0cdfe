import { randomUUID } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import type { Duplex } from 'node:stream'
import { WebSocketServer } from 'ws'
import type { WebSocket } from 'ws'
import { postChat } from '../chat/messages.ts'
import { GUEST, inGroup, isStaff, memberOf } from './contacts.ts'
import { isRecord, list, record, text } from './fields.ts'
import type { Fields } from './fields.ts'
import { Refusal } from './operation.ts'
import type { School } from '../school.ts'
import type { Member } from '../seed/index.ts'
import { endSession } from './sessions.ts'
import type { Session } from './sessions.ts'

export type FrameType =
  | 'hello'
  | 'ping'
  | 'loginerror'
  | 'login'
  | 'logout'
  | 'chat'
  | 'chat-notice'
  | 'group-add'
  | 'group-exit'
  | 'group-delete'
  | 'group-update'
  | 'online'
  | 'notice'
  | 'server'
  | 'update-vuex'
  | 'server-restore'
  | 'cmdMessage'
  | 'exitapp'

interface Frame {
  type: string
  data: unknown
  /** the sender's kind of device, if it is known */
  from: string
}

export interface Connection {
  id: string
  socket: WebSocket
  /** the device's kind: "phone", "pad" … */
  kind: string
  member?: Member
  /** sessions whose requests contained this connection's id, by member code: only these members can log in */
  vouchers: Map<string, Session>
  /** everybody who has ever logged in on this connection; empty for a terminal */
  users: Set<string>
  /** for a terminal: the class that signed in on it */
  classCode?: string
  onVoucher?: () => void
  /** the device that asked this one to sign out */
  dismisser?: Connection
  channels: Set<string>
  /** messages received before the login: an app that reconnects sends its waiting messages immediately */
  early: Frame[]
  turn: Promise<void>
  answered: boolean
}

const MAX_FRAME = 1024 * 1024
const MAX_EARLY_FRAMES = 2000
const PING_EVERY = 30000
/** The commands that members can send to a device. Others are refused. */
const COMMANDS = ['cmdMessage', 'exitapp']
/** The only fields needed to send files to a terminal, or to sign in on it. */
const FILE_FIELDS = ['action', 'clientid', 'data']
const SIGN_IN_FIELDS = ['unitcode', 'classid', 'tmppwd', 'username', 'pwd', 'child']

/** All devices that are currently connected. */
export class Live {
  private readonly connections = new Map<string, Connection>()
  /** how long a login waits for the request that confirms it, in ms */
  loginPatience = 3000
  private readonly server = new WebSocketServer({ noServer: true, maxPayload: MAX_FRAME })
  private readonly heartbeat = setInterval(() => this.ping(), PING_EVERY).unref()

  constructor(private readonly school: () => School) {}

  accept(request: IncomingMessage, socket: Duplex, head: Buffer) {
    this.server.handleUpgrade(request, socket, head, (opened) => this.greet(opened))
  }

  /** Sends a message to all devices of these members. */
  tell(members: string[], type: FrameType, data: unknown, from?: Connection) {
    const receivers = new Set(members)
    for (const connection of this.connections.values()) {
      if (connection.member && receivers.has(connection.member.uniquecode))
        send(connection, type, data, from?.id)
    }
  }

  /** Sends a message to all devices that joined a group, if their members still belong to it. */
  tellGroup(code: string, type: FrameType, data: unknown, except?: Member, from?: Connection) {
    for (const connection of this.connections.values()) {
      const { member, channels } = connection
      if (!member || member === except || !channels.has(code)) continue
      if (inGroup(this.school(), member, code)) send(connection, type, data, from?.id)
    }
  }

  reply(connection: Connection, type: FrameType, data: unknown) {
    send(connection, type, data, connection.id)
  }

  tellEverybody(type: FrameType, data: unknown) {
    for (const connection of this.connections.values()) send(connection, type, data)
  }

  /** Called when a signed-in request contains a connection's id: its member can then log in on that connection. */
  vouch(clientid: string, session: Session) {
    const connection = this.connections.get(clientid)
    connection?.vouchers.set(session.member.uniquecode, session)
    connection?.onVoucher?.()
  }

  /** Signs a member out on all devices, or on all but one. */
  signOut(member: Member, kept?: Session) {
    const sessions = [...this.school().sessions.values()]
    this.end(sessions.filter((session) => session.member === member && session !== kept))
  }

  /** Closes all connections, to simulate a lost network. */
  drop() {
    for (const { socket } of this.connections.values()) socket.terminate()
  }

  /** Called after a restart: all logins are gone, and the apps log in again when they are told. */
  restore() {
    for (const connection of this.connections.values()) {
      connection.member = undefined
      connection.vouchers.clear()
      connection.channels.clear()
    }
    this.tellEverybody('server-restore', {})
  }

  close() {
    clearInterval(this.heartbeat)
    this.drop()
    this.server.close()
  }

  private ping() {
    for (const connection of this.connections.values()) {
      if (!connection.answered) {
        connection.socket.terminate()
        continue
      }
      connection.answered = false
      send(connection, 'ping', '')
    }
  }

  private greet(socket: WebSocket) {
    const connection: Connection = {
      id: randomUUID(),
      socket,
      kind: '',
      vouchers: new Map(),
      users: new Set(),
      channels: new Set(),
      early: [],
      turn: Promise.resolve(),
      answered: true,
    }
    this.connections.set(connection.id, connection)
    socket.on('message', (raw) => {
      const frame = readFrame(String(raw))
      connection.answered = true
      if (!frame) return
      // The member may sign out and in again while a login is waiting. The new session must remain.
      const signedIn = [...connection.vouchers.values()]
      const answer = () =>
        frame.type === 'logout' ? this.endSessions(connection, signedIn) : this.receive(connection, frame)
      connection.turn = connection.turn.then(answer).catch(report)
    })
    socket.on('error', () => socket.terminate())
    socket.on('close', () => {
      this.connections.delete(connection.id)
      this.logout(connection)
    })
    send(connection, 'hello', '', connection.id)
  }

  private async receive(connection: Connection, frame: Frame) {
    connection.kind = frame.from || connection.kind
    if (frame.type === 'login') return this.login(connection, frame)
    if (frame.type === 'online') return this.answerOnline(connection, frame.data)
    if (frame.type === 'pong') return
    if (!connection.member) {
      if (connection.early.length < MAX_EARLY_FRAMES) connection.early.push(frame)
      return
    }
    if (frame.type === 'groupin') this.joinGroups(connection, record(frame.data))
    if (frame.type === 'chat') this.chat(connection, record(frame.data))
    if (frame.type === 'cmd') this.command(connection, record(frame.data))
  }

  private async login(connection: Connection, frame: Frame) {
    const code = text(record(frame.data).mid)
    // Guests can't receive messages, and don't belong to any group.
    if (code === GUEST) return
    const member = memberOf(this.school(), code)
    if (!member) return send(connection, 'loginerror', 'has')
    if (!(await isVouched(connection, member, this.loginPatience)))
      return send(connection, 'loginerror', 'error')

    if (connection.member !== member) this.replace(connection)
    connection.member = member
    connection.users.add(member.uniquecode)
    this.tell([member.uniquecode], 'login', this.devicesOf(member), connection)
    const early = connection.early.splice(0)
    for (const waiting of early) await this.receive(connection, waiting)
  }

  /** Ends the member's sessions, since the app only reports signing out on the socket. */
  private endSessions(connection: Connection, signedIn: Session[]) {
    this.end(signedIn)
    if (connection.dismisser)
      send(connection.dismisser, 'cmdMessage', { type: 'exitapp', data: 'success' }, connection.id)
    connection.dismisser = undefined
  }

  /** Ends the previous member's session when somebody else signs in on the device. */
  private replace(connection: Connection) {
    const former = connection.vouchers.get(connection.member?.uniquecode ?? '')
    if (former) this.end([former])
  }

  /** Ends sessions, together with the connections that they confirmed, such as those of other tabs. */
  private end(sessions: Iterable<Session>) {
    const ended = new Set(sessions)
    for (const session of ended) endSession(this.school(), session)
    for (const connection of this.connections.values())
      for (const [code, session] of connection.vouchers) {
        if (!ended.has(session)) continue
        if (connection.member?.uniquecode === code) this.logout(connection)
        connection.vouchers.delete(code)
      }
  }

  private logout(connection: Connection) {
    const { member } = connection
    if (!member) return
    connection.member = undefined
    connection.vouchers.delete(member.uniquecode)
    connection.channels.clear()
    const devices = this.devicesOf(member)
    this.tell([member.uniquecode], 'logout', devices, connection)
    send(connection, 'logout', devices, connection.id)
  }

  /** The member's connections, as {connection id: kind of device}. */
  private devicesOf(member: Member): Record<string, string> {
    const devices = [...this.connections.values()].filter((connection) => connection.member === member)
    return Object.fromEntries(devices.map(({ id, kind }) => [id, kind]))
  }

  private joinGroups(connection: Connection, { groupes }: Fields) {
    const { member } = connection
    const allowed = list(groupes).filter((code) => member && inGroup(this.school(), member, code))
    connection.channels = new Set(allowed)
  }

  private chat(connection: Connection, data: Fields) {
    if (!connection.member) return
    try {
      postChat(this.school(), this, connection.member, data, connection)
    } catch (error) {
      if (!(error instanceof Refusal)) throw error
      const { id, type } = record(data.to)
      const line = { id: connection.member.uniquecode, toId: text(id), type: text(type) }
      const refused = {
        ...line,
        uuid: text(record(data.mine).uuid),
        mine: true,
        system: true,
        content: 'error',
        reason: error.message,
      }
      this.reply(connection, 'chat', refused)
    }
  }

  /** Answers who is online. Without a login, one can only ask about a connection's id, such as a scanned terminal's. */
  private answerOnline(connection: Connection, question: unknown) {
    const visible = connection.member ? [...this.connections.values()] : []
    const answer = list(question).map((asked) => {
      const devices = visible.filter(({ member, classCode }) =>
        [member?.uniquecode, classCode].includes(asked),
      )
      const kind = this.connections.has(asked) && (this.connections.get(asked)?.kind || 'device')
      return [asked, devices.length ? devices.map(({ id }) => id) : kind || '']
    })
    send(connection, 'online', Object.fromEntries(answer))
  }

  /** Sends a command to a device. Members can only control their own devices and the terminals in classrooms. */
  private command(connection: Connection, { mid, type, data }: Fields) {
    const kind = COMMANDS.find((command) => command === type) as FrameType | undefined
    if (!kind) return
    for (const target of list(mid).flatMap((id) => this.targets(connection, id))) {
      if (!maySteer(connection, target, kind, record(data))) continue
      if (!target.member) this.takeClass(target, record(data))
      send(target, kind, data, connection.id)
      if (kind === 'exitapp') target.dismisser = connection
    }
  }

  /** The connection with this id, or the terminals of one of the sender's classes. */
  private targets({ member }: Connection, id: string): Connection[] {
    const target = this.connections.get(id)
    if (target) return [target]
    if (!member || !inGroup(this.school(), member, id)) return []
    return [...this.connections.values()].filter(({ classCode }) => classCode === id)
  }

  private takeClass(terminal: Connection, { classid, tmppwd }: Fields) {
    const sent = this.school().classes.find(({ id }) => String(id) === text(classid))
    if (sent?.tmppwd && sent.tmppwd === text(tmppwd)) terminal.classCode = sent.fromid
  }
}

/** Whether a member can control a terminal. Everybody can sign in and show files; other commands are only for staff. */
function maySteer({ member }: Connection, target: Connection, kind: FrameType, data: Fields): boolean {
  if (target.member) return target.member === member
  if (!member || kind !== 'cmdMessage') return false
  if (target.users.size) return target.users.size === 1 && target.users.has(member.uniquecode)
  return isForAll(data) || (isStaff(member) && member.school_id > 0)
}

function isForAll(data: Fields): boolean {
  const fields = Object.keys(data)
  const isWithin = (known: string[]) => fields.length > 0 && fields.every((field) => known.includes(field))
  return isWithin(SIGN_IN_FIELDS) || (data.action === 'sendfile' && isWithin(FILE_FIELDS))
}

function readFrame(raw: string): Frame | undefined {
  try {
    const frame: unknown = JSON.parse(raw)
    if (!isRecord(frame) || typeof frame.type !== 'string') return undefined
    return { type: frame.type, data: frame.data, from: text(frame.from || '').slice(0, 20) }
  } catch {
    return undefined
  }
}

function send(connection: Connection, type: FrameType, data: unknown, fromclient = '') {
  if (connection.socket.readyState !== connection.socket.OPEN) return
  connection.socket.send(JSON.stringify({ type, data, fromclient, unique: randomUUID() }))
}

/** Waits until a login is confirmed by a request, which may arrive after it. */
async function isVouched(connection: Connection, member: Member, patience: number): Promise<boolean> {
  const end = Date.now() + patience
  while (!connection.vouchers.has(member.uniquecode)) {
    const left = end - Date.now()
    if (left <= 0 || connection.socket.readyState !== connection.socket.OPEN) return false
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, left)
      connection.onVoucher = () => {
        clearTimeout(timer)
        resolve()
      }
    })
  }
  return true
}

function report(error: unknown) {
  console.error('[school service]', error)
}

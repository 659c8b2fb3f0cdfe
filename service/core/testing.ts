import { afterEach, beforeEach, vi } from 'vitest'
import { WebSocket } from 'ws'
import { startService } from '../index.ts'
import { seedSchool } from '../school.ts'
import { PASSWORD } from '../seed/index.ts'
import { named } from './contacts.ts'
import type { Fields } from './fields.ts'
import { openSession } from './sessions.ts'

// eslint-disable-next-line @typescript-eslint/no-explicit-any -- tests read replies as a peer does
export type Json = any

interface Reply {
  status: number | string
  msg: string
  data: Json
  token?: string
  [field: string]: Json
}

const PATIENCE = 20_000

/**
 * Starts a new demo school for each test of a file.
 *
 *     const demo = useService() // or useService('2026-03-02 08:00')
 *     const office = await demo.connect('office')
 *     const { data, msg } = await demo.as('teacher').post('/Electronic.Repair/add', { title: '灯不亮' })
 *     expect(await office.hears('server')).toMatchObject({ type: 'Repair' })
 */
export function useService(time?: string) {
  const demo = new Demo()
  beforeEach(async () => {
    demo.running = await startService({ school: seedSchool(time) })
  })
  afterEach(() => demo.running.close())
  return demo
}

class Demo {
  running!: Awaited<ReturnType<typeof startService>>

  get school() {
    return this.running.service.school
  }

  /** Finds a member by account name or code. */
  member(account: string) {
    return named(this.school, account)
  }

  /** Sends requests with an account's token, or without signing in if none is given. */
  as(account = '') {
    return new Caller(this.running.url, account && this.tokenOf(account))
  }

  /** The system messages under 待处理, newest first. */
  async pending(account: string): Promise<Json[]> {
    return (await this.as(account).get('/Message/index', { msgstatus: 0 })).data.receive
  }

  /** Connects a device to the socket, and logs in if an account is given. */
  async connect(account = '') {
    const device = new Device(new WebSocket(this.running.socketUrl))
    await device.hears('hello')
    if (!account) return device
    await this.as(account).get('/Base/index', { clientid: device.id })
    device.send('login', { mid: this.member(account).uniquecode, clientid: device.id })
    await device.hears('login')
    return device
  }

  /** Signs in through the service and returns its reply. `as` doesn't need this. */
  signIn(nick: string, fields: Fields = {}) {
    const port = nick.startsWith('bureau') ? 'bureau' : 'school'
    return this.as().get('/Unit.Member/pwdLogin', { nick, pwd: PASSWORD, port, ...fields })
  }

  private tokenOf(account: string): string {
    return openSession(this.school, this.member(account)).token
  }
}

class Caller {
  constructor(
    private readonly url: string,
    readonly token: string,
  ) {}

  /** Arrays and objects are sent as JSON text. */
  get(path: string, params: Fields = {}): Promise<Reply> {
    const pairs = Object.entries(params)
      .filter(([, value]) => value !== undefined)
      .map(([name, value]) => [name, typeof value === 'object' ? JSON.stringify(value) : String(value)])
    return this.request(`${path}?${new URLSearchParams(pairs)}`)
  }

  post(path: string, fields: object = {}): Promise<Reply> {
    return this.request(path, { method: 'POST', body: JSON.stringify(fields) })
  }

  /** Uploads a file. The reply's `url` is its address. */
  upload(name: string, content: BlobPart, fields: Record<string, string> = {}): Promise<Reply> {
    const body = new FormData()
    body.append('file', new Blob([content]), name)
    for (const [field, value] of Object.entries(fields)) body.append(field, value)
    return this.request('/Base/upload', { method: 'POST', body })
  }

  private async request(path: string, init?: RequestInit): Promise<Reply> {
    const response = await fetch(`${this.url}/api${path}`, {
      ...init,
      headers: { authorization: this.token },
    })
    return response.json()
  }
}

class Device {
  readonly frames: { type: string; data: Json; fromclient: string }[] = []

  constructor(readonly socket: WebSocket) {
    socket.on('message', (raw) => this.frames.push(JSON.parse(String(raw))))
  }

  /** The connection's id. */
  get id(): string {
    return this.frames[0]?.fromclient ?? ''
  }

  send(type: string, data: unknown = {}) {
    this.socket.send(JSON.stringify({ type, data, from: 'phone' }))
  }

  /** Waits for the first (or `count`th) message of a type, and returns its data. */
  hears(type: string, count = 1): Promise<Json> {
    const frame = () => {
      const heard = this.dataOf(type)
      if (heard.length < count) throw new Error(`heard ${heard.length} of ${count} ${type}`)
      return heard[count - 1]
    }
    return vi.waitFor(frame, { timeout: PATIENCE, interval: 5 })
  }

  /**
   * The data of all messages of a type so far. It first waits for a reply, so an empty list proves that none were sent.
   */
  async heard(type: string): Promise<Json[]> {
    const answers = this.dataOf('online').length
    this.send('online', this.id)
    await this.hears('online', answers + 1)
    return this.dataOf(type)
  }

  private dataOf(type: string): Json[] {
    return this.frames.filter((frame) => frame.type === type).map(({ data }) => data)
  }
}

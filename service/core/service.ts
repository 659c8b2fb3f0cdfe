import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Duplex } from 'node:stream'
import { answerControl } from './control.ts'
import { allowOrigin } from './cors.ts'
import { Live } from './live.ts'
import type { Envelope } from './operation.ts'
import { answerPage, answerRest } from './rest.ts'
import { seedSchool } from '../school.ts'
import type { School } from '../school.ts'
import { Uploads } from './uploads.ts'

/** An answer that a test puts in an operation's place. */
export interface PlannedAnswer {
  /** anything but 200: the body goes out with that HTTP status */
  httpStatus?: number
  body: Partial<Envelope> | string
  /** how many calls get it; every call when left out */
  times?: number
}

/** The school service of development and tests: its state lives in memory. */
export class SchoolService {
  readonly live = new Live(() => this.school)
  readonly uploads = new Uploads(
    () => this.school.files,
    (key) => this.school.visitors.keys.has(key),
  )
  readonly planned = new Map<string, PlannedAnswer>()
  /** milliseconds that every answer waits */
  delay = 0
  /** hears of each operation that is refused, or isn't there */
  onRefusal?: (path: string, answer: Envelope) => void

  /** A school handed in goes on where it stood, as after a restart. */
  constructor(public school: School = seedSchool()) {}

  /** Answers what is addressed to the service; false leaves a request to the next one in line. */
  handle = (request: IncomingMessage, response: ServerResponse): boolean => {
    const url = new URL(request.url ?? '/', 'http://service')
    const isForApps = /^\/(api|uploads)\//.test(url.pathname)
    if (isForApps) allowOrigin(request, response)
    if (isForApps && request.method === 'OPTIONS') response.writeHead(204).end()
    else if (url.pathname.startsWith('/api/')) void answerRest(this, url, request, response)
    else if (/^\/(uploads|template)\//.test(url.pathname)) this.uploads.serve(url.pathname, request, response)
    else if (url.pathname.startsWith('/control/')) void answerControl(this, url, request, response)
    else return answerPage(this, url, request, response)
    return true
  }

  /** Opens the realtime socket; false leaves an upgrade to others. */
  upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer): boolean => {
    const isOurs = request.url?.split('?')[0] === '/socket'
    if (isOurs) this.live.accept(request, socket, head)
    return isOurs
  }

  /** Puts `reply` in an operation's place: `'GET /Unit.Member/getSchool'`. */
  answer(operation: string, reply: PlannedAnswer) {
    this.planned.set(operation, reply)
  }

  /** The first morning again. */
  reset() {
    this.school = seedSchool()
    this.planned.clear()
    this.delay = 0
    this.live.restore()
  }

  close() {
    this.live.close()
    this.uploads.close()
  }
}

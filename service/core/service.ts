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

/** A reply that a test uses in place of an operation's own. */
export interface PlannedAnswer {
  /** if it isn't 200, the body is sent with this HTTP status */
  httpStatus?: number
  body: Partial<Envelope> | string
  /** how many requests get it; all of them if missing */
  times?: number
}

/** The school's service for development and tests. All its data is in memory. */
export class SchoolService {
  readonly live = new Live(() => this.school)
  readonly uploads = new Uploads(
    () => this.school.files,
    (key) => this.school.visitors.keys.has(key),
  )
  readonly planned = new Map<string, PlannedAnswer>()
  /** in ms: delays every reply */
  delay = 0
  /** called for each request that is refused or isn't implemented */
  onRefusal?: (path: string, answer: Envelope) => void

  /** A given school continues from its current state, as after a restart. */
  constructor(public school: School = seedSchool()) {}

  /** Handles requests to the service. Returns false for others. */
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

  /** Handles connections to the socket. Returns false for others. */
  upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer): boolean => {
    const isOurs = request.url?.split('?')[0] === '/socket'
    if (isOurs) this.live.accept(request, socket, head)
    return isOurs
  }

  /** Replaces the reply to an operation, such as `'GET /Unit.Member/getSchool'`. */
  answer(operation: string, reply: PlannedAnswer) {
    this.planned.set(operation, reply)
  }

  /** Restarts with a new school. */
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

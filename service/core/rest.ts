/*
 * Answers the service's HTTP requests. An API request may be delayed, then gets a planned answer
 * if there is one, goes to the uploads, or has its fields read and passed to the operation
 * registered under its method and path. The session comes from the Authorization header, and a
 * request that names a `clientid` also confirms that member's login on the socket. Refusals by
 * operations travel in the JSON envelope with HTTP status 200, while unusable bodies and
 * unexpected errors change the HTTP status itself.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { setTimeout as wait } from 'node:timers/promises'
import { isRecord, text } from './fields.ts'
import type { Fields } from './fields.ts'
import { Done, Refusal, SignedIn, Verbatim } from './operation.ts'
import type { Envelope } from './operation.ts'
import { operations, pages } from './routes.ts'
import type { PlannedAnswer, SchoolService } from './service.ts'
import { isDue, renew, sessionOf } from './sessions.ts'

const MAX_BODY = 8 * 1024 * 1024
const RENEWED = '101'
const SIGN_IN_AGAIN = '102'
/**
 * These requests must branch off before `readBody`, because the upload receiver gets the request
 * with its body unread.
 */
export const UPLOADS = ['POST /Base/upload', 'POST /Base/uploadBykey']

export async function answerRest(
  service: SchoolService,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
) {
  // "POST /api/Base/upload" becomes "POST /Base/upload", the form of the keys in `UPLOADS` and
  // `operations`.
  const name = `${request.method} ${url.pathname.replace(/^\/api/, '')}`
  // The school's clock counts seconds, but `Date` takes milliseconds.
  response.setHeader('Date', new Date(service.school.clock.now() * 1000).toUTCString())
  try {
    if (service.delay) await wait(service.delay)
    const planned = takePlanned(service, name)
    if (planned) {
      request.resume()
      return reply(response, planned.body, planned.httpStatus)
    }
    const member = sessionOf(service.school, text(request.headers.authorization))?.member
    if (UPLOADS.includes(name)) {
      const { body, httpStatus } = await service.uploads.receive(request, Boolean(member && !member.guest))
      return reply(response, body, httpStatus)
    }
    const params = request.method === 'GET' ? Object.fromEntries(url.searchParams) : await readBody(request)
    const answer = await run(service, name, params, request)
    // The string codes '101' and '102' differ from 200 too, so `onRefusal` also hears of renewed
    // and missing sessions.
    if (answer.status !== 200) service.onRefusal?.(url.pathname, answer)
    reply(response, answer)
  } catch (error) {
    // It isn't the service's fault if the client has disconnected.
    if (request.destroyed && !request.complete) return
    if (error instanceof BadBody) return reply(response, { status: 400, msg: error.message }, 400)
    fail(response, name, error)
  }
}

/** Answers a request for a subject's HTML page. Returns false if there is none at this address. */
export function answerPage(
  { school, live }: SchoolService,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
): boolean {
  const name = `${request.method} ${url.pathname}`
  const page = pages.get(name)
  if (!page) return false
  request.resume()
  try {
    const html = page({
      params: Object.fromEntries(url.searchParams),
      school,
      live,
      origin: originOf(request),
    })
    response
      .writeHead(200, { 'Content-Type': 'text/html; charset=utf-8', 'Cache-Control': 'no-store' })
      .end(html)
  } catch (error) {
    if (error instanceof Refusal) reply(response, error.message, 400)
    else fail(response, name, error)
  }
  // True even after a refusal or an error, since a reply has been sent by then.
  return true
}

function fail(response: ServerResponse, name: string, error: unknown) {
  console.error(`[school service] ${name}`, error)
  reply(response, { status: 500, msg: '' }, 500)
}

/** The service's address as the caller knows it, who may speak HTTPS with a tunnel or web server in front of it. */
function originOf({ headers }: IncomingMessage): string {
  const protocol = text(headers['x-forwarded-proto']).startsWith('https') ? 'https' : 'http'
  return `${protocol}://${headers.host}`
}

/** Handles a request whose body was read, and returns the reply. */
export async function run(
  service: SchoolService,
  name: string,
  params: Fields,
  request: IncomingMessage,
): Promise<Envelope> {
  const { school, live } = service
  const operation = operations.get(name)
  if (!operation) return missing(name)
  const token = text(request.headers.authorization)
  const session = sessionOf(school, token)
  const member = session?.member
  const call = { params, school, live, origin: originOf(request), session }
  // This precedes the checks below, so even a request that is answered with `RENEWED` confirms a
  // login waiting on the socket.
  if (session) live.vouch(text(params.clientid), session)
  try {
    // These operations skip the checks for a session, its renewal and guests, so their `member`
    // can be undefined.
    if ('anyone' in operation) return envelope(service, params, await operation.anyone({ ...call, member }))
    if (!member) return { status: SIGN_IN_AGAIN, msg: '登录已失效，请重新登录' }
    if (isDue(session)) {
      renew(school, session)
      // The app stores the new token, and the user tries again.
      return { status: RENEWED, msg: '登录已更新，请重试', token: session.token }
    }
    if (member.guest) return { status: 403, msg: '游客无此功能' }
    const answer = envelope(service, params, await operation({ ...call, member }))
    // If the request still has the old token, the app missed the reply with the new one.
    return session.token === token ? answer : { ...answer, token: session.token }
  } catch (error) {
    if (error instanceof Refusal) return { status: error.status, msg: error.message }
    throw error
  }
}

function envelope({ live }: SchoolService, params: Fields, result: unknown): Envelope {
  if (result instanceof Verbatim) return result.envelope
  // The order matters: `beside` can replace `status`, but `msg` and `data` come later and win over
  // its fields.
  if (result instanceof Done) return { status: 200, ...result.beside, msg: result.msg, data: result.data }
  // Null and undefined become an empty string, while 0 and false stay as they are.
  if (!(result instanceof SignedIn)) return { status: 200, msg: '', data: result ?? '' }
  // `run` could only vouch for the session in the request's header, not for the one in this
  // result.
  live.vouch(text(params.clientid), result.session)
  return { status: 200, msg: '', data: result.data, token: result.session.token }
}

const named = new Set<string>()

function missing(name: string): Envelope {
  if (!named.has(name)) console.warn(`[school service] not there yet: ${name}`)
  named.add(name)
  return { status: 404, msg: '演示服务还没有这项功能' }
}

/**
 * An answer without `times` stays for good. With `times` 2, the first request leaves 1, and the
 * second reaches 0 and removes it, but still gets the answer.
 */
function takePlanned({ planned }: SchoolService, name: string): PlannedAnswer | undefined {
  const answer = planned.get(name)
  if (answer?.times === undefined) return answer
  answer.times -= 1
  if (answer.times <= 0) planned.delete(name)
  return answer
}

function reply(response: ServerResponse, body: Partial<Envelope> | string, httpStatus = 200) {
  const isText = typeof body === 'string'
  response.writeHead(httpStatus, {
    'Content-Type': isText ? 'text/plain; charset=utf-8' : 'application/json; charset=utf-8',
    'Cache-Control': 'no-store',
  })
  response.end(isText ? body : JSON.stringify(body))
}

class BadBody extends Error {}

export async function readBody(request: IncomingMessage): Promise<Fields> {
  const chunks: Buffer[] = []
  let size = 0
  // Reading goes on beyond the limit without storing more, so the client can finish sending before
  // it is refused. Exactly `MAX_BODY` bytes are still accepted.
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size <= MAX_BODY) chunks.push(chunk)
  }
  if (size > MAX_BODY) throw new BadBody('Too Large')
  if (size === 0) return {}
  try {
    // Joining the chunks before decoding keeps characters whole whose bytes were split between two
    // chunks.
    const body: unknown = JSON.parse(Buffer.concat(chunks).toString())
    if (isRecord(body)) return body
  } catch {
    // answered below
  }
  throw new BadBody('Not a JSON record')
}

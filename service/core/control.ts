/*
 * Lets a POST to /control/NAME change the running service. The rest of the path picks an entry
 * from a table of actions, and the body, read as fields, becomes its argument. Unknown names and
 * other methods get 404, requests from elsewhere 403, both before the body is read. An action that
 * returns gives an empty 204; anything thrown while reading or acting becomes a 400 with the error
 * as its text.
 */
import type { IncomingMessage, ServerResponse } from 'node:http'
import { isRecord, list, text, whole } from './fields.ts'
import type { Fields } from './fields.ts'
import type { FrameType } from './live.ts'
import { readBody } from './rest.ts'
import type { SchoolService } from './service.ts'

/**
 * An IPv4 client of an IPv6 socket appears as, for example, ::ffff:127.0.0.1.
 */
const LOOPBACK = /^(::1|(::ffff:)?127\.\d+\.\d+\.\d+)$/
const LOCAL_HOST = /^(localhost|127\.0\.0\.1|\[::1\])(:\d+)?$/

/** What tests and developers can do to the running service: POST /control/NAME with a JSON object. */
const actions: Record<string, (service: SchoolService, fields: Fields) => void> = {
  reset: (service) => service.reset(),
  drop: (service) => service.live.drop(),
  delay: (service, { ms }) => {
    service.delay = whole(ms)
  },
  clock: (service, { time }) => service.school.clock.set(text(time)),
  // Without `times` the key is left out, not passed as undefined.
  answer: (service, { operation, httpStatus, body, times }) => {
    service.answer(text(operation), {
      body: isRecord(body) ? body : text(body),
      httpStatus: whole(httpStatus, 200),
      ...(times !== undefined && { times: whole(times, 1) }),
    })
  },
  tell: (service, { members, type, data }) => service.live.tell(list(members), text(type) as FrameType, data),
}

export async function answerControl(
  service: SchoolService,
  url: URL,
  request: IncomingMessage,
  response: ServerResponse,
) {
  const action = actions[url.pathname.replace('/control/', '')]
  if (request.method !== 'POST' || !action) return response.writeHead(404).end()
  if (!isLocal(request)) return response.writeHead(403).end()
  try {
    action(service, await readBody(request))
    response.writeHead(204).end()
  } catch (error) {
    response.writeHead(400).end(String(error))
  }
}

/** Only allows requests from this machine, and none from web pages, which send their origin or another host name. */
function isLocal({ socket, headers }: IncomingMessage): boolean {
  // A missing address or host becomes an empty text, which neither pattern matches, so the request
  // is refused.
  return LOOPBACK.test(socket.remoteAddress ?? '') && LOCAL_HOST.test(headers.host ?? '') && !headers.origin
}

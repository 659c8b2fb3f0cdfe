import type { IncomingMessage, ServerResponse } from 'node:http'

const APPS_ON_THIS_MACHINE = /^(https?|capacitor):\/\/(localhost|127\.0\.0\.1)(:\d+)?$/

/** Allows requests from the native shell and from test pages, which have another origin. */
export function allowOrigin(request: IncomingMessage, response: ServerResponse) {
  // Set it for all requests: a picture cached for an `<img>` must not be reused for a download that needs these
  // headers.
  response.setHeader('Vary', 'Origin')
  const origin = request.headers.origin
  if (!origin || !APPS_ON_THIS_MACHINE.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Headers', 'authorization, content-type, range')
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST')
  response.setHeader('Access-Control-Expose-Headers', 'accept-ranges, content-range, date')
}

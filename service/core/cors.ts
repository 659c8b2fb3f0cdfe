import type { IncomingMessage, ServerResponse } from 'node:http'

const APPS_ON_THIS_MACHINE = /^(https?|capacitor):\/\/(localhost|127\.0\.0\.1)(:\d+)?$/

/** The native shell and test pages have an origin of their own. */
export function allowOrigin(request: IncomingMessage, response: ServerResponse) {
  // Also without an origin: a picture cached for an <img> must not answer a later download.
  response.setHeader('Vary', 'Origin')
  const origin = request.headers.origin
  if (!origin || !APPS_ON_THIS_MACHINE.test(origin)) return
  response.setHeader('Access-Control-Allow-Origin', origin)
  response.setHeader('Access-Control-Allow-Headers', 'authorization, content-type, range')
  response.setHeader('Access-Control-Allow-Methods', 'GET, POST')
  response.setHeader('Access-Control-Expose-Headers', 'accept-ranges, content-range, date')
}

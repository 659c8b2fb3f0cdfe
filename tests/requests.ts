import type { Window } from 'happy-dom'
import { afterEach, expect } from 'vitest'

/** Where a test starts a school of its own. Files and data have no host. */
const ALLOWED_HOSTS = ['127.0.0.1', '']

const unanswered: string[] = []

function refuse(url: string) {
  if (ALLOWED_HOSTS.includes(new URL(url).hostname)) return
  unanswered.push(url)
  throw new TypeError(`No test answers ${url}`)
}

// Files that test plain functions run without a browser.
if ('happyDOM' in globalThis) {
  const { settings } = (window as unknown as Window).happyDOM
  settings.fetch.interceptor = { beforeAsyncRequest: async ({ request }) => refuse(request.url) }

  globalThis.WebSocket = class extends WebSocket {
    constructor(url: string | URL, protocols?: string | string[]) {
      refuse(String(url))
      super(url, protocols)
    }
  }
}

// A request that no test answers would reach whatever runs at the page's address.
afterEach(() => expect(unanswered.splice(0), 'unanswered requests').toEqual([]))

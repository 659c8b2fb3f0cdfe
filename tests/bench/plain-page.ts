import type { Browser } from 'playwright-core'
import { allowNotifications, PHONE } from '../browser.ts'

interface Answer {
  id: number
  result: { result?: { value?: unknown }; exceptionDetails?: object }
}

/** A page of a phone's size that Playwright doesn't know. */
export interface PlainPage {
  send(method: string, params?: object): Promise<Answer['result']>
  /** Opens an address. `prepare` runs in the page before its own scripts. */
  open(url: string, prepare: () => void): Promise<void>
  /** Runs a function in the page, and returns its result, or what that resolves to. */
  run<T, Given extends unknown[]>(work: (...given: Given) => T, ...given: Given): Promise<Awaited<T>>
  close(): Promise<void>
}

/**
 * Opens a page past Playwright, for exact times: Playwright copies every reply on the page's own thread, which blocks
 * it for a second if the reply is long.
 */
export async function plainPage(browser: Browser): Promise<PlainPage> {
  const session = await browser.newBrowserCDPSession()
  const { browserContextId } = await session.send('Target.createBrowserContext')
  const { targetId } = await session.send('Target.createTarget', {
    url: 'about:blank',
    browserContextId,
    ...PHONE.viewport,
  })
  const { sessionId } = await session.send('Target.attachToTarget', { targetId, flatten: false })
  const waiting = new Map<number, (result: Answer['result']) => void>()
  session.on('Target.receivedMessageFromTarget', ({ message }) => {
    const { id, result }: Answer = JSON.parse(message)
    waiting.get(id)?.(result)
    waiting.delete(id)
  })
  let last = 0
  const send: PlainPage['send'] = async (method, params = {}) => {
    const id = ++last
    const answered = new Promise<Answer['result']>((resolve) => waiting.set(id, resolve))
    await session.send('Target.sendMessageToTarget', {
      sessionId,
      message: JSON.stringify({ id, method, params }),
    })
    return answered
  }
  return {
    send,
    async open(url, prepare) {
      await send('Page.enable')
      const source = `(${allowNotifications})(); (${prepare})()`
      await send('Page.addScriptToEvaluateOnNewDocument', { source })
      await send('Page.navigate', { url })
    },
    async run(work, ...given) {
      const expression = `(${work})(...${JSON.stringify(given)})`
      const reply = await send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true })
      if (reply.exceptionDetails) throw new Error(JSON.stringify(reply.exceptionDetails))
      return reply.result?.value as never
    },
    async close() {
      await session.send('Target.disposeBrowserContext', { browserContextId })
      await session.detach()
    },
  }
}

import { clock, type Timer } from '../clock'

export type HeaderRecord = Record<string, string>

/** The outcome of a request: a complete reply with its `statusCode`, or the reason why there is none. */
export interface NetReply {
  statusCode?: number
  data?: unknown
  header?: HeaderRecord
  /** 'request:ok', or 'request:fail' and the reason. */
  errMsg: string
}

export interface DownloadReply extends NetReply {
  /** The whole file, if the status is 200. */
  blob?: Blob
}

export interface Transfer<T> {
  /** The outcome. This promise never rejects. */
  done: Promise<T>
  abort(): void
}

const DEFAULT_TIMEOUT = 60000
/** With a longer delay, a browser's timer would fire immediately. */
const LONGEST_TIMEOUT = 2 ** 31 - 1

function failure(reason: unknown): NetReply {
  const text = reason instanceof Error ? reason.message : String(reason)
  return { errMsg: `request:fail ${text}` }
}

interface Exchange {
  signal: AbortSignal
  /** Restarts the time-out, whenever data was transferred. */
  alive(): void
}

/** Returns the reply, or a failure after a time-out or an abort, even if `work` never finishes. */
export function exchange(
  timeout: number | undefined,
  work: (exchange: Exchange) => Promise<DownloadReply>,
): Transfer<DownloadReply> {
  const limit = timeout && timeout > 0 ? Math.min(timeout, LONGEST_TIMEOUT) : DEFAULT_TIMEOUT
  const controller = new AbortController()
  const { signal } = controller
  let timer: Timer | undefined
  let settle: (reply: DownloadReply) => void
  const done = new Promise<DownloadReply>((resolve) => (settle = resolve))

  const finish = (reply: DownloadReply) => {
    clock.clearTimeout(timer)
    settle(reply)
  }
  const stop = (reason: string) => {
    finish(failure(reason))
    controller.abort()
  }
  const alive = () => {
    clock.clearTimeout(timer)
    if (!signal.aborted) timer = clock.setTimeout(() => stop('timeout'), limit)
  }
  alive()
  work({ signal, alive }).then(finish, (error) => finish(failure(error)))
  return { done, abort: () => stop('abort') }
}

/**
 * For requests that may be repeated before the reply arrives, such as a search: only the last one's reply counts.
 *
 *   data: () => ({ latest: latestOnly() }),
 *
 *   const reply = await this.latest(this.$fn.api.getClasses({ name }))
 *   if (!reply) return
 *
 * Requests that replace each other share one; a load of several requests passes each of them through it.
 */
import { onScopeDispose } from 'vue'

/** The reply is undefined when it is stale: a newer request went out, `drop` was called, or the page has closed. */
export function latestOnly() {
  let latest: Promise<unknown> | undefined
  const replyOf = async <Reply>(request: Promise<Reply>): Promise<Reply | undefined> => {
    latest = request
    const reply = await request
    return latest === request ? reply : undefined
  }
  const drop = () => void (latest = undefined)
  onScopeDispose(drop, true)
  return Object.assign(replyOf, { drop })
}

// Built-ins that the app and its libraries use, but iOS 15 or Chromium 92 lack. Loaded by pages and workers.
import 'core-js/modules/es.array.at'
import 'core-js/modules/es.array.find-last'
import 'core-js/modules/es.array.find-last-index'
import 'core-js/modules/es.array.to-reversed'
import 'core-js/modules/es.array.to-sorted'
import 'core-js/modules/es.array.to-spliced'
import 'core-js/modules/es.array.with'
import 'core-js/modules/es.object.has-own'
import 'core-js/modules/es.string.at-alternative'
import 'core-js/modules/es.typed-array.at'
import 'core-js/modules/web.structured-clone'

// Without `reason`, a signal can't tell a timeout from a cancellation, so `abort` is wrapped to
// record it.
if (!Reflect.has(AbortSignal.prototype, 'reason')) {
  const { abort } = AbortController.prototype
  AbortController.prototype.abort = function (
    reason = new DOMException('The operation was aborted', 'AbortError'),
  ) {
    // Set before the real `abort`, which runs the signal's listeners synchronously; they may
    // already read the reason. A second `abort` keeps the first reason.
    if (!this.signal.aborted) Object.assign(this.signal, { reason })
    abort.call(this)
  }
}

AbortSignal.prototype.throwIfAborted ??= function (this: AbortSignal) {
  if (this.aborted) throw this.reason
}

AbortSignal.timeout ??= (ms) => {
  const controller = new AbortController()
  // Relies on the wrapper above where `reason` is lacking: callers recognise a timeout by the name
  // `TimeoutError`.
  setTimeout(() => controller.abort(new DOMException('The operation timed out', 'TimeoutError')), ms)
  return controller.signal
}

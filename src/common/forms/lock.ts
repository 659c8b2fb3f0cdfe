/**
 * Locks a form until its request has an outcome, as what is typed meanwhile wouldn't be sent. Whoever leaves the form and
 * opens it again before that finds it locked, too.
 */
import { unsentOf, type Draft } from './draft'

/** Whether the requests that are running succeed, by form. */
export const running = new Map<string, Promise<boolean>>()

/** A page that is about to close `stays` locked. */
export function lock({ item, kept }: Draft, outcome: Promise<boolean>, stays: boolean): void {
  running.set(item, outcome)
  kept.isLocked = true
  void outcome.then((isDone) => {
    if (running.get(item) === outcome) running.delete(item)
    kept.isLocked = stays && isDone
  })
}

/** For a form that was just opened. A request of the record that a panel showed before doesn't lock this one. */
export async function lockOpened(draft: Draft, former?: Draft): Promise<void> {
  const { form, item, kept, options } = draft
  const outcome = running.get(item)
  if (!outcome) {
    if (former && former.item !== item) form.isSending = false
    return
  }
  const { notice } = kept
  kept.notice = undefined
  kept.isLocked = form.isSending = true
  const isDone = await outcome
  if (unsentOf(form) !== draft) return
  kept.isLocked = form.isSending = false
  if (!isDone) kept.notice = notice
  // An editor shows what was saved: later changes count from there.
  else if (options.stored) draft.settle(draft.read())
  else draft.empty()
}

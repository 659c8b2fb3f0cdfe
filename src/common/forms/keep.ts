/**
 * Keeps what was typed, uploaded or chosen in a form until it is sent, and restores it when the form is opened again.
 *
 * Forms use it through `openForm` (see `form.ts`). Call it directly where there is nothing to send, or no form: a chat's
 * draft, a comment box, a page that hands its values back to an editor.
 *
 *   keepUnsent(this, ['formData', 'annexList'], { about: [id], stored: Boolean(id) })
 *
 * Call it when the fields have their start values: the defaults, or the stored record. Changes are kept for a week. When
 * they are restored, the page or panel says so, with a button that takes them out again. A panel calls it just before it
 * opens, with a word of its own in `about`, such as ['reply', row.id]. Forms that parents fill in for a child add the
 * child's code.
 */
import { onBeforeUnmount } from 'vue'
import { removeKept } from '@/kit/kept/kept'
import { currentMember } from '@/lib/http'
import { toText } from '@/lib/utils'
import { device } from '@/runtime/device'
import { pages } from '@/runtime/pages'
import type { Loose } from '@/store'
import { Draft, drafts, pageOf, type Form } from './draft'
import { removeOldEntries } from './entry'
import { lockOpened } from './lock'
import { typedItem } from './typed-items'
import type { MergeOptions } from './versions'

export { pageOf, unsentOf } from './draft'

export interface KeepOptions extends MergeOptions {
  /** Identifies the record among others of its kind, by its id or the child's code. */
  about?: (Loose | undefined)[]
  /** Fields that this form doesn't change. */
  omit?: string[]
  /** Fields that must never be stored on the phone, such as an ID number. */
  secret?: string[]
  /** Paths of fields that the form doesn't show. They are restored without a notice. */
  hidden?: string[]
  /** Paths of the fields that say whom the text is about, such as "formData.memcode". They are kept with the text. */
  whose?: string[]
  /** Labels of the fields, by path, where the form's rows don't tell them. */
  names?: Record<string, string>
  /**
   * Whether the start values come from a stored record, which others may change. Choices alone are then given up when
   * the user goes back.
   */
  stored?: boolean
  /** What the text replies to or judges, such as the letter or the homework. */
  answers?: unknown
  /** Called after unsent changes were restored, immediately or later, to update what depends on them. */
  onRestored?: () => unknown
}

/** Without passwords, which no form keeps. */
const TEXT_FIELDS =
  'textarea, [contenteditable], input:not([type=checkbox], [type=radio], [type=range], [type=file], [type=password])'

/** Closed forms of pages that are still open, such as those in the rows of a list. */
const gone = new WeakMap<object, Map<string, Draft>>()

function start(): void {
  const onTouch = ({ type, target }: Event) => {
    const isTyping = type === 'input' && target instanceof Element && target.matches(TEXT_FIELDS)
    drafts.forEach((draft) => draft.onTouch(pages.current(), isTyping))
  }
  for (const type of ['pointerdown', 'keydown', 'input']) addEventListener(type, onTouch, { capture: true })
  device.onBackground(() => drafts.forEach((draft) => draft.flush()))
  removeOldEntries()
}

function forget(form: Form): void {
  const page = pageOf(form)
  const draft = drafts.get(form)
  draft?.end(page?.isLeft)
  if (page && draft && !draft.kept.panel) gone.set(page, (gone.get(page) ?? new Map()).set(draft.item, draft))
  drafts.delete(form)
  removeKept(form)
}

let isStarted = false

export function keepUnsent<Part extends Form, Field extends keyof Part & string>(
  form: Part,
  fields: Field[],
  options: KeepOptions = {},
): void {
  if (!isStarted) start()
  isStarted = true
  const page = pageOf(form)
  const member = currentMember()
  const item = typedItem(member, page?.route ?? '', ...(options.about ?? []).map(toText))
  const former = drafts.get(form)
  // To show another record is to leave this one.
  former?.end(former.item !== item)
  if (!former) onBeforeUnmount(() => forget(form), form.$)
  const earlier = former ?? (page && gone.get(page)?.get(item))
  const draft = new Draft(form, fields, options, member, item, earlier)
  drafts.set(form, draft)
  void lockOpened(draft, former)
}

/*
 * Sorts out the loose arguments of the app's dialog calls, fills in default texts and times, and
 * hands one options object to `feedback`, which does the showing. Toasts return at once and run
 * their callback from a timer, while the other dialogs return promises and reject with a plain
 * text if there is nothing to show.
 */
import { clock } from '@/runtime/clock'
import {
  feedback,
  type ActionSheetOptions,
  type ModalOptions,
  type ModalResult,
  type ToastOptions,
} from '@/runtime/feedback'
import { check, empty, toNumber, toText } from '../utils'

const TOAST_TIME = 3000
const TOAST_TIME_OTHERWISE = 1500

type Callback = () => void

export interface ToastForm extends Partial<Omit<ToastOptions, 'title'>> {
  title?: unknown
  /** Called when the toast has disappeared. */
  callback?: Callback
}

function isForm(value: unknown): value is ToastForm {
  return check(value, 'object')
}

/**
 * The first matching form wins. Only a form passed as `title` can bring its own duration; one
 * passed second gets TOAST_TIME, and its title is replaced too.
 */
function toastForm(
  title: unknown,
  second: unknown,
  callback: Callback | undefined,
  options: ToastForm,
): ToastForm {
  if (isForm(title)) return { duration: TOAST_TIME, ...title }
  if (typeof second === 'function') return { title, duration: TOAST_TIME, callback: () => second() }
  if (isForm(second)) return { ...second, title, duration: TOAST_TIME }
  return { ...options, title, duration: toNumber(second ?? TOAST_TIME), callback }
}

/** Shows a toast. Nothing is shown for an empty title, so a reply's message can be passed without a check. */
export function toast(form: ToastForm): void
export function toast(title: unknown, second?: number | Callback | ToastForm): void
export function toast(title: unknown, duration: number, callback?: Callback, options?: ToastForm): void
export function toast(title: unknown, second?: unknown, third?: Callback, options: ToastForm = {}): void {
  const { callback, title: text, duration, ...look } = toastForm(title, second, third, options)
  // This also skips the callback, so nothing that must happen may depend on it.
  if (empty(text)) return
  // A duration of 0 ends up here as 1500 ms, whereas an omitted one is already 3000.
  const time = toNumber(duration) || TOAST_TIME_OTHERWISE
  feedback.toast({ ...look, title: toText(text), duration: time })
  if (callback) clock.setTimeout(callback, time)
}

/** Shows a loading indicator, which can hide by itself after this time in ms. */
export async function loading(
  title = '',
  mask: boolean | number = true,
  hideAfter = 0,
): Promise<{ errMsg: string }> {
  // A number in second place is the time: `loading('', 2000)` keeps the mask and hides after 2000
  // ms.
  if (typeof mask === 'number') return loading(title, true, mask)
  feedback.loading({ title: empty(title) ? '加载中...' : title, mask, duration: hideAfter })
  return { errMsg: 'showLoading:ok' }
}

export async function modal(
  title = '',
  content: string | ModalOptions = '',
  options: ModalOptions = {},
): Promise<ModalResult> {
  // If the text is empty, keep the one in the options.
  if (content) Object.assign(options, typeof content === 'string' ? { content } : content)
  // Must come before the default title is filled in, or it could never apply.
  if (empty(title) && empty(options.content)) throw 'title and content empty'
  // The title argument or its default replaces any `options.title`, and the caller's object is
  // changed.
  return feedback.modal(Object.assign(options, { title: empty(title) ? '确认提醒' : title }))
}

export async function showActionSheet(
  itemList: string[] = [],
  options: Partial<ActionSheetOptions> = {},
): Promise<{ tapIndex: number }> {
  if (empty(itemList)) throw 'itemList is empty'
  return feedback.actionSheet(Object.assign(options, { itemList }))
}

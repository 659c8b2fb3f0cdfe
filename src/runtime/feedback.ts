import { createApp, markRaw, watch, type Component } from 'vue'
import { clock, type Timer } from './clock'
import { board, type DialogAnswer, type ModalLook, type SheetLook, type ToastLook } from './feedback/board'
import FeedbackHost from './feedback/FeedbackHost.vue'
import { keepUncovered } from './focus'
import { pages } from './pages'

export interface ToastOptions extends Partial<Omit<ToastLook, 'place'>> {
  title: string
  duration?: number
}

interface LoadingOptions {
  title?: string
  /** Blocks taps on the page below. */
  mask?: boolean
  /** Hides this indicator after this time, in ms. A newer one stays. */
  duration?: number
  /** For what the app waits for rather than a page: the indicator stays when another page opens. */
  ofApp?: boolean
}

export interface ModalOptions extends Partial<Omit<ModalLook, 'kind'>> {
  /** Cancels the dialog, for example when its question no longer applies. */
  signal?: AbortSignal
  /** For questions of the app rather than of a page: the dialog stays open when another page opens. */
  ofApp?: boolean
}

export interface ModalResult {
  errMsg: string
  confirm: boolean
  cancel: boolean
  /** The text entered, if the modal is editable and was confirmed. */
  content?: string
}

export type ActionSheetOptions = Partial<Omit<SheetLook, 'kind'>> & { itemList: string[] }

export interface LongPressActions {
  itemList: string[]
  itemColor?: string
  success?(result: { index: number; tapIndex: number }): void
  fail?(error: { errMsg: string }): void
}

export interface PreviewOptions {
  urls: string[]
  /** Position or address of the picture to start with. */
  current?: number | string
  longPressActions?: LongPressActions
}

const TOAST_TIME = 1500
const NEWS_TIME = 3000

let hostPlace: HTMLElement | undefined
let toastTimer: Timer | undefined
let newsTimer: Timer | undefined
let loadingTimer: Timer | undefined
let stopLoadingWatch = () => {}
let lastDialog = 0
let stopDialogClose = () => {}
let stopPreviewClose = () => {}
/** The picture viewer, loaded when the first picture is opened. */
let viewer: Component | undefined
let previewActions: LongPressActions | undefined
let usualPreviewActions: LongPressActions | undefined

/** Mounts the component that shows dialogs and toasts, with the first of them. */
function needHost(): void {
  if (hostPlace?.isConnected) return
  hostPlace = document.body.appendChild(document.createElement('div'))
  keepUncovered(hostPlace)
  createApp(FeedbackHost, { onAnswer: answer, onClosePreview: closePreview, onPress: pressPicture }).mount(
    hostPlace,
  )
}

function toast({ title, icon = 'none', duration = TOAST_TIME, mask = false, isReason }: ToastOptions): void {
  needHost()
  clock.clearTimeout(toastTimer)
  board.toast = { title, icon, mask, isReason }
  if (board.dialogs.length) raiseToast()
  toastTimer = clock.setTimeout(hideToast, duration)
}

/** Says what the open page doesn't know of. Its own toasts don't replace this, nor does this replace them. */
function news(title: string, duration = NEWS_TIME): void {
  needHost()
  clock.clearTimeout(newsTimer)
  board.news = { title, icon: 'none', mask: false, place: 'high' }
  newsTimer = clock.setTimeout(() => (board.news = undefined), duration)
}

/**
 * Makes room for a button in the middle of the page that loads something again. A toast that says why that failed is
 * closed, and its text returned, to be shown with the button; any other moves down.
 */
function takeReason(): string | undefined {
  const { toast } = board
  if (toast) toast.place ??= 'low'
  if (!toast?.isReason) return undefined
  hideToast()
  return toast.title
}

/** Moves the open toast to the top, so that it doesn't cover a dialog. */
function raiseToast(): void {
  if (board.toast) board.toast.place = 'high'
}

function hideToast(): void {
  clock.clearTimeout(toastTimer)
  board.toast = undefined
}

/** Returns a function that hides this indicator. A newer one stays, such as that of a page opened meanwhile. */
function loading({ title = '', mask = false, duration = 0, ofApp = false }: LoadingOptions = {}): () => void {
  needHost()
  hideLoading()
  board.loading = { title, mask }
  const own = board.loading
  if (duration > 0) loadingTimer = clock.setTimeout(hideLoading, duration)
  // Immediately, as a watcher that began while the page was created ends together with it.
  if (!ofApp) stopLoadingWatch = watch(() => pages.current(), hideLoading, { flush: 'sync' })
  return () => {
    if (board.loading === own) hideLoading()
  }
}

function hideLoading(): void {
  clock.clearTimeout(loadingTimer)
  stopLoadingWatch()
  board.loading = undefined
}

function ask(
  look: ModalLook | SheetLook,
  { signal, ofApp }: Pick<ModalOptions, 'signal' | 'ofApp'> = {},
): Promise<DialogAnswer> {
  needHost()
  return new Promise((settle) => {
    const id = ++lastDialog
    board.dialogs.push({ ...look, id, ofApp, settle })
    if (board.dialogs.length === 1) openFirstDialog()
    signal?.addEventListener('abort', () => withdraw(id))
  })
}

/** Cancels a dialog, even if it is still waiting behind another one. */
function withdraw(id: number): void {
  const place = board.dialogs.findIndex((dialog) => dialog.id === id)
  if (place > 0) board.dialogs.splice(place, 1)[0].settle({ chosen: -1 })
  else answer(id, { chosen: -1 })
}

function openFirstDialog(): void {
  const first = board.dialogs[0]
  if (!first) return
  raiseToast()
  stopDialogClose = pages.onClose(() => answer(first.id, { chosen: -1 }), first.ofApp ? 'app' : true)
}

/** Closes a dialog with its answer. Ignores a second tap on one that is already closing. */
function answer(id: number, given: DialogAnswer): void {
  if (board.dialogs[0]?.id !== id) return
  const settled = board.dialogs.shift()
  stopDialogClose()
  openFirstDialog()
  settled?.settle(given)
}

async function modal({
  title = '',
  content = '',
  showCancel = true,
  cancelText = '取消',
  confirmText = '确定',
  editable = false,
  placeholderText = '',
  signal,
  ofApp,
  ...colors
}: ModalOptions): Promise<ModalResult> {
  const texts = { title, content, cancelText, confirmText, placeholderText }
  const { chosen, text } = await ask(
    { kind: 'modal', ...texts, showCancel, editable, ...colors },
    { signal, ofApp },
  )
  const confirm = chosen >= 0
  return {
    errMsg: 'showModal:ok',
    confirm,
    cancel: !confirm,
    ...(editable && confirm && { content: text }),
  }
}

async function actionSheet(options: ActionSheetOptions): Promise<{ errMsg: string; tapIndex: number }> {
  const { chosen } = await ask({ kind: 'sheet', title: '', ...options })
  if (chosen < 0) throw { errMsg: 'showActionSheet:fail cancel' }
  return { errMsg: 'showActionSheet:ok', tapIndex: chosen }
}

/** Sets the default actions for a long press on a picture. Without any, the browser's own menu opens. */
function setPreviewActions(actions?: LongPressActions): void {
  usualPreviewActions = actions
}

/**
 * Loads what a tap should open. Returns undefined if the user has opened another page meanwhile, even if they came
 * back.
 */
async function loadHere<Loaded>(load: () => Promise<Loaded>): Promise<Loaded | undefined> {
  let isHere = true
  const leave = () => (isHere = false)
  const stopWatch = watch(() => pages.current(), leave, { flush: 'sync' })
  const hide = loading({ title: '加载中...' })
  try {
    const loaded = await load()
    return isHere ? loaded : undefined
  } catch (error) {
    if (isHere) throw error
    return undefined
  } finally {
    stopWatch()
    hide()
  }
}

async function loadViewer(): Promise<Component | undefined> {
  const loaded = await loadHere(() => import('./feedback/ImageViewer.vue')).catch(() => {
    throw { errMsg: 'previewImage:fail viewer not loaded' }
  })
  return loaded && (viewer = markRaw(loaded.default))
}

async function previewImage(options: PreviewOptions): Promise<{ errMsg: string }> {
  const { urls, current = 0, longPressActions = usualPreviewActions } = options
  if (!urls.length) throw { errMsg: 'previewImage:fail no picture' }
  const shownBy = viewer ?? (await loadViewer())
  if (!shownBy) return { errMsg: 'previewImage:cancel' }
  needHost()
  closePreview()
  const start = typeof current === 'number' ? current : urls.indexOf(current)
  previewActions = longPressActions
  board.preview = {
    viewer: shownBy,
    urls,
    start: Math.min(Math.max(start, 0), urls.length - 1),
    ownMenu: Boolean(longPressActions),
  }
  stopPreviewClose = pages.onClose(closePreview, true)
  return { errMsg: 'previewImage:ok' }
}

function closePreview(): void {
  if (!board.preview) return
  board.preview = undefined
  stopPreviewClose()
}

async function pressPicture(index: number): Promise<void> {
  const actions = previewActions
  if (!actions?.itemList.length) return
  const { itemList, itemColor } = actions
  const { chosen } = await ask({ kind: 'sheet', title: '', itemList, itemColor })
  if (chosen < 0) actions.fail?.({ errMsg: 'previewImage:fail cancel' })
  else actions.success?.({ index, tapIndex: chosen })
}

export const feedback = {
  toast,
  news,
  takeReason,
  hideToast,
  loading,
  hideLoading,
  loadHere,
  modal,
  actionSheet,
  previewImage,
  closePreview,
  setPreviewActions,
}

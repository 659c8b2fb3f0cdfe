import { reactive, type Component } from 'vue'

/** The toasts and dialogs that are open. `feedback` changes them, and the host component shows them. */
interface Board {
  toast?: ToastLook
  /** How a request ended whose page the user has left. */
  news?: ToastLook
  loading?: LoadingLook
  /** Only the first one is visible. The others follow when it is closed. */
  dialogs: Dialog[]
  preview?: PreviewLook
}

export interface ToastLook {
  title: string
  icon: 'none' | 'success' | 'error' | 'loading'
  mask: boolean
  /** Whether it says why something failed to load. */
  isReason?: boolean
  /** Away from the middle of the screen: above an open dialog, or below a button. */
  place?: 'high' | 'low'
}

interface LoadingLook {
  title: string
  mask: boolean
}

export interface ModalLook {
  kind: 'modal'
  title: string
  /** The dialog's text or, with `editable`, the initial text of its field. */
  content: string
  showCancel: boolean
  cancelText: string
  confirmText: string
  cancelColor?: string
  confirmColor?: string
  editable: boolean
  placeholderText: string
}

export interface SheetLook {
  kind: 'sheet'
  title: string
  /** What the choice is about, below the title. */
  content?: string
  cancelText?: string
  itemList: string[]
  itemColor?: string
}

export interface DialogAnswer {
  /** The position of the chosen item: 0 for a modal's confirm button, -1 if cancelled. */
  chosen: number
  text?: string
}

type Dialog = (ModalLook | SheetLook) & {
  id: number
  /** Whether the question is the app's rather than a page's. */
  ofApp?: boolean
  settle(answer: DialogAnswer): void
}

interface PreviewLook {
  /** Loaded with the first picture, not with the app. */
  viewer: Component
  urls: string[]
  start: number
  /** Whether to suppress the browser's own menu on a long press. */
  ownMenu: boolean
}

export const board: Board = reactive({ dialogs: [] })

import { reactive, type Component } from 'vue'

/** What is on show; `feedback` writes it, the host component draws it. */
interface Board {
  toast?: ToastLook
  loading?: LoadingLook
  /** Only the first is visible, the others wait for their turn. */
  dialogs: Dialog[]
  preview?: PreviewLook
}

export interface ToastLook {
  title: string
  icon: 'none' | 'success' | 'error' | 'loading'
  mask: boolean
}

interface LoadingLook {
  title: string
  mask: boolean
}

export interface ModalLook {
  kind: 'modal'
  title: string
  /** With `editable` the text that the field starts with. */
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
  itemList: string[]
  itemColor?: string
}

export interface DialogAnswer {
  /** Position of the chosen item, 0 for a modal's confirm button, -1 for none. */
  chosen: number
  text?: string
}

type Dialog = (ModalLook | SheetLook) & {
  id: number
  /** The app asks, and not a page. */
  ofApp?: boolean
  settle(answer: DialogAnswer): void
}

interface PreviewLook {
  /** Loaded with the first picture, not with the app. */
  viewer: Component
  urls: string[]
  start: number
  /** The browser's menu on a long press stays away. */
  ownMenu: boolean
}

export const board: Board = reactive({ dialogs: [] })

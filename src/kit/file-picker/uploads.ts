import { inject, onUnmounted, shallowReactive, type InjectionKey } from 'vue'
import { pageKey } from '@/runtime/pages/page'
import type { FormPanel } from '../kept/kept'

/** Provided by panels, since closing one also removes the file pickers inside. */
export const panelKey: InjectionKey<FormPanel> = Symbol('panel')

/** All file pickers. `owners` are the page and the panel that contain each one. */
const pickers = shallowReactive(new Set<{ owners: object[]; isUploading(): boolean; hasFailed(): boolean }>())

/** Called when a picker is created, so that its page can wait for it before sending a form. */
export function reportUploads(isUploading: () => boolean, hasFailed = () => false): void {
  const owners = [inject(pageKey, undefined), inject(panelKey, undefined)].filter(
    (owner) => owner !== undefined,
  )
  if (!owners.length) return
  const picker = { owners, isUploading, hasFailed }
  pickers.add(picker)
  onUnmounted(() => pickers.delete(picker))
}

export function hasFailedUploads(owner: object): boolean {
  return [...pickers].some((picker) => picker.owners.includes(owner) && picker.hasFailed())
}

export function hasUploads(owner: object): boolean {
  return [...pickers].some((picker) => picker.owners.includes(owner) && picker.isUploading())
}

import { inject, onUnmounted, type InjectionKey } from 'vue'
import { pageKey } from '@/runtime/pages/page'

/** Provided by panels, since closing one also removes the file pickers inside. */
export const panelKey: InjectionKey<object> = Symbol('panel')

/** All file pickers. `owners` are the page and the panel that contain each one. */
const pickers = new Set<{ owners: object[]; isUploading(): boolean; hasFailed(): boolean }>()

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

import { inject, onUnmounted } from 'vue'
import { pageKey } from '@/runtime/pages/page'

const pickers = new Set<{ page: object; isUploading(): boolean; hasFailed(): boolean }>()

/** Called when a picker is created, so that its page can wait for it before sending a form. */
export function reportUploads(isUploading: () => boolean, hasFailed = () => false): void {
  const page = inject(pageKey, undefined)
  if (!page) return
  const picker = { page, isUploading, hasFailed }
  pickers.add(picker)
  onUnmounted(() => pickers.delete(picker))
}

export function hasFailedUploads(page: object): boolean {
  return [...pickers].some((picker) => picker.page === page && picker.hasFailed())
}

export function hasUploads(page: object): boolean {
  return [...pickers].some((picker) => picker.page === page && picker.isUploading())
}

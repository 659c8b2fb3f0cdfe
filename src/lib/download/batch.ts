import { ScreenList } from '../screen-list'
import { toast } from '../uniapi/dialogs'
import { check, type Row } from '../utils'
import { download, type DownloadOptions } from './start'
import type { DownloadFailure, DownloadRecord } from './transfer'

export interface DownloadItem extends Row {
  url: string
  /** In percent; -1 if it failed. */
  progress?: number
  path?: string
  tempFilePath?: string
  poster?: string
  msg?: string
}

type Items = string | Partial<DownloadItem> | Partial<DownloadItem>[]

/** The items that have an address, without duplicates, or a text that says what is wrong. */
function itemsOf(items?: Items | null): DownloadItem[] | string {
  if (!items || (Array.isArray(items) && !items.length)) return '没有下载数据'
  const list = typeof items === 'string' ? items.split(',').map((url) => ({ url })) : [items].flat()
  if (!list.every((item) => check(item, 'object'))) return '下载数据格式不正确'
  const usable = new Map(list.flatMap((item) => (item.url ? [[item.url, { ...item, url: item.url }]] : [])))
  return usable.size ? [...usable.values()] : '确保url指向下载路径'
}

function posterOf(url: string): { poster?: string } {
  return url.endsWith('.mp4') ? { poster: `/uploads/screenshot/${url.split('/').pop()}-1.jpg` } : {}
}

/**
 * Downloads several files in turn, and keeps the list with its progress in a field of the screen: call it as
 * `downloadAll.call(this, …)`. The screen's `downabort` stops it after the current file.
 */
export function downloadAll(
  this: object,
  items?: Items | null,
  options: DownloadOptions = {},
  field = 'downFileArr',
  onProgress?: (event: DownloadRecord, index: number) => void,
  onDone?: (result: DownloadRecord, index: number) => void,
  onFail?: (error: DownloadFailure, index: number) => void,
): void {
  const wanted = itemsOf(items)
  if (typeof wanted === 'string') return toast(wanted)
  const list = new ScreenList<DownloadItem>(this, field, 'url')
  const fresh = wanted.filter((item) => !list.has(item))
  if (!fresh.length) return
  list.write([...list.read(), ...fresh])

  const finish = (item: DownloadItem, result: DownloadRecord) => {
    const { path, tempFilePath } = result
    const changes = { progress: 100, path, tempFilePath, ...posterOf(item.url) }
    list.change(item, changes, (_, index) => onDone?.(result, index))
  }
  const fail = (item: DownloadItem, failure: DownloadFailure) => {
    const changes = { progress: -1, msg: failure.message || '下载失败' }
    list.change(item, changes, (_, index) => onFail?.(failure, index))
  }
  const track = (item: DownloadItem, event: DownloadRecord) => {
    item.progress = Math.max(item.progress ?? 0, event.progress)
    list.change(item, { progress: item.progress }, (_, index) => onProgress?.(event, index))
  }
  const fetchAll = async () => {
    for (const [place, item] of fresh.entries()) {
      if (place && Reflect.get(this, 'downabort')) return
      const isComplete = item.progress === 100 || item.path
      // Only report the end of the last item, from which a screen knows that all files are complete.
      if (isComplete && item !== fresh.at(-1)) continue
      await download(item.url, { ...options }, (event) => track(item, event)).then(
        (result) => finish(item, result),
        (failure: DownloadFailure) => fail(item, failure),
      )
    }
  }
  Reflect.set(this, 'downabort', false)
  void fetchAll()
}

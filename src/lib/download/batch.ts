import { download, type DownloadOptions } from './start'
import { toast } from '../uniapi'
import { check, parse, type Row } from '../utils'
import type { DownloadFailure, DownloadRecord } from './transfer'

export interface DownloadItem extends Row {
  url: string
  /** 0 to 100; -1 failed. */
  progress?: number
  path?: string
  tempFilePath?: string
  poster?: string
  msg?: string
}

type Items = string | Partial<DownloadItem> | Partial<DownloadItem>[]

/** The items with an address; a text instead says what is wrong. */
function itemsOf(items?: Items | null): DownloadItem[] | string {
  if (!items || (Array.isArray(items) && !items.length)) return '没有下载数据'
  const list = typeof items === 'string' ? items.split(',').map((url) => ({ url })) : [items].flat()
  if (!list.every((item) => check(item, 'object'))) return '下载数据格式不正确'
  const usable = list.flatMap((item) => (item.url ? [{ ...item, url: item.url }] : []))
  return usable.length ? usable : '确保url指向下载路径'
}

function posterOf(url: string): { poster?: string } {
  return url.endsWith('.mp4') ? { poster: `/uploads/screenshot/${url.split('/').pop()}-1.jpg` } : {}
}

/**
 * Called on a screen (`downloadAll.call(this, …)`): downloads one item after the other and keeps them, with their
 * progress, in a field of the screen. Its `downabort` stops the run after the item that is on its way.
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
  const list = parse<DownloadItem[]>(Reflect.get(this, field), [])
  const start = list.length
  for (const item of wanted) if (!list.some(({ url }) => url === item.url)) list.push(item)
  if (list.length === start) return

  const update = (index: number, changes: Partial<DownloadItem>) => {
    Object.assign(list[index], changes)
    Reflect.set(this, field, parse(list, []))
  }
  const track = (event: DownloadRecord, index: number) => {
    update(index, { progress: Math.max(list[index].progress ?? 0, event.progress) })
    onProgress?.(event, index)
  }
  const finish = (result: DownloadRecord, index: number) => {
    const { path, tempFilePath } = result
    update(index, { progress: 100, path, tempFilePath, ...posterOf(list[index].url) })
    onDone?.(result, index)
  }
  const fail = (error: DownloadFailure, index: number) => {
    update(index, { progress: -1, msg: error.message || '下载失败' })
    onFail?.(error, index)
  }
  const run = async () => {
    for (let index = start; index < list.length; index++) {
      if (index > start && Reflect.get(this, 'downabort')) return
      const { url, progress, path } = list[index]
      if (progress === 100 || path) continue
      await download(url, { ...options }, (event) => track(event, index)).then(
        (result) => finish(result, index),
        (error: DownloadFailure) => fail(error, index),
      )
    }
  }
  Reflect.set(this, 'downabort', false)
  update(start, {})
  void run()
}

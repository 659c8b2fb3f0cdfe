import { late } from '@/runtime/late'
import { run } from '../gates'
import { ScreenList } from '../screen-list'
import { toast } from '../uniapi/dialogs'
import { check, empty, type Row } from '../utils'
import { FAILED } from './form'
import type { UploadOptions } from './options'

const { upload } = late(() => import('../later'))

export interface UploadItem extends Row {
  path: string
  name?: string
  /** A local picture for a video. */
  poster?: string
  /** In percent; -1 if it failed. */
  progress?: number
  /** Why it failed. */
  msg?: string
  /** The address on the service. */
  url?: string
}

type Given = Partial<UploadItem> & { tempFilePath?: string; thumbTempFilePath?: string }
type OnItem = (item: UploadItem, index: number) => void

function itemOf({ tempFilePath, thumbTempFilePath, ...item }: Given): UploadItem {
  const poster = thumbTempFilePath ? { poster: thumbTempFilePath } : {}
  return { ...item, ...poster, path: item.path || tempFilePath || '' }
}

/** The items that have a path, without duplicates, or a text that says what is wrong. */
function itemsOf(given?: string | Given | Given[] | null): UploadItem[] | string {
  if (empty(given)) return '没有上传数据'
  const list = typeof given === 'string' ? given.split(',').map((path) => ({ path })) : [given].flat()
  if (!list.every((item) => check(item, 'object'))) return '上传数据格式不正确'
  const items = new Map(list.map(itemOf).map((item) => [item.path, item]))
  items.delete('')
  return items.size ? [...items.values()] : 'path is empty'
}

/**
 * Uploads several files in turn, and keeps the list with its progress in a field of the screen: call it as
 * `uploadAll.call(this, …)`. The screen's `upabort` stops it after the current file. Failed files can be passed again.
 * At the end, `onDone` is called with the whole list and true.
 */
export function uploadAll(
  this: object,
  given?: string | Given | Given[] | null,
  options: UploadOptions & { replace?: boolean } = {},
  field = 'uploadFileArr',
  onProgress?: OnItem,
  onDone?: (item: UploadItem | UploadItem[], index: number | true) => void,
  onFail?: OnItem,
): void {
  const wanted = itemsOf(given)
  if (typeof wanted === 'string') return toast(wanted)
  const list = new ScreenList<UploadItem>(this, field, 'path')
  const standing = options.replace ? [] : list.read()
  const isNew = ({ path }: UploadItem) => !standing.some((item) => item.path === path)
  const isDue = (item: UploadItem) =>
    !item.url && (isNew(item) || standing.some(({ path, progress }) => path === item.path && progress === -1))
  list.write([...standing, ...wanted.filter(isNew)])
  if (!options.url) return toast('没有上传url')

  const send = async (item: UploadItem) => {
    if (!list.change(item, { progress: 0, msg: '' })) return
    try {
      const { data } = await upload(item.path, options, ({ progress }) =>
        list.change(item, { progress }, onProgress),
      )
      if (!data.url) throw FAILED
      list.change(item, { ...data, progress: 100, msg: '' }, onDone)
    } catch (error) {
      list.change(item, { progress: -1, msg: typeof error === 'string' ? error : FAILED }, onFail)
    }
  }
  const sendAll = async () => {
    for (const item of wanted.filter(isDue)) {
      if (Reflect.get(this, 'upabort')) return
      await send(item)
    }
    const done = list.read()
    run(() => onDone?.(done, true))
    list.write(done)
  }
  Reflect.set(this, 'upabort', false)
  void sendAll()
}

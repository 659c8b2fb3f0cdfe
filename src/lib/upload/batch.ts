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
  /** Local picture of a video. */
  poster?: string
  /** 0 to 100; -1 failed. */
  progress?: number
  /** Why it failed. */
  msg?: string
  /** Where the service keeps it. */
  url?: string
}

type Given = Partial<UploadItem> & { tempFilePath?: string; thumbTempFilePath?: string }
type OnItem = (item: UploadItem, index: number) => void

function itemOf({ tempFilePath, thumbTempFilePath, ...item }: Given): UploadItem {
  const poster = thumbTempFilePath ? { poster: thumbTempFilePath } : {}
  return { ...item, ...poster, path: item.path || tempFilePath || '' }
}

/** The items with a path, each once; a text instead says what is wrong. */
function itemsOf(given?: string | Given | Given[] | null): UploadItem[] | string {
  if (empty(given)) return '没有上传数据'
  const list = typeof given === 'string' ? given.split(',').map((path) => ({ path })) : [given].flat()
  if (!list.every((item) => check(item, 'object'))) return '上传数据格式不正确'
  const items = new Map(list.map(itemOf).map((item) => [item.path, item]))
  items.delete('')
  return items.size ? [...items.values()] : 'path is empty'
}

/**
 * Called on a screen (`uploadAll.call(this, …)`): sends one file after the other and keeps them, with their progress,
 * in a field of the screen. `upabort` stops the run after the file that is on its way. A file that failed may be given
 * again. At the end `onDone` gets the whole list and true.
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

import { files } from '@/runtime/files'
import { transfers } from '@/runtime/net/transfers'

export interface DownloadRecord {
  taskId: number
  url: string
  name: string
  /** 3 while data arrives, 4 when the file is complete. */
  state: number
  /** In percent, with two decimals; 0 while the size isn't known. */
  progress: number
  size: number
  totalSize: number
  totalBytesExpectedToWrite: number
  downloadedSize: number
  totalBytesWritten: number
  /** The path in the app's folders, such as "_downloads/download/a.pdf". */
  tempFilePath: string
  /** The absolute path on the phone. */
  path: string
  statusCode: number
  message: string
  errMsg: string
}

export interface DownloadFailure extends Partial<DownloadRecord> {
  message: string
}

/** Return false to cancel the download, or -1 to cancel it and let the caller start again. */
export type OnProgress = (record: DownloadRecord) => unknown

export interface Task {
  id: number
  url: string
  abort(): void
}

const ARRIVING = 3
const COMPLETE = 4

export const GIVEN_UP = '放弃下载'
const START_AGAIN = '重新下载'

const FAILURES: Record<number, string> = {
  400: '请求错误',
  401: '未授权访问',
  403: '没有下载权限',
  404: '文件不存在',
  408: '请求超时',
  410: '文件已失效',
  429: '操作太频繁',
  500: '服务器错误',
  502: '请稍等服务恢复',
  503: '服务暂不可用',
  504: '服务器响应超时',
}

let lastTask = 0

function failureText(status = 0): string {
  if (!status) return '请检查网络是否正常'
  return FAILURES[status] ?? `未知错误（状态码：${status}）`
}

function recordOf(url: string, path: string, received: number, total: number): DownloadRecord {
  return {
    taskId: 0,
    url,
    name: path.slice(path.lastIndexOf('/') + 1),
    state: ARRIVING,
    progress: total > 0 ? Math.round((received / total) * 10000) / 100 : 0,
    size: total,
    totalSize: total,
    totalBytesExpectedToWrite: total,
    downloadedSize: received,
    totalBytesWritten: received,
    tempFilePath: path,
    path: files.absolute(path),
    statusCode: 200,
    message: '',
    errMsg: '',
  }
}

/** The progress record of a complete file of this size in bytes. */
export function completeRecord(url: string, path: string, size: number): DownloadRecord {
  return { ...recordOf(url, path, size, size), state: COMPLETE, progress: 100 }
}

/**
 * Downloads an address to a path. An existing file is only replaced once everything has arrived. Several downloads can
 * run at once.
 */
export async function systemDownload(
  url: string,
  fileName: string,
  onProgress?: OnProgress,
  onTask?: (task: Task) => void,
  header?: Record<string, string>,
): Promise<DownloadRecord> {
  await files.ready()
  const path = files.resolve(fileName)
  const taskId = ++lastTask
  let stopped = ''
  let latest = recordOf(url, path, 0, 0)

  const transfer = transfers.download({ url, header }, ({ received = 0, total }) => {
    latest = { ...recordOf(url, path, received, total), taskId }
    const answer = onProgress?.(latest)
    if (answer === false) stop(GIVEN_UP)
    if (answer === -1) stop(START_AGAIN)
  })
  const stop = (reason: string) => {
    stopped ||= reason
    transfer.abort()
  }
  const fail = (statusCode: number, message: string): DownloadFailure => ({
    ...latest,
    taskId,
    statusCode,
    message,
    errMsg: message,
  })
  onTask?.({ id: taskId, url, abort: () => stop(GIVEN_UP) })

  const { blob, statusCode = 0 } = await transfer.done
  if (stopped || !blob) throw fail(statusCode, stopped || failureText(statusCode))
  await files.write(path, blob).catch(() => {
    throw fail(statusCode, '文件保存失败')
  })
  const record = { ...completeRecord(url, path, blob.size), taskId }
  onProgress?.(record)
  return record
}

/*
 * Sends a file through the native uploader, with credentials that the service issues for it.
 * `sendToStore` makes the local checks first, then asks for the credentials, gives the uploader a
 * readable path, follows its reports and finally tells the service the address. Each stage throws
 * or rejects with a text, which ends the whole upload. The credential request is kept and used
 * again for the last report.
 */
import { files } from '@/runtime/files'
import { net } from '@/runtime/net'
import { plugins, type ObjectStoreUploader, type StoreReport } from '@/runtime/plugins'
import { getFileName, toAbsolutePath } from '../file'
import { check, empty, parse, toNumber, toText, type Row } from '../utils'
import { FAILED, TIMEOUT } from './form'
import type { OnUploadProgress, Shipment, UploadProgress, UploadResult } from './options'

const CREDENTIALS = '/api/Base/getObsTempAK'

/** Required fields of the credentials, with the message if one is missing. The first missing one is reported. */
const NEEDED: [field: string, lack: string][] = [
  ['endpoint', '入口不存在'],
  ['bucket', '桶不存在'],
  ['access', 'AK不存在'],
  ['secret', 'SK不存在'],
  ['securitytoken', 'STS token不存在'],
]

interface CredentialRequest {
  url: string
  header?: Record<string, string>
  data: Row
  timeout?: number
}

export function needUploader(): ObjectStoreUploader {
  const uploader = plugins.objectStoreUploader()
  if (!uploader) throw '不支持:未引入原生ObjectStoreUploader'
  return uploader
}

function requestFor({ name, options }: Shipment): CredentialRequest {
  const [domain] = /^https?:\/\/[^/?#]+/i.exec(options.url) ?? []
  if (!domain) throw 'url is error'
  const parts = getFileName(name)
  if (!parts || !parts.length) throw '不合法文件'
  if (!parts[2]) throw '没有扩展名'
  const { token = CREDENTIALS, header, formData, timeout = TIMEOUT } = options
  const url = token.startsWith('http') ? token : `${domain}/${token.replace(/^\/+/, '')}`
  return { url, header, data: { ...formData }, timeout }
}

/**
 * The emptiness check must come before the type check, so that null is reported as empty data and
 * a text as wrong data.
 */
async function askCredentials(request: CredentialRequest): Promise<Row> {
  const { statusCode, data } = await net.request(request)
  if (!statusCode) throw '请求失败'
  const body = parse<Row>(data, {})
  if (statusCode !== 200 || !data) throw toText(body.msg) || '请求密钥错误'
  if (empty(body.data)) throw '请求密钥失败:数据为空'
  if (!check(body.data, 'object')) throw '请求密钥失败:数据错误'
  return body.data
}

function stored(url: string): UploadResult {
  return { statusCode: 200, data: { status: 200, url } }
}

/** Runs `work` with a path that the uploader can read. A picked file has none, so it is copied for that time. */
async function withPlace<T>({ file, path, name }: Shipment, work: (place: string) => Promise<T>): Promise<T> {
  const own = toAbsolutePath(path)
  if (own) return work(own)
  const { path: passing } = await files.write(`_doc/apptemp/${Date.now()}/${name}`, file)
  try {
    // Without `await`, the `finally` block would remove the copy while the uploader still reads
    // it.
    return await work(files.absolute(passing))
  } finally {
    // Removes the directory made for this copy, not just the file. A failure here is swallowed, so
    // that it can't replace the outcome of `work`.
    await files.remove(passing.slice(0, passing.lastIndexOf('/'))).catch(() => undefined)
  }
}

/** Passes on the uploader's progress. Resolves when the file is stored. */
function followed(
  start: (onReport: (report: StoreReport | null) => void) => Promise<unknown>,
  onProgress?: OnUploadProgress,
): Promise<unknown> {
  // One object serves all reports, so the id from a report with code 2 is still there in later
  // progress events.
  const event: UploadProgress = { progress: 0, totalBytesSent: 0, totalBytesExpectedToSend: 0 }
  return new Promise((resolve, reject) => {
    const onReport = (report: StoreReport | null) => {
      // A null report counts as a failure without a message.
      const { code, data, msg } = report ?? { code: -1 }
      if (code === 0) return resolve(data)
      if (code === -1) return reject(msg || FAILED)
      if (code === 2) event.uploadId = data
      else {
        const { percent, transferredBytes, totalBytes } = parse<Row>(data, {})
        event.progress = toNumber(percent)
        event.totalBytesSent = toNumber(transferredBytes)
        event.totalBytesExpectedToSend = toNumber(totalBytes)
      }
      onProgress?.(event)
    }
    // The uploader's own promise matters only if it rejects. Success has to come as a report with
    // code 0.
    start(onReport).catch(reject)
  })
}

/** Uploads a file to the school's object store, if the native shell has an uploader for it. Rejects with a text. */
export async function sendToStore(shipment: Shipment, onProgress?: OnUploadProgress): Promise<UploadResult> {
  const uploader = needUploader()
  const request = requestFor(shipment)
  const credentials = await askCredentials(request)
  // The service already has this file.
  if (credentials.url && !credentials.endpoint) return stored(toText(credentials.url))
  const lack = NEEDED.find(([field]) => empty(credentials[field]))
  if (lack) throw `请求密钥失败:${lack[1]}`

  const text = (field: string) => toText(credentials[field])
  const objectKey = text('url')
  const location = await withPlace(shipment, (filePath) =>
    followed(
      (onReport) =>
        uploader.upload(
          {
            endPoint: text('endpoint'),
            bucket: text('bucket'),
            accessKey: text('access'),
            secretKey: text('secret'),
            sessionToken: text('securitytoken'),
            objectKey,
            filePath,
          },
          onReport,
        ),
      onProgress,
    ),
  )
  // With the key "x/y.jpg" and no `cloud`, this gives "/obs/x/y.jpg". Without a key, the address
  // is what the uploader reported with code 0.
  const url = objectKey ? `/${text('cloud') || 'obs'}/${objectKey.replace(/^\//, '')}` : toText(location)
  // Without an address, nobody could find the file again.
  if (!url) throw FAILED
  // Not awaited, so the caller gets the result without waiting for this report.
  void net.request({ ...request, data: { ...request.data, fileurl: url } })
  return stored(url)
}

import { clock, type Timer } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import type { NetReply } from '@/runtime/net'
import { transfers } from '@/runtime/net/transfers'
import { state } from '@/store'
import { isFileType } from '../file'
import { currentMember, isExpired, renewSession, succeeded } from '../http'
import { check, parse, toText, type Row } from '../utils'
import type { OnUploadProgress, Shipment, UploadOptions, UploadReply, UploadResult } from './options'

export const TIMEOUT = 180000
export const FAILED = '上传失败'
/** Thrown if the progress callback wants to restart the upload. */
export const START_AGAIN = Symbol('start again')

/** Parts of the service's error messages, with the texts to show for them. */
const REFUSALS: [part: string, text: string][] = [
  ['Too Large', '文件大小超过限制'],
  ['File type not supported', '不支持该类型上传'],
]

/** From this percentage on, everything is sent and the service is processing the video. */
const NEARLY_DONE = 99
const HIDE_DELAY = 100
let transcoding = 0
let hiding: Timer | undefined

function showTranscoding(): void {
  clock.clearTimeout(hiding)
  transcoding++
  feedback.loading({ title: '正在转码' })
}

/** Hides the indicator, unless another video is still being processed. */
function hideTranscoding(): void {
  transcoding--
  if (!transcoding) hiding = clock.setTimeout(feedback.hideLoading, HIDE_DELAY)
}

function posterOf(reply: UploadReply, poster: UploadOptions['poster'] = true): Partial<UploadReply> {
  if (!poster || !/\.mp4$/i.test(reply.url)) return {}
  if (typeof poster === 'function') return { poster: poster(reply) || '' }
  return { poster: `/uploads/screenshot/${reply.url.split('/').pop()}-1.jpg` }
}

function isReply(body: Row): body is UploadReply {
  return succeeded(body) && typeof body.url === 'string' && body.url !== ''
}

/** Whether the reply is a web page, such as a hotel network's sign-in page: then nothing was stored. */
const isPage = (text: string) => /^\s*<(!doctype|html)/i.test(text)

function judge({ statusCode, data, errMsg }: NetReply, poster: UploadOptions['poster']): UploadResult {
  const text = toText(data)
  if (statusCode !== 200) throw REFUSALS.find(([part]) => text.includes(part))?.[1] ?? FAILED
  if (!text || isPage(text)) throw FAILED
  const body = parse<unknown>(text, {})
  // The reply of another kind of service is returned as it is.
  if (!check(body, 'object') || !('status' in body)) return { statusCode, data, errMsg } as UploadResult
  if (!isReply(body)) throw (!succeeded(body) && toText(body.msg)) || FAILED
  return { statusCode, data: { ...body, progress: 100, ...posterOf(body, poster) } }
}

/** Whether the upload failed because of an expired token, and there is a new one by now. */
async function hasNewToken({ data }: NetReply, options: UploadOptions, member: string): Promise<boolean> {
  if (!isExpired(parse<unknown>(data, {}))) return false
  if ((await renewSession(options.header?.Authorization, member)) !== 'done') return false
  options.header = { ...options.header, Authorization: state.vuex_user.token ?? '' }
  return true
}

/** Sends the file as a form, the default way. */
export async function sendForm(
  { file, name, options }: Shipment,
  onProgress?: OnUploadProgress,
): Promise<UploadResult | typeof START_AGAIN> {
  const member = currentMember()
  const { url, header, formData, poster, timeout = TIMEOUT } = options
  const isVideo = isFileType(name, 'video')
  let waits = false
  let again = false
  const transfer = transfers.upload(
    { url, header, formData, timeout, name: options.name || 'file', file, fileName: name },
    ({ progress, sent = 0, total }) => {
      if (isVideo && !waits && progress >= NEARLY_DONE) {
        waits = true
        showTranscoding()
      }
      const wish = onProgress?.({ progress, totalBytesSent: sent, totalBytesExpectedToSend: total })
      again = wish === -1
      if (again || wish === false) transfer.abort()
    },
  )
  const reply = await transfer.done
  if (waits) hideTranscoding()
  return again || (await hasNewToken(reply, options, member)) ? START_AGAIN : judge(reply, poster)
}

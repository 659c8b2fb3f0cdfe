import { device } from '@/runtime/device'
import { files } from '@/runtime/files'
import { media, type VideoFacts } from '@/runtime/media'
import { permissions } from '@/runtime/permissions'
import { $native } from '../native'
import {
  allowed,
  answered,
  recordOf,
  resultOf,
  settleSource,
  whileShowing,
  type PickedFile,
  type PickOptions,
  type PickResult,
  type Source,
} from './options'
import { chooseFileWeb } from './web'

const MOST_PICTURES = 9
/** Seconds. */
const LONGEST_VIDEO = 300

/** A refusal doesn't stop anybody: the chooser then says itself what it can't do. */
async function pickFrom(
  options: PickOptions,
  kind: 'image' | 'video',
  multiple: boolean,
): Promise<PickedFile[]> {
  const isCamera = options.sourceType?.[0] === 'camera'
  // A browser's chooser opens the camera by itself: no leave is needed, and the question would turn the camera on.
  if (device.isNative && !options.success)
    await (isCamera ? $native.judgePermission('camera') : $native.offerPermission('album'))
  const facing = options.camera === 'front' ? 'user' : 'environment'
  const picked = await media.pick({
    accept: `${kind}/*`,
    multiple: multiple && !isCamera,
    capture: isCamera ? facing : undefined,
  })
  return picked.map((file) => recordOf(file, kind))
}

function wantsSmall({ sizeType }: PickOptions): boolean {
  return sizeType?.length === 1 && sizeType[0] === 'compressed'
}

/** What can't be made smaller is sent as it is. */
async function smaller(file: PickedFile, compress: (path: string) => Promise<{ tempFilePath: string }>) {
  const path = await compress(file.path).then(
    ({ tempFilePath }) => tempFilePath,
    () => file.path,
  )
  if (path === file.path) return file
  const name = file.name.replace(/\.\w+$/, '') + path.slice(path.lastIndexOf('.'))
  return { ...file, path, name, size: (await files.blobOf(path)).size }
}

async function smallerPictures(pictures: PickedFile[]): Promise<PickedFile[]> {
  const result = []
  for (const picture of pictures) {
    // Of a moving picture only the first frame would be left.
    const isMoving = /\.gif$/i.test(picture.name)
    result.push(isMoving ? picture : await smaller(picture, media.compressImage))
  }
  return result
}

/** A phone's own camera does this by itself only when its own app is used. */
function keepInAlbum([file, another]: PickedFile[], { album, sourceType }: PickOptions): void {
  if (!album || another || sourceType?.[0] !== 'camera' || !device.isNative) return
  // Saving would ask for the permission once more.
  if (permissions.state('files') !== 'granted') return
  void files.saveToAlbum(file.path).catch(() => undefined)
}

async function takePictures(options: PickOptions): Promise<PickResult> {
  const picked = await pickFrom(options, 'image', Number(options.count) !== 1)
  const pictures = wantsSmall(options)
    ? await whileShowing('正在处理图片', () => smallerPictures(picked))
    : picked
  const kept = allowed(pictures, options)
  keepInAlbum(kept, options)
  return resultOf(kept, options)
}

/** Photos from the album, or one from the camera. */
export function chooseImage(
  options: PickOptions = {},
  domain = '',
  source: Source = '',
): Promise<PickResult> {
  const { camera = 'back', count = MOST_PICTURES } = options
  Object.assign(options, {
    type: 'image',
    mediaType: ['image'],
    camera,
    count: Number(count) || MOST_PICTURES,
  })
  settleSource(options, source)
  if (source === 'webview') return chooseFileWeb(options, domain)
  return answered(options, takePictures(options))
}

async function takeVideo(options: PickOptions): Promise<PickResult> {
  const [picked] = await pickFrom(options, 'video', false)
  const video = wantsSmall(options)
    ? await whileShowing('正在压缩视频', (onProgress) =>
        smaller(picked, (path) => media.compressVideo(path, { onProgress })),
      )
    : picked
  const [kept] = allowed([video], { ...options, count: 1 })
  keepInAlbum([kept], options)
  const { duration, width, height } = await media
    .videoInfo(kept.path)
    .catch(() => ({}) as Partial<VideoFacts>)
  return resultOf([{ ...kept, duration, width, height }], options)
}

/** One video, with its length and size. */
export function chooseVideo(
  options: PickOptions = {},
  domain = '',
  source: Source = '',
): Promise<PickResult> {
  const { camera = 'back', maxDuration = LONGEST_VIDEO } = options
  Object.assign(options, { type: 'video', mediaType: ['video'], camera, maxDuration })
  settleSource(options, source)
  if (source === 'webview') return chooseFileWeb(options, domain)
  return answered(options, takeVideo(options))
}

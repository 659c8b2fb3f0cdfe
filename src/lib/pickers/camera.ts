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
/** In seconds. */
const LONGEST_VIDEO = 300

/** Opens the chooser. A refused permission doesn't stop it, as the chooser itself says what isn't possible. */
async function pickFrom(
  options: PickOptions,
  kind: 'image' | 'video',
  multiple: boolean,
): Promise<PickedFile[]> {
  const isCamera = options.sourceType?.[0] === 'camera'
  // In a browser, the chooser opens the camera itself. Asking for the permission here would switch the camera on.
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

/** Compresses a file, or returns the original if that fails. */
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
    // Compressing an animation would only keep its first frame.
    const isMoving = /\.gif$/i.test(picture.name)
    result.push(isMoving ? picture : await smaller(picture, media.compressImage))
  }
  return result
}

/** Saves a new photo or video to the album, which the phone's camera only does if it is opened as an app. */
function keepInAlbum([file, another]: PickedFile[], { album, sourceType }: PickOptions): void {
  if (!album || another || sourceType?.[0] !== 'camera' || !device.isNative) return
  // Without the permission, saving would ask for it.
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

/** Lets the user choose photos from the album, or take one. */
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

/** Lets the user choose or record one video. Returns its length and size, too. */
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

/*
 * Turns a picker's properties into a call of one chooser. The kind found by `choiceOf` goes into
 * `chooserOptions`, which stores it as `type`, and `openChooser` selects the function by that
 * type. Nothing is remembered between calls, so the caller passes in how many files still fit.
 */
import { $base } from '@/config/base'
import { chooseAudio, chooseFile, chooseImage, chooseMedia, chooseVideo } from '@/lib/pickers'
import type { PickOptions, PickResult, Source } from '@/lib/pickers/options'
import { split } from '@/lib/text'
import { clone } from '@/lib/utils'

const CHOOSERS: Record<string, typeof chooseFile> = {
  image: chooseImage,
  video: chooseVideo,
  audio: chooseAudio,
  mix: chooseMedia,
}
/** The values of `compressed` that apply to only one chooser. */
const COMPRESSED_NAMES: Record<string, string> = { image: 'image', video: 'video', mix: 'media' }
/**
 * "file" is missing on purpose of the search in `choiceOf`: it names no particular kind, so an
 * earlier name or `type` decides.
 */
const CHOICES = ['image', 'video', 'audio', 'mix', 'document', 'compress', 'all']

export interface ChooserWishes {
  type: string
  chooseConfig: PickOptions
  compressed: boolean | string
  camera: string
  maxsize: number | string
  webview: boolean
}

/** The kind of files to choose. If several are given, the last one counts, except "file". */
export function choiceOf({ type, chooseConfig }: ChooserWishes, kind: string): string {
  const { mediaType = [], type: wanted = '' } = chooseConfig
  // In rising priority. With the media type "video" and the kind "image", the result is "image";
  // with the kind "file", it is "video".
  const named = [mediaType.length === 1 ? mediaType[0] : '', wanted, kind]
  return named.findLast((name) => CHOICES.includes(name)) ?? type
}

/** Creates the options for a chooser. They must be a new object, because choosers change it. */
export function chooserOptions(
  wishes: ChooserWishes,
  choice: string,
  source: Source,
  room: number,
): PickOptions {
  const options = clone(wishes.chooseConfig)
  const { compressed, camera, maxsize, webview } = wishes
  const isCompressed = compressed === true || compressed === COMPRESSED_NAMES[choice]
  const sizeType = options.sizeType ?? [isCompressed ? 'compressed' : 'original']
  // NaN without a count, which fails both comparisons below, so `room` applies. With room for 5, a
  // count of 3 gives 3 and a count of 9 gives 5.
  const most = Number(options.count)
  return {
    ...options,
    count: most > 1 && most < room ? most : room,
    type: choice,
    sizeType,
    compressed: sizeType.length === 1 ? sizeType[0] === 'compressed' : isCompressed,
    camera,
    maxsize,
    album: true,
    ...(options.extension && !webview && { extension: split(options.extension) }),
    ...(source && { sourceType: [source] }),
  }
}

export function openChooser(
  options: PickOptions,
  source: Source,
  domain: string | null,
): Promise<PickResult> {
  // "document", "compress" and "all" have no entry and go to the general chooser.
  const choose = CHOOSERS[options.type ?? ''] ?? chooseFile
  return choose(options, domain || $base.baseUrl, source)
}

/*
 * Lets the user choose documents, sounds or mixed media, and hands photos and videos to the camera
 * choosers. With the source "webview", the choice goes to the web chooser instead. Everything else
 * ends in `pickDocuments`, which picks, filters and wraps the files. The choosers write the type
 * and other settled values into the caller's own `options`, and the later steps read them from
 * there.
 */
import { media } from '@/runtime/media'
import { plugins } from '@/runtime/plugins'
import { chooseImage, chooseVideo } from './camera'
import {
  acceptOf,
  allowed,
  answered,
  extensionsOf,
  recordOf,
  resultOf,
  settleSource,
  type PickOptions,
  type PickResult,
  type Source,
} from './options'
import { pickByPlugin } from './plugin'
import { chooseFileWeb } from './web'

async function pickDocuments(options: PickOptions): Promise<PickResult> {
  const picker = plugins.nativeFilePicker()
  const pick = async () => {
    // Only a count of 1, as a number or text, limits the choice to one file. A missing count
    // becomes NaN, so it allows several.
    const picked = await media.pick({
      accept: acceptOf(extensionsOf(options)),
      multiple: Number(options.count) !== 1,
    })
    return picked.map((file) => recordOf(file))
  }
  const picked = await (picker ? pickByPlugin(picker, options) : pick())
  return resultOf(allowed(picked, options, '移除大于'), options)
}

/** Lets the user choose files of a group ("document"), with certain extensions, or any. */
export function chooseFile(options: PickOptions = {}, domain = '', source: Source = ''): Promise<PickResult> {
  // An empty type is replaced as well, not just a missing one.
  options.type ||= 'all'
  if (source === 'webview') return chooseFileWeb(options, domain)
  if (options.type === 'image') return chooseImage(options, domain, source)
  if (options.type === 'video') return chooseVideo(options, domain, source)
  // Store the extensions for the caller, who may check the files against them.
  const extension = extensionsOf(options)
  if (extension.length) options.extension = extension
  else delete options.extension
  // This comes after the extensions are worked out, so they are derived from the type as the
  // caller gave it.
  if (options.type === 'file') options.type = 'all'
  return answered(options, pickDocuments(options))
}

/**
 * Overrides the caller's type. As "audio" is neither "image" nor "video", `chooseFile` goes on to
 * the document picker.
 */
export function chooseAudio(
  options: PickOptions = {},
  domain = '',
  source: Source = '',
): Promise<PickResult> {
  Object.assign(options, { type: 'audio', mime: 'audio/*' })
  return source === 'webview' ? chooseFileWeb(options, domain) : chooseFile(options, domain, source)
}

const MEDIA_TYPES = ['image', 'audio', 'video', 'mix']

/** Chooses by `mediaType`: photos, a video or sounds; any files if there are several types or none. */
export function chooseMedia(
  options: PickOptions = {},
  domain = '',
  source: Source = '',
): Promise<PickResult> {
  // Unknown types are dropped before counting: ["image", "other"] still means photos, while
  // ["image", "video"] becomes "mix".
  const wanted = (options.mediaType ?? []).filter((type) => MEDIA_TYPES.includes(type))
  const type = wanted.length === 1 ? wanted[0] : 'mix'
  // A `maxDuration` of 0 also becomes 300.
  Object.assign(options, { type, mediaType: [type], maxDuration: options.maxDuration || 300 })
  settleSource(options, source)
  if (source === 'webview') {
    if (type === 'mix') options.type = 'file'
    return chooseFileWeb(options, domain)
  }
  if (type === 'image') return chooseImage(options, domain, source)
  if (type === 'video') return chooseVideo(options, domain, source)
  // Replaces any extensions that the caller gave.
  options.extension = type === 'audio' ? ['audio'] : []
  return chooseFile(options, domain, source)
}

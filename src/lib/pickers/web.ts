import { pages } from '@/runtime/pages'
import { getMimetype } from '../file'
import { getSystem } from '../uniapi/device'
import { empty } from '../utils'
import {
  answered,
  CANCELLED,
  extensionsOf,
  plainFields,
  resultOf,
  type PickedFile,
  type PickOptions,
  type PickResult,
} from './options'

const PAGE = '/uni_modules/qor-ui/pages/input'
/** Groups with a pattern of their own. */
const PATTERNS = ['image', 'audio', 'video', 'text']

/** A phone's chooser wants MIME types, a computer's the extensions. */
function wantedKinds(options: PickOptions): string | string[] {
  const { type = '', extension } = options
  if (empty(extension) && PATTERNS.includes(type)) return `${type}/*`
  const extensions = extensionsOf(options)
  if (!extensions.length || getSystem('os', 'windows,mac,linux')) return extensions
  const pattern = extensions.find((name) => name.endsWith('/*'))
  return pattern ?? getMimetype(extensions)
}

/** The page tells nothing but its files, none when it was closed without a choice. */
function choiceOf(query: Record<string, string>, options: PickOptions): Promise<PickedFile[]> {
  return new Promise((resolve, reject) => {
    const events = {
      selectFile: (files: PickedFile[]) => (files.length ? resolve(files) : reject(CANCELLED)),
    }
    pages
      .navigateTo({ url: PAGE, query, events })
      .then(({ eventChannel }) => eventChannel.emit('chooseFileWeb', options), reject)
  })
}

/** Chooses on a page of its own: the app's, or the one at the address given. */
export async function chooseFileWeb(
  options: PickOptions = {},
  domain = '',
  websrc = '',
): Promise<PickResult> {
  if (empty(domain)) throw 'domain is not set'
  if (empty(options)) throw 'option is not set'
  const asked = { ...plainFields(options), extension: wantedKinds(options) }
  const choice = choiceOf(websrc ? { websrc } : { domain }, asked)
  return answered(
    options,
    choice.then((files) => resultOf(files, options)),
  )
}

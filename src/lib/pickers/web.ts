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
/** Groups that can be written as a pattern, such as "image/*". */
const PATTERNS = ['image', 'audio', 'video', 'text']

/** On phones, the chooser needs MIME types; on computers, extensions. */
function wantedKinds(options: PickOptions): string | string[] {
  const { type = '', extension } = options
  if (empty(extension) && PATTERNS.includes(type)) return `${type}/*`
  const extensions = extensionsOf(options)
  if (!extensions.length || getSystem('os', 'windows,mac,linux')) return extensions
  const pattern = extensions.find((name) => name.endsWith('/*'))
  return pattern ?? getMimetype(extensions)
}

/** Opens the page and waits for the chosen files. If the page is closed without a choice, there are none. */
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

/** Lets the user choose files on a separate page: the app's own, or the one at this address. */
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

import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { plugins, type NativeFilePicker, type PickedEntry } from '@/runtime/plugins'
import { getMimetype, mimeTypes } from '../file'
import { split } from '../text'
import { toast } from '../uniapi/dialogs'
import { toNumber, toText } from '../utils'
import { CANCELLED, plainFields, type PickedFile, type PickOptions } from './options'

const REFUSED = '拒绝授权'
const REFUSAL_TIME = 3000

/** The names of file types on iPhones. */
const UTIS: Record<string, string> = {
  text: 'public.text',
  image: 'public.image',
  audio: 'public.audio',
  video: 'public.movie',
  sheet: 'public.spreadsheet',
  powerpoint: 'public.presentation',
  archive: 'public.archive',
}
const ANY_UTI = 'public.data'

function utisOf(type: string): string[] {
  if (type in UTIS) return [UTIS[type]]
  const found = split(type).flatMap((name) => mimeTypes[`.${name.replace(/^\./, '')}`] ?? [])
  return found.length ? found : [ANY_UTI]
}

const without = (mark: RegExp, list: string[]) => list.map((text) => text.replace(mark, ''))

/** The options for the plugin, including the caller's own fields. */
function pluginOptions(options: PickOptions): Record<string, unknown> {
  const { title, type = 'all', extension, fileName, size, native = true } = options
  const extensions = without(/^\./, split(extension))
  const filter = { fileName: split(fileName), fileSize: toText(size), fileExtension: extensions }
  return {
    theme: 'auto',
    loadingToast: 'no',
    ...plainFields(options),
    navTitle: title || '文件选择',
    mimeType: getMimetype(extensions.length ? extensions : type),
    utisType: utisOf(type),
    native,
    // The system's picker doesn't support this filter.
    filter: native ? {} : filter,
    ...(device.facts().osName === 'android' && {
      securityScope: 'data',
      securityPackageName: device.facts().appId,
    }),
  }
}

/**
 * Requests access to the phone's files, if the native shell has its own picker. The system's chooser needs no
 * permission, as it only passes on the chosen files. Rejects with the reason.
 */
export async function reqStoragePermission(): Promise<true> {
  const picker = plugins.nativeFilePicker()
  if (!picker || device.facts().osName !== 'android') return true
  const { result } = await picker.isHaveSecurityScopeGrant({ type: 'FILE_PERMISSION' })
  if (result === 'yes') return true
  const { confirm } = await feedback.modal({
    title: '需要文件访问权限',
    content:
      '您还未授权本应用读取文件。为保证您可以正常上传文件，请在权限设置页面打开文件访问权限（不同手机厂商表述可能略有差异）请根据自己手机品牌设置',
    confirmText: '去授权',
    cancelText: '算了',
  })
  if (!confirm) throw REFUSED
  const { code, detail } = await picker.reqCustomPickerPermission({})
  if (code !== 0) throw detail || REFUSED
  return true
}

function recordOf(entry: PickedEntry): PickedFile {
  const { filePath, fileSize, fileExtension, fileName, realFileName, fileRealName } = entry
  return {
    path: filePath.startsWith('/') ? `file://${filePath}` : filePath,
    size: toNumber(fileSize),
    name: fileRealName || realFileName || fileName || '',
    type: fileExtension ?? '',
  }
}

export async function pickByPlugin(picker: NativeFilePicker, options: PickOptions): Promise<PickedFile[]> {
  await reqStoragePermission().catch((reason) => {
    toast(reason, REFUSAL_TIME)
    throw { errMsg: `chooseFile:fail ${toText(reason)}` }
  })
  const wanted = pluginOptions(options)
  const { code, files = [] } = await (wanted.native
    ? picker.showNativePicker(wanted)
    : picker.showPicker(wanted))
  if (code !== 0) throw CANCELLED
  return files.map(recordOf)
}

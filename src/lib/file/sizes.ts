/*
 * Judges and displays file sizes. The limit check takes a file's group from its path unless the
 * caller names one, and answers with a message for the user instead of throwing. Sizes are shown
 * in steps of 1024.
 */
import { empty, toText } from '../utils'
import { isFileType } from './kinds'

const MEGABYTE = 1024 * 1024
const LIMITS: Record<string, { size: number; text: string }> = {
  image: { size: 10 * MEGABYTE, text: '图片超过10M' },
  audio: { size: 50 * MEGABYTE, text: '音频超过50M' },
  video: { size: 100 * MEGABYTE, text: '视频超过100M' },
}
const ANY_FILE = { size: 100 * MEGABYTE, text: '文件超过100M' }

export interface SizedFile {
  size?: number | string
  url?: string
  tempFilePath?: string
  path?: string
}

/** The message if a file is too large to be sent, otherwise ''. */
export function getFileLimit(file: SizedFile | null | undefined, type = ''): string {
  // The first address present is used; without one, or with a size of zero or no number, no limit
  // applies.
  const path = file?.url || file?.tempFilePath || file?.path
  const size = Number(file?.size)
  if (!path || !size) return ''
  const limit = LIMITS[type || isFileType(path) || '']
  // The group's own limit comes first, so a picture of 150M gets the picture message, not the
  // general one.
  return [limit, ANY_FILE].find((each) => each && size > each.size)?.text ?? ''
}

const UNITS = ['B', 'K', 'M', 'G', 'T', 'P']

/** A size such as "1.50K", or in the given unit without padding, such as "1.5K". */
export function getFileSize(bytes: unknown, unit = '', decimals = 2): string {
  const size = parseInt(toText(bytes))
  if (empty(bytes) || Number.isNaN(size)) return '0B'
  const wanted = UNITS.indexOf(unit)
  if (wanted >= 0) return size / 1024 ** wanted + unit
  // Finds the first unit whose next step is larger than the size: 1536 is below 1024 ** 2, so it
  // becomes "1.50K". Beyond the last unit the result is -1, and P is used.
  const step = UNITS.findIndex((_, index) => size < 1024 ** (index + 1))
  const shown = step < 0 ? UNITS.length - 1 : step
  return (size / 1024 ** shown).toFixed(decimals) + UNITS[shown]
}

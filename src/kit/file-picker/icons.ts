/*
 * Picks an icon name from a file's address, trying its group first, then its extension, and
 * falling back to 'file'.
 */
import { getFileName, isFileType } from '@/lib/file'
import type { AttachItem } from '../attach/item'

const GROUP_ICONS: Record<string, string> = {
  image: 'file_jpg',
  audio: 'file_mp3',
  video: 'file_video',
  compress: 'file_zip',
}
const ICONS: Record<string, string> = {
  txt: 'file_txt',
  doc: 'file_word',
  docx: 'file_word',
  ppt: 'file_ppt',
  pptx: 'file_ppt',
  xls: 'file_excel',
  xlsx: 'file_excel',
  pdf: 'file_pdf',
  html: 'file_html',
}

/** The file's group, such as "image"; if it has none, its extension or ''. */
export function groupOf({ url, path }: AttachItem): string {
  const [, , extension = ''] = getFileName(url || path) || []
  return isFileType(url || path) || extension
}

export function iconOf(file: AttachItem): string {
  const [, , extension = ''] = getFileName(file.url || file.path) || []
  // Extensions may be in capitals: 'a.XLSX' has no group icon, is looked up as 'xlsx' and gets
  // 'file_excel'.
  return GROUP_ICONS[groupOf(file)] ?? ICONS[extension.toLowerCase()] ?? 'file'
}

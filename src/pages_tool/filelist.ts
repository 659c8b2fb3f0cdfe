import { readableName } from '@/common/shared-file'
import { sort } from '@/lib/arr'
import { getFileSize } from '@/lib/file'
import { $native } from '@/lib/native'
import { date } from '@/lib/time'

export const KINDS = [
  { value: 'image', text: '图片' },
  { value: 'video', text: '视频' },
  { value: 'file', text: '文件' },
]

type Listed = { name: string; fullPath?: string; time?: Date; size?: number | string; mime?: string }

export type FileEntry = ReturnType<typeof toEntry>

function toEntry(file: Listed) {
  const name = readableName(file.name)
  return {
    ...file,
    name,
    fileName: name,
    filePath: file.fullPath ?? '',
    createTime: date('yy-mm-dd hh:ii', file.time),
    sizestr: isNaN(Number(file.size ?? 0)) ? String(file.size) : getFileSize(file.size),
  }
}

/** Sorts files from newest to oldest, without copies. Two pupils' files may have the same name. */
export function toEntries(files: Listed[]): FileEntry[] {
  const entries = sort(files.filter(({ fullPath }) => fullPath).map(toEntry), 'createTime', 'desc')
  const isCopy = (one: FileEntry, other: FileEntry) => one.name === other.name && one.size === other.size
  return entries.filter((entry, index) => entries.findIndex((other) => isCopy(other, entry)) === index)
}

/** Whether a file is of a kind. If its type isn't known, it may be of any. */
function isOfKind({ mime }: FileEntry, kind: string): boolean {
  if (!kind || !mime) return true
  return kind === 'file' ? !/^(image|video)\//.test(mime) : mime.startsWith(`${kind}/`)
}

export function filtered(
  entries: FileEntry[],
  { filetype = '', searchValue = '', fileext = '' },
): FileEntry[] {
  return entries.filter(
    (entry) => isOfKind(entry, filetype) && entry.name.includes(searchValue) && entry.name.endsWith(fileext),
  )
}

const succeeds = (work: Promise<unknown>) =>
  work.then(
    () => true,
    () => false,
  )

/** Deletes a file. Returns whether it no longer exists, even if it was deleted before. */
export async function deleteFile(path: string): Promise<boolean> {
  return !(await succeeds($native.File.getFS(path))) || succeeds($native.File.remove(path))
}

/*
 * Lists the files of a folder as flat records, optionally descending into sub-folders, once the
 * index of files is ready. Folders themselves never appear in the result.
 */
import { files, type FileEntry } from '@/runtime/files'
import { mimeOf } from './mime'

interface FolderEntry {
  children: { name: string; fullPath: string; time: Date; size: number; mime: string }[]
}

const filesIn = (folder: string, deep: boolean): FileEntry[] =>
  files.list(folder).flatMap((entry) => {
    if (!entry.folder) return entry
    // A sub-folder is replaced by its files, or by nothing if the listing is shallow.
    return deep ? filesIn(entry.path, deep) : []
  })

/** The files in a folder and, if `deep`, in its sub-folders. */
export async function getFileList(folder: string, deep = false): Promise<FolderEntry> {
  await files.ready()
  // The check must follow `ready()`, as it looks the folder up in the index.
  if (!files.stat(folder)?.folder) throw { errMsg: `getFileList:fail no folder "${folder}"` }
  return {
    children: filesIn(folder, deep).map(({ name, path, time, size }) => ({
      name,
      fullPath: files.absolute(path),
      time: new Date(time),
      size,
      mime: mimeOf(name),
    })),
  }
}

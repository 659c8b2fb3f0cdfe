/** The files of the sports tests, and the app's logs. */

import { clock } from '@/runtime/clock'
import { files, type FileEntry } from '@/runtime/files'
import { failure, isInside, isRoot, readable } from '@/runtime/files/paths'

export interface Entry {
  /** An absolute path. */
  fullPath: string
  name: string
  isFile: boolean
  isDirectory: boolean
}

export interface WriteEvent {
  /** `fileName` is the file's absolute path. */
  target: { fileName: string }
}

export interface ListOptions {
  url?: string
  /** "file" or "dir"; any other value lists both. */
  type?: string
  regex?: RegExp
}

const ROOTS = new Map([
  ['', '_documents'],
  ['document', '_documents'],
  ['documents', '_documents'],
  ['download', '_downloads'],
  ['downloads', '_downloads'],
])

function toEntry({ path, name, folder }: FileEntry): Entry {
  return { fullPath: files.absolute(path), name, isFile: !folder, isDirectory: folder }
}

/** Returns a function for `catch`, which rejects with the text followed by the system's message. */
function failWith(text: string) {
  return (reason: unknown): never => {
    throw text + readable(reason).errMsg
  }
}

async function find(path: string): Promise<FileEntry> {
  await files.ready()
  const entry = files.stat(files.resolve(path))
  if (!entry) throw failure(`"${path}" doesn't exist`)
  return entry
}

async function findFile(path: string): Promise<FileEntry> {
  const entry = await find(path).catch(() => Promise.reject('错误：打开文件系统时出错'))
  if (entry.folder) throw '错误：路径必须是文件'
  return entry
}

/** The path for moving or copying. An existing file is replaced, but a folder with content never is. */
function targetIn(folder: FileEntry, name: string, source: FileEntry): string {
  const target = files.resolve(`${folder.path}/${name || source.name}`)
  if (target !== source.path && files.list(target).length) throw failure(`"${target}" is not empty`)
  return target
}

/** The file's name. If it is empty or just an extension, the current time is used. */
function fileName(name: string): string {
  if (/^\../.test(name)) return `${clock.now()}${name}`
  return name || `${clock.now()}.txt`
}

/** Writes a text or a list of lines, and creates missing folders. With `rewrite` false, the text is appended. */
export async function writeFile(
  root = '',
  name = '',
  text: string | string[] = 'Hello World',
  rewrite = true,
): Promise<WriteEvent> {
  const content = Array.isArray(text) ? text.join('\n') : text
  const { path } = await files.write(`${ROOTS.get(root) ?? root}/${fileName(name)}`, content, {
    append: !rewrite,
  })
  return { target: { fileName: files.absolute(path) } }
}

export function writeFile2(
  root: string,
  entries: { filename: string; str: string | string[] }[],
  rewrite = true,
): Promise<WriteEvent[]> {
  return Promise.all(entries.map(({ filename, str }) => writeFile(root, filename, str, rewrite)))
}

export function getFileContext(path: string, retLine?: false): Promise<{ result: string }>
export function getFileContext(path: string, retLine: true): Promise<string[]>
export async function getFileContext(path: string, retLine = false): Promise<{ result: string } | string[]> {
  const result = await files.readText((await findFile(path)).path)
  if (!retLine) return { result }
  return result ? result.split('\n') : []
}

async function CreateNewDir(parent: string, name: string): Promise<void> {
  const { path } = await find(parent).catch(failWith('获取目录失败:'))
  await files.mkdir(`${path}/${name}`).catch(failWith(`${name}目录创建失败:`))
}

export async function creatDirs(folder: string): Promise<void> {
  const path = await files
    .ready()
    .then(() => files.resolve(folder))
    .catch(failWith('获取目录失败:'))
  const steps = path.split('/')
  for (let depth = 1; depth < steps.length; depth++) {
    await CreateNewDir(steps.slice(0, depth).join('/'), steps[depth])
  }
}

export async function moveDirectyOrFile(from: string, folder: string, newName = ''): Promise<Entry> {
  const source = await find(from).catch(failWith('获取源目录失败:'))
  const target = await find(folder).catch(failWith('获取目标目录失败:'))
  return toEntry(await files.move(source.path, targetIn(target, newName, source)))
}

/** Moves a file to a folder, which is created if necessary. Returns false if that fails. */
export async function saveFile(folder: string, file: string, newName = ''): Promise<boolean> {
  try {
    await creatDirs(folder)
    await moveDirectyOrFile(file, folder, newName)
    return true
  } catch {
    return false
  }
}

export async function copyFileTo(file: string, folder: string, newName = ''): Promise<Entry> {
  const source = await findFile(file)
  await creatDirs(folder)
  const target = await find(folder)
  try {
    return toEntry(await files.copy(source.path, targetIn(target, newName, source)))
  } catch {
    throw '错误：复制时出现错误'
  }
}

export async function getDirList(options: ListOptions = {}): Promise<{ url: string; name: string }[]> {
  const { url = '_doc', type = '', regex = /^/ } = options
  const { path, folder } = await find(url)
  if (!folder) throw `错误："${path}" is not a folder`
  const unwanted = (entry: FileEntry) => type === (entry.folder ? 'file' : 'dir')
  return files
    .list(path)
    .filter((entry) => !unwanted(entry) && entry.name.search(regex) >= 0)
    .map((entry) => ({ url: files.absolute(entry.path), name: entry.name }))
}

export async function getDirsys(path: string): Promise<Entry> {
  return toEntry(await find(path))
}

/** Removes a file or folder. A root folder is only emptied. */
export async function remove(target: string): Promise<string> {
  const entry = await find(target)
  const doomed = isRoot(entry.path) ? files.list(entry.path) : [entry]
  for (const { path } of doomed) await files.remove(path).catch(failWith('删除时错误：'))
  return '删除成功'
}

/** The files to put into a ZIP file, with their names there. */
async function zipEntries(entry: FileEntry, name = entry.name): Promise<[string, Uint8Array][]> {
  if (!entry.folder) return [[name, new Uint8Array(await (await files.read(entry.path)).arrayBuffer())]]
  const inner = await Promise.all(
    files.list(entry.path).map((child) => zipEntries(child, `${name}/${child.name}`)),
  )
  return [[`${name}/`, new Uint8Array()], ...inner.flat()]
}

export async function compress(source: string, zipFile: string): Promise<Entry> {
  try {
    const [{ zipSync }, entries] = await Promise.all([import('fflate'), find(source).then(zipEntries)])
    return toEntry(await files.write(zipFile, new Blob([zipSync(Object.fromEntries(entries)).slice()])))
  } catch (reason) {
    throw readable(reason)
  }
}

/** Extracts a ZIP file. If any entry would be outside the folder, nothing is written. */
export async function decompress(zipFile: string, target: string): Promise<Entry> {
  try {
    const [{ unzipSync }, zip] = await Promise.all([import('fflate'), files.read(zipFile)])
    const folder = files.resolve(target)
    const entries = Object.entries(unzipSync(new Uint8Array(await zip.arrayBuffer()))).map(([name, data]) => {
      const relative = name.replaceAll('\\', '/')
      const path = files.resolve(`${folder}/${relative}`)
      if (path !== folder && !isInside(path, folder)) throw failure(`"${name}" leaves the target folder`)
      return { path, data, isFolder: relative.endsWith('/') }
    })
    const created = await files.mkdir(folder)
    for (const { path, data, isFolder } of entries) {
      await (isFolder ? files.mkdir(path) : files.write(path, new Blob([data.slice()])))
    }
    return toEntry(created)
  } catch (reason) {
    throw readable(reason)
  }
}

export default {
  saveFile,
  creatDirs,
  moveDirectyOrFile,
  getFileContext,
  copyFileTo,
  getDirList,
  getDirsys,
  writeFile,
  writeFile2,
  remove,
  compress,
  decompress,
}

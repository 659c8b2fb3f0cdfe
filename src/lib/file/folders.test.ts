/*
 * Checks the folder helpers against the file store, from path conversion to copying, removal and
 * file facts. The tests share that store, so it is emptied before each one. Mocks step in where
 * the system has to refuse something or a picture has to be readable. Where errors are compared
 * with `toEqual`, an extra field such as `status` fails the test as well.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { media } from '@/runtime/media'
import {
  copyPath,
  folderRecord,
  localFileInfo,
  makeDir,
  openFileSystem,
  removePath,
  toAbsolutePath,
  toAliasPath,
} from './folders'

beforeEach(async () => {
  await files.ready()
  for (const root of ['_doc', '_documents', '_downloads']) {
    for (const entry of files.list(root)) await files.remove(entry.path)
  }
})

it('turns paths into their absolute and their alias form', () => {
  const downloads = toAbsolutePath('_downloads')
  expect(toAbsolutePath('_downloads/download')).toBe(`${downloads}/download`)
  expect(toAbsolutePath('file:///storage/x/a.txt')).toBe('/storage/x/a.txt')
  expect(toAbsolutePath('/storage/x/a.txt')).toBe('/storage/x/a.txt')
  // The two directions refuse differently: no absolute form gives false, no alias gives an empty
  // string.
  for (const path of ['', '/home/a.txt', 'a.txt', '_downloads/../a', null])
    expect(toAbsolutePath(path)).toBe(false)
  expect(toAliasPath(`file://${downloads}/a%20b.txt`)).toBe('_downloads/a b.txt')
  expect(toAliasPath(`${downloads}/a.txt`)).toBe('_downloads/a.txt')
  expect(toAliasPath('/storage/elsewhere/a.txt')).toBe('/storage/elsewhere/a.txt')
  for (const path of ['', 'a.txt', '_doc/../../a', `${downloads}/../a.txt`])
    expect(toAliasPath(path)).toBe('')
  // The path names the folder 'former', but `files.absolute` answers with 'today', and that answer
  // has to win.
  vi.spyOn(files, 'absolute').mockReturnValueOnce('/var/mobile/today/curve.h')
  expect(toAbsolutePath('/var/mobile/former/curve.h')).toBe('/var/mobile/today/curve.h')
})

it('makes folders, in the public downloads when only a name is given', async () => {
  expect((await makeDir('_downloads/third')).path).toBe('_downloads/third')
  expect(await makeDir('/notes/', false)).toMatchObject({ name: 'notes', relurl: '_downloads/notes/' })
  expect((await openFileSystem(true)).path).toBe('_downloads')
  // With true as its second argument the call gives what `folderRecord` takes, so converting it
  // must equal the plain result.
  expect(await openFileSystem('_doc')).toEqual(folderRecord(await openFileSystem('_doc', true)))
  await expect(makeDir('')).rejects.toEqual({ message: '路径为空' })
  for (const path of ['/', '_downloads/../../x', '/storage/elsewhere/x', '..']) {
    await expect(makeDir(path)).rejects.toMatchObject({ message: '非法路径' })
  }
})

it('copies a file, and replaces one only on request', async () => {
  await makeDir('_downloads/third')
  await files.write('_doc/a.txt', 'new')
  await files.write('_downloads/third/a.txt', 'old')
  // Resolves with the target's path even though the old file stays, so success doesn't prove that
  // anything was copied.
  expect((await copyPath('_doc/a.txt', '_downloads/third')).path).toBe('_downloads/third/a.txt')
  expect(await files.readText('_downloads/third/a.txt')).toBe('old')
  await copyPath('_doc/a.txt', '/_downloads/third/', '', true)
  expect(await files.readText('_downloads/third/a.txt')).toBe('new')
  // Source and target are the same file here; the 3 bytes of 'new' must survive the overwrite.
  expect((await copyPath('_doc/a.txt', '_doc', '', true)).size).toBe(3)
  // An empty folder means _downloads, and a name without an extension takes the source's. In the
  // next call the name is decoded and stripped of its path.
  expect((await copyPath('_doc/a.txt', '', 'b')).path).toBe('_downloads/b.txt')
  expect((await copyPath('_doc/a.txt', '', '..%2F..%2Fc.md')).path).toBe('_downloads/c.md')
})

it('keeps a file of another app that it can’t replace, and says so', async () => {
  await files.write('_doc/a.txt', 'new')
  await files.write('_downloads/a.txt', 'old')
  vi.spyOn(files, 'move').mockRejectedValue({ errMsg: 'denied' })
  const reason = { status: 3, message: 'Android安全要求:创建者才能删除', errMsg: 'denied' }
  await expect(copyPath('_doc/a.txt', '', '', true)).rejects.toEqual(reason)
  expect(await files.readText('_downloads/a.txt')).toBe('old')
  // The side file may be removed after the rejection has arrived, so the check is repeated until
  // it holds.
  await vi.waitFor(() => expect(files.exists('_downloads/a.txt.new')).toBe(false))
})

it.each([
  [['', '_doc'], { message: '源路径为空' }],
  [['a.txt', '_doc'], { message: '非法源路径' }],
  [['_doc/gone.txt', '_doc'], { message: '源路径不存在', status: 1 }],
  [['_doc/a.txt', '_doc/gone'], { message: '目的路径不存在', status: 1 }],
  [['_doc/a.txt', '_doc/a.txt'], { message: '目的路径不是目录' }],
  [['_doc/a.txt', '_doc', '..'], { message: '非法路径' }],
] as [[string, string, string?], object][])('copyPath%j is refused', async (args, reason) => {
  // The later rows need a source that exists, and one of them uses this file as a target that is
  // no folder.
  await files.write('_doc/a.txt', 'a')
  await expect(copyPath(...args)).rejects.toEqual(reason)
})

it('removes files and folders but no root', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  await files.write('_doc/x/a.txt', 'a')
  expect(await removePath(' /data/doc/x ')).toBe('_doc/x')
  expect(files.exists('_doc/x/a.txt')).toBe(false)
  await expect(removePath('_doc/x')).rejects.toEqual({ message: '文件不存在' })
  await expect(removePath('')).rejects.toEqual({ message: '文件路径为空' })
  // '_doc/x/..' comes out as the root itself, so it is refused like '_doc'.
  for (const path of ['_doc', '_doc/x/..', '/storage/elsewhere/a.txt']) {
    await expect(removePath(path)).rejects.toEqual({ message: '非法文件路径' })
  }
  // The refusals so far came without a toast; a removal that fails in the file store does show
  // one.
  expect(toast).not.toHaveBeenCalled()
  await files.write('_doc/a.txt', 'a')
  vi.spyOn(files, 'remove').mockRejectedValue({ errMsg: 'denied' })
  await expect(removePath('_doc/a.txt')).rejects.toMatchObject({ status: 1, errMsg: 'denied' })
  expect(toast).toHaveBeenCalledWith({ title: '文件不存在' })
})

it('tells the facts of stored and of picked files', async () => {
  // 'abc' is no picture, so its width and height have to come from a mock.
  const imageInfo = vi.spyOn(media, 'imageInfo').mockResolvedValue({ path: 'x', width: 4, height: 3 })
  await files.write('_doc/a.png', 'abc')
  expect(await localFileInfo('_doc/a.png', { digest: 'md5' })).toMatchObject({
    name: 'a.png',
    path: '_doc/a.png',
    mime: 'image/png',
    size: 3,
    width: 4,
    digest: '900150983cd24fb0d6963f7d28e17f72',
  })
  // An unreadable picture doesn't fail the call: name and size are still given.
  imageInfo.mockRejectedValue({ errMsg: 'broken' })
  expect(await localFileInfo(files.address(new Blob(['abcd']), 'b.png'))).toMatchObject({
    name: 'b.png',
    size: 4,
  })
  await expect(localFileInfo('_doc/gone.png')).rejects.toMatchObject({ message: '文件信息获取失败' })
  await expect(localFileInfo('gone.png')).rejects.toEqual({ message: '非法文件路径' })
})

/*
 * Exercises the file functions against the app's own file storage, without replacing it. The three
 * root folders are emptied before each test, and each test then creates the files it needs.
 * Results are read back through the same functions, so writing, listing and reading are checked
 * together.
 */
import { strToU8, zipSync } from 'fflate'
import { beforeEach, expect, test, vi } from 'vitest'
import { clock } from '@/runtime/clock'
import { files } from '@/runtime/files'
import io from './io'

const text = async (path: string) => (await io.getFileContext(path)).result
const names = async (...options: Parameters<typeof io.getDirList>) =>
  (await io.getDirList(...options)).map(({ name }) => name)

// Removing a root only deletes its content, so the roots are still there for the tests.
beforeEach(() => Promise.all(['_doc', '_documents', '_downloads'].map(io.remove)))

test('files are named, appended to, replaced and read back by their absolute path', async () => {
  // A fixed time makes the generated names predictable: ".h" becomes "1700.h" and an empty name
  // "1700.txt".
  vi.spyOn(clock, 'now').mockReturnValue(1700)
  const written = await io.writeFile2('downloads', [
    { filename: '.h', str: ['a', 'b'] },
    { filename: '', str: '' },
    { filename: 'day/x.h', str: 'abc' },
  ])
  const paths = written.map(({ target }) => target.fileName)
  expect(paths).toEqual(['1700.h', '1700.txt', 'day/x.h'].map((name) => `/storage/downloads/${name}`))
  expect([await io.getFileContext(paths[0], true), await io.getFileContext(paths[1], true)]).toEqual([
    ['a', 'b'],
    [],
  ])
  // Appending adds no line break of its own, so the text brings one.
  await io.writeFile('download', 'day/x.h', '\nx', false)
  expect(await text(paths[2])).toBe('abc\nx')
  await io.writeFile('download', 'day/x.h', '\nx')
  expect(await text(paths[2])).toBe('\nx')
  expect(await names({ url: '_downloads', type: 'dir' })).toEqual(['day'])
  // The g flag must not make matches depend on the previous entry. The file day/x.h is absent
  // because only direct children are listed.
  expect(await names({ url: '_downloads', type: 'file', regex: /\.h$/g })).toEqual(['1700.h'])
})

test('files are copied, moved and removed', async () => {
  await io.writeFile('_doc', 'a.txt', 'one')
  expect(await io.copyFileTo('_doc/a.txt', '_doc/x/y')).toMatchObject({
    fullPath: '/data/doc/x/y/a.txt',
    isFile: true,
  })
  expect(await io.saveFile('/storage/documents/kept', '_doc/a.txt', 'b.txt')).toBe(true)
  // The first call moved a.txt away, so the same call now finds no source and gives false.
  expect(await io.saveFile('_documents/kept', '_doc/a.txt', 'b.txt')).toBe(false)
  expect(await text('_documents/kept/b.txt')).toBe('one')
  // The folder kept holds b.txt, and a folder with content is never replaced.
  await expect(io.moveDirectyOrFile('_doc/x', '_documents', 'kept')).rejects.toHaveProperty('errMsg')
  expect(await io.remove('_doc/x')).toBe('删除成功')
  expect([await names(), await names({ url: '_documents/kept' })]).toEqual([[], ['b.txt']])
})

// The operations are wrapped in functions so that they start only after the test has written its
// file.
test.each([
  [() => io.getFileContext('_doc'), '错误：路径必须是文件'],
  [() => io.getFileContext('_doc/none'), '错误：打开文件系统时出错'],
  [() => io.creatDirs('elsewhere/a'), '获取目录失败:'],
  [() => io.creatDirs('_doc/file/a'), 'file目录创建失败:'],
  [() => io.moveDirectyOrFile('_doc/none', '_doc'), '获取源目录失败:'],
  [() => io.moveDirectyOrFile('_doc/file', '_doc/none'), '获取目标目录失败:'],
  [() => io.copyFileTo('_doc/file', '_www'), '错误：复制时出现错误'],
])('failure %# has its text', async (operation, message) => {
  await io.writeFile('_doc', 'file')
  await expect(operation()).rejects.toContain(message)
})

// Names in the archive start with the packed folder's own name, hence out/tests. The empty folder
// survives because folders get entries too.
test('a folder survives packing and unpacking', async () => {
  await io.writeFile('_doc', 'tests/一班/a.h', '72')
  await io.creatDirs('_doc/tests/empty')
  await io.compress('_doc/tests', '_doc/all.zip')
  await io.decompress('_doc/all.zip', '_documents/out')
  expect(await text('_documents/out/tests/一班/a.h')).toBe('72')
  expect(await io.getDirsys('_documents/out/tests/empty')).toMatchObject({ isDirectory: true })
})

// These cover a direct climb, one hidden behind a folder, backslashes, and a sibling whose name
// merely begins like the target's.
test.each(['../keep.txt', 'a/../../keep.txt', '..\\keep.txt', '../out2/a'])(
  'a zip entry %s is refused',
  async (name) => {
    await io.writeFile('_doc', 'keep.txt', 'mine')
    // The archive is built by hand, as compress takes its names from existing files. The harmless
    // first entry shows that nothing is written before all names are checked.
    await files.write(
      '_doc/bad.zip',
      new Blob([zipSync({ first: strToU8('x'), [name]: strToU8('theirs') }).slice()]),
    )
    await expect(io.decompress('_doc/bad.zip', '_doc/out')).rejects.toEqual({
      errMsg: expect.stringContaining('leaves'),
    })
    expect([await text('_doc/keep.txt'), await names()]).toEqual(['mine', ['bad.zip', 'keep.txt']])
  },
)

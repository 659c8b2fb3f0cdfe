/*
 * Tests what follows from a file's extension: its group, its MIME type and the size limit that
 * applies to it, and also how byte counts are written out. The tested modules lean on the same
 * group table, so moving an extension there can change results in several of these tests. No real
 * file is read, as names and plain objects are enough.
 */
import { expect, it } from 'vitest'
import { fileTypeGroups, isFileType } from './kinds'
import { getMimetype, mimeOf } from './mime'
import { getFileLimit, getFileSize } from './sizes'

it('isFileType names the group or tells whether the file belongs there', () => {
  expect(isFileType('/uploads/A.JPG')).toBe('image')
  expect(isFileType('a.unknown')).toBe('')
  expect(isFileType('a.jpg', 'img')).toBe(true)
  expect(isFileType('a.jpg', 'video,audio')).toBe(false)
  expect(isFileType('a.mp3', 'video|audio')).toBe(true)
  expect(isFileType('a.docx', 'doc')).toBe(true)
  expect(isFileType('a.zip', 'document')).toBe(false)
  // The trailing comma yields an empty name, which must not match the empty group of an unknown
  // extension.
  expect(isFileType('a.unknown', 'image,')).toBe(false)
  // A list of extensions takes the place of the group check, so the type is ignored here.
  expect(isFileType('a.XLSX', '', ['xls', 'xlsx'])).toBe(true)
  expect(isFileType('a.pdf', 'image', 'xls,xlsx')).toBe(false)
  for (const path of ['photo', 'photo.', '', null, 5]) expect(isFileType(path, 'image')).toBe(false)
})

it('an extension belongs to one group only', () => {
  const all = Object.values(fileTypeGroups).flatMap(({ value }) => value)
  // The set drops duplicates, so it is smaller if an extension is listed twice.
  expect(new Set(all).size).toBe(all.length)
})

it('finds MIME types by name, and for choosers by group or extension', () => {
  expect(mimeOf('x/a.PNG')).toBe('image/png')
  expect(mimeOf('a.unknown')).toBe('')
  expect(getMimetype('image')).toBe('image/*')
  // Both archive extensions map to the same type, which must appear once.
  expect(getMimetype(['pdf', '.gz', 'tgz'])).toBe('application/pdf,application/gzip')
  expect(getMimetype('compress').split(',')).toContain('application/zip')
  expect(getMimetype('unknown')).toBe('*/*')
})

const M = 1024 * 1024
// A size equal to the limit passes; one byte more doesn't. Without a path there is no message,
// whatever the size.
it.each([
  [{ size: 10 * M, url: 'a.jpg' }, ''],
  [{ size: 10 * M + 1, url: 'a.jpg' }, '图片超过10M'],
  [{ size: 60 * M, tempFilePath: 'a.mp3' }, '音频超过50M'],
  [{ size: 100 * M + 1, path: 'a.mp4' }, '视频超过100M'],
  [{ size: 100 * M, path: 'a.pdf' }, ''],
  [{ size: 100 * M + 1, path: 'a.pdf' }, '文件超过100M'],
  [{ size: 200 * M }, ''],
  [null, ''],
])('getFileLimit of %j is "%s"', (file, text) => {
  expect(getFileLimit(file)).toBe(text)
})

it.each([
  [[0], '0B'],
  [[null], '0B'],
  [['abc'], '0B'],
  [[500], '500.00B'],
  [[1536], '1.50K'],
  [['1536', 'K'], '1.5K'],
  [[1536, '', 0], '2K'],
  [[1536, 'B'], '1536B'],
  [[M], '1.00M'],
  [[M, 'K'], '1024K'],
  [[1024 ** 4], '1.00T'],
  [[1024 ** 6], '1024.00P'],
] as [[unknown, string?, number?], string][])('getFileSize of %j is %s', (args, text) => {
  expect(getFileSize(...args)).toBe(text)
})

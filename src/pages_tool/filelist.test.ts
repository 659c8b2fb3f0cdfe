/*
 * Checks how a file listing becomes entries without copies, and how these are filtered. The
 * listing and filter tests share the entries built once below.
 */
import { expect, it } from 'vitest'
import { filtered, toEntries } from './filelist'

const file = (name: string, day: number, mime?: string) => ({
  name,
  mime,
  fullPath: `/${day}/${name}`,
  size: 1536,
  time: new Date(2026, 2, day),
})

/**
 * The file without a fullPath is dropped. Both "a.png" have the same size, so only the newer one,
 * of day 4, stays.
 */
const entries = toEntries([
  file('a.png', 1, 'image/png'),
  file('50%.xlsx', 2),
  file(encodeURI(encodeURI('名单.xlsx')), 3, 'application/zip'),
  file('a.png', 4, 'image/png'),
  { name: 'lost.txt' },
])

// The sizes are 10, 20 and 20, so the third file counts as a copy of the second despite its other
// folder.
it("lists copies once, and two people's files with the same name", () => {
  const homework = ['usr1/a', 'usr1/b', 'third'].map((folder, index) => ({
    ...file('作业.docx', 5),
    fullPath: `/${folder}/作业.docx`,
    size: index ? 20 : 10,
  }))
  expect(toEntries(homework).map(({ filePath }) => filePath)).toEqual([
    '/usr1/a/作业.docx',
    '/usr1/b/作业.docx',
  ])
})

it('lists each file once, decoded and the newest first', () => {
  expect(entries).toMatchObject([
    { filePath: '/4/a.png', sizestr: '1.50K' },
    { fileName: '名单.xlsx' },
    { name: '50%.xlsx' },
  ])
})

// "50%.xlsx" has no mime and therefore passes the filter for each kind.
it.each([
  [{ filetype: 'image' }, 'a.png,50%.xlsx'],
  [{ filetype: 'video' }, '50%.xlsx'],
  [{ filetype: 'file' }, '名单.xlsx,50%.xlsx'],
  [{ searchValue: 'n', fileext: '.xlsx' }, ''],
  [{ searchValue: '名', fileext: '.xlsx' }, '名单.xlsx'],
])('filters by %j', (filter, names) => {
  expect(
    filtered(entries, filter)
      .map(({ name }) => name)
      .join(),
  ).toBe(names)
})

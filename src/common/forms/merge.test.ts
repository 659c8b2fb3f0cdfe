import { expect, it } from 'vitest'
import { looksSame, merged } from './merge'

const files = (...names: string[]) => names.map((name) => ({ url: `/uploads/${name}` }))
const text = (words: string, ...names: string[]) => ({ text: words, list: files(...names) })

it.each([
  ['a rich text in a form', '<p>甲&nbsp; 乙</p><p><br></p><p>丙</p>', '<p>甲 乙</p><p>丙</p>', true],
  ['a trimmed text', '甲\n乙\n', '甲\n乙', true],
  ['an ID number', '34050320140509008x', '34050320140509008X', true],
  ['a picked time', '2026-10-14 10:09', '2026-10-14 10:09:00', true],
  ['another line break', '甲\n乙', '甲乙', false],
  ['another format', '<p><b>甲</b></p>', '<p>甲</p>', false],
])('compares texts as they are stored: %s', (_, typed, stored, isSame) =>
  expect(looksSame({ text: typed }, { text: stored })).toBe(isSame),
)

/** What both have changed; then the result if the user's own change wins, and if the other one does. */
it.each<[string, unknown, unknown, unknown, boolean, unknown, unknown?]>([
  ['only the other one', 85, 95, 95, false, 85],
  ['only the person', 95, 95, 90, false, 90],
  ['both, a price', 85, 95, 90, false, 90, 85],
  ['both, the same', 85, 95, 85, false, 85],
  ['both, the same, typed as text', 8, 7, '8', false, '8'],
  ['both, people', 'b,c,d', 'a,b,c', 'a,b,c,e', true, 'b,c,d,e'],
  ['both, tags', ['新', '甲'], ['甲', '乙'], ['甲', '乙', '丙'], true, ['新', '甲', '丙']],
  ['both, a title with commas', '甲,丙', '甲,乙', '甲,乙,丁', false, '甲,乙,丁', '甲,丙'],
  ['both, files', files('a', 'b', 'c'), files('a', 'b'), files('b', 'd'), false, files('b', 'c', 'd')],
  [
    'both, files with names',
    files('a', 'b', 'd'),
    files('a', 'b'),
    [{ url: '/uploads/a', name: '处方' }, ...files('c')],
    false,
    [{ url: '/uploads/a', name: '处方' }, ...files('d', 'c')],
  ],
  [
    'both, a new file and a name',
    files('a', 'b'),
    files('a'),
    [{ url: '/uploads/a', name: '处方' }],
    false,
    [{ url: '/uploads/a', name: '处方' }, ...files('b')],
  ],
  [
    'both, a name and a new file',
    [{ url: '/uploads/a', name: '处方' }],
    files('a'),
    files('a', 'b'),
    false,
    [{ url: '/uploads/a', name: '处方' }, ...files('b')],
  ],
  ['text and files', text('新', 'a'), text('旧', 'a'), text('旧', 'a', 'b'), false, text('新', 'a', 'b')],
  [
    'both, a text with files',
    text('新', 'a'),
    text('旧'),
    text('我的', 'b'),
    false,
    text('我的', 'a', 'b'),
    text('新', 'a', 'b'),
  ],
  [
    'texts with files, one each',
    [text('新'), text('乙')],
    [text('甲'), text('乙')],
    [text('甲'), text('我的')],
    false,
    [text('新'), text('我的')],
  ],
])('what was changed by %s', (_, newest, opened, edited, isList, own, stored = own) => {
  const results = [true, false].map((isOwnFirst) => merged(newest, opened, edited, isOwnFirst, isList))
  expect(results).toEqual([own, stored])
})

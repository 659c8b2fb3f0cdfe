/*
 * Checks the folder and the name that `placeOf` gives a download, whether its own name is missing,
 * incomplete, too long or has unsuitable characters.
 */
import { expect, it } from 'vitest'
import { placeOf } from './addresses'

const ADDRESS = 'https://school.cn/uploads/12/e885.docx?v=1'

it.each([
  ['春游 名单(终稿).docx', '春游 名单(终稿).docx'],
  ['', 'e885.docx'],
  ['复习计划', '复习计划.docx'],
  ['计划 3.5', '计划 3.5.docx'],
  ['3/4班: "名单"?.DOCX', '3／4班： ＂名单＂？.docx'],
  ['../../作业.docx', '..／..／作业.docx'],
])('a document that is called %j is stored as %j', (name, filename) => {
  expect(placeOf(ADDRESS, name)).toEqual({ subpath: '/uploads/12/e885', filename })
})

it('shortens names that no phone can store, without breaking a character', () => {
  const { filename } = placeOf(ADDRESS, `${'关于春游😀'.repeat(40)}.docx`)
  // Each repetition has 16 bytes. The limit of 200 leaves 12 of them, two more characters and 2
  // stray bytes, which are dropped: 198 bytes, and 203 with ".docx".
  expect(new TextEncoder().encode(filename).length).toBeLessThan(230)
  expect(filename).toMatch(/^(关于春游😀)+[关于春游]*\.docx$/u)
})

/*
 * Checks how notices are written, labelled and addressed. The store is filled before the calls
 * that look up names or rights in it.
 */
import { expect, it } from 'vitest'
import { $uStore } from '@/store'
import { getTypeArr, markBookTitles, noticeHtml, scopeOf } from './notice'

// In "3<5，7>6" the bracketed part starts with a digit and another digit follows, so it stays.
// "<1984>" has no digit after it and becomes a title.
it.each([
  ['<p><b><静夜思></b>和&lt;春晓&gt;</p>', '<p><b>《静夜思》</b>和《春晓》</p>'],
  ['读&lt;1984&gt;', '读《1984》'],
  ['<p>3&lt;5，7&gt;6</p>', '<p>3&lt;5，7&gt;6</p>'],
  ['3 < 5，7 > 6', '3 < 5，7 > 6'],
])('brackets around a book become title marks, tags and figures stay: %s', (typed, stored) =>
  expect(markBookTitles(typed)).toBe(stored),
)

it('a card names only those whom its notice is for', () => {
  $uStore('vuex_user', { grade: [{ value: 7, text: '七年级' }] })
  $uStore('vuex_contact', { classes: [{ id: 5, username: '七年级1班' }] })
  // Both id fields are filled for each type, so the type alone decides which one is shown.
  const names = [0, 1, 2, 3].map((type) => scopeOf({ type, gradeids: '7', classids: '5' }).join())
  expect(names).toEqual(['七年级1班', '七年级', '', '七年级1班'])
})

it('a title is never markup', () => {
  // Type 9 isn't in the table, so the label falls back to that of a class notice.
  expect(noticeHtml({ type: 9, title: '<i>' })).toBe('<h3>[班级通知]&lt;i&gt;</h3>')
})

it.each([
  ['', '班级,教学'],
  ['4', '班级,年级,教学'],
  ['5,10', '班级,年级,全校,教学'],
])('positions "%s" may address %s', (role_id, types) => {
  $uStore('vuex_user', { userInfo: { role_id } })
  expect(
    getTypeArr()
      .map(({ text }) => text)
      .join(),
  ).toBe(types)
})

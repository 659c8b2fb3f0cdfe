import { expect, it } from 'vitest'
import { $uStore } from '@/store'
import { getTypeArr, markBookTitles, noticeHtml } from './notice'

it('brackets around a book become title marks, tags stay', () => {
  expect(markBookTitles('<p><b><静夜思></b>和&lt;春晓&gt;</p>')).toBe('<p><b>《静夜思》</b>和《春晓》</p>')
})

it('a title is never markup', () => {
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

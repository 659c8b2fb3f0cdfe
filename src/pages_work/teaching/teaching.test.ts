import { expect, test } from 'vitest'
import { getResgroup } from '@/common/resource'
import { $uStore } from '@/store'
import { previewHtml, readItem, searchField, submissionsOf, withGroups } from './teaching'

test.each([
  ['备课', '40分', { name: '备课', scores: 40 }],
  ['备课', '4.5', { name: '备课', scores: 4 }],
  ['备课', '0', '分数不可为空'],
  ['备课', ' ', '分数不可为空'],
  ['备课', '四十', '分数需为整数'],
  ['0', '40', '标题不可为空'],
])('the item "%s" with the score "%s"', (name, scores, read) =>
  expect(readItem({ name, scores })).toEqual(read),
)

test('the submission rate is cut, not rounded', () => {
  expect(submissionsOf({ student: { a: { total: 3 }, b: { total: '4' } }, total: 9 })).toEqual({
    submitted: 7,
    total: 9,
    rate: 77,
  })
  expect(submissionsOf({ student: [{ total: 29 }], total: 100 })?.rate).toBe(29)
  expect([
    submissionsOf({ student: [{ total: 1 }] })?.rate,
    submissionsOf({ student: [], total: 9 }),
  ]).toEqual([0, undefined])
})

test('only a whole name searches for a grade, a class or a subject', () => {
  $uStore('vuex_user.grade', [{ value: 8, text: '七年级' }])
  $uStore('vuex_user.subject', [{ value: 1, text: '语文' }])
  $uStore('vuex_contact', { classes: [{ id: 14, username: '七年级1班' }] })
  expect(['七年级', '七年级1班', '语文', '七', ''].map(searchField)).toEqual([
    { grade_id: 8 },
    { classids: 14 },
    { subject_id: 1 },
    { describtion: '七' },
    {},
  ])
})

test('a resource has the tags of its groups in their order, and none without', () => {
  const tags = (res_group: string) => getResgroup(withGroups({ res_group })).map(({ text }) => text)
  expect([tags('3,1'), tags('')]).toEqual([['课前', '课后'], []])
})

test('a preview shows one resource’s last content and all of several, with their texts escaped', () => {
  const resource = { describtion: 'a<b', doc: '<p>正文</p>', web: '{"<i>":"https://example.com/?\\"x"}' }
  expect(previewHtml(resource)).toBe(
    '<h3>a&lt;b</h3><p>网页：<a href="https://example.com/?&quot;x">&lt;i&gt;</a></p>',
  )
  expect(previewHtml([resource, { describtion: '空' }]).match(/<h3>/g)).toHaveLength(2)
})

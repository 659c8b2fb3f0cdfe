/*
 * Checks the rules for a lesson resource: how it is loaded into the form, saved, searched for,
 * checked before publishing and recognised after sending.
 */
import { expect, it } from 'vitest'
import { getUnix } from '@/lib/time'
import { $uStore } from '@/store'
import {
  categoryFor,
  emptyKinds,
  formOf,
  isSameResource,
  searchField,
  storedFiles,
  storedLinks,
  unchosenKinds,
} from './prepare'

// The result is either the last group or the category passed in: groups 1 and 2 turn 0 into 2 but
// leave 3 alone, and without groups 4 stays.
it.each([
  [[1, 2], 0, 2],
  [[1, 2, 3], 2, 3],
  [[3], 5, 5],
  [[1], 5, 1],
  [[1, 2], 3, 3],
  [[], 4, 4],
])('groups %j with category %i give %i', (groups, before, after) =>
  expect(categoryFor(groups, before)).toBe(after),
)

// The stored type names just kind 1, but the file and the links add 4 and 6. The category becomes
// 3, the last of the groups "1,3".
it('a loaded resource shows all its kinds, and gets a group and a category', () => {
  expect(formOf({ type: 1, file: '/a.pdf,a', web: '{"甲":"a.cn"}', res_group: '1,3' })).toMatchObject({
    type: '1,4,6',
    reskey: 3,
  })
  expect(formOf({})).toMatchObject({ type: '0', res_group: '2', reskey: 2 })
})

it('emptied lists are saved empty, and bad links are dropped', () => {
  // Stands in for the link check: text without a dot counts as a bad link.
  const getUrl = (text: string) => (text.includes('.') ? `http://${text}` : '')
  expect(storedFiles('image', [{ path: 'blob:failed' }])).toBe('')
  // A row with neither name nor link isn't counted as removed, whereas 乙, which has a name, is.
  expect(storedLinks({ '': '' }, getUrl)).toEqual({ text: '', removed: 0 })
  expect(storedLinks({ 甲: 'a.cn', 乙: '' }, getUrl)).toEqual({ text: '{"甲":"http://a.cn"}', removed: 1 })
})

it('a whole name filters, any other text searches', () => {
  // The grade's value is text here, yet the filter must hold the number 8.
  $uStore('vuex_user', { grade: [{ value: '8', text: '七年级' }], subject: [{ value: 1, text: '语文' }] })
  expect(['七年级', '语文', '七'].map(searchField)).toEqual([
    { grade_id: 8 },
    { subject_id: 1 },
    { describtion: '七' },
  ])
})

// One chosen kind with content is enough, so "0,1" passes with just a document. With "1,6" the
// document isn't among the chosen kinds and doesn't count.
it.each([
  [{ type: '0', doc: '讲义' }, ''],
  [{ type: '0,1', doc: '讲义' }, ''],
  [{ type: '1,6', doc: '讲义' }, '图片、网页还没有内容'],
  [{ type: '5' }, ''],
])('%j is published unless it is empty', (resource, fault) => expect(emptyKinds(resource)).toBe(fault))

// The first case differs in form and year alone: a Unix time matches the date text and 3 matches
// "3". Another chapter or subject makes it a different resource.
it.each([
  [{ starttime: getUnix('2026-03-02'), plan_id: 3, year: '2024-2025' }, true],
  [{ plan_id: 4 }, false],
  [{ subject_id: 2 }, false],
])('a resource sent for a chapter is recognised, but no other: %j', (changes, isSame) => {
  const sent = {
    describtion: '预习',
    plan_id: '3',
    subject_id: 1,
    starttime: '2026-03-02',
    year: '2025-2026',
  }
  expect(isSameResource({ ...sent, id: 7, ...changes }, sent)).toBe(isSame)
})

// Lists the kinds that have content but aren't chosen; without a type nothing is reported.
it.each([
  [{ type: '1', doc: '讲义', image: '{"0":{"url":"/a.png"}}' }, ['文档']],
  [{ type: '0,1', doc: '讲义', web: '{"预习":"https://school.example/"}' }, ['网页']],
  [{ doc: '讲义' }, []],
])('%j leaves out what was written there', (resource, kinds) =>
  expect(unchosenKinds(resource).map(({ text }) => text)).toEqual(kinds),
)

import { expect, test } from 'vitest'
import { $uStore } from '@/store'
import { headOf, mayCompose, tabBars } from './campus'

test.each([
  ['Electronic.Notice/add?menu=843', true],
  ['electronic.classnotice/add', false],
  ['electronic.notice/addGood', false],
])('the node %s allows notices: %s', (node, isAllowed) => {
  $uStore('vuex_user.nodes', [node])
  expect(mayCompose(tabBars[1])).toBe(isAllowed)
})

test.each([
  [{ name: '行事历', level: 0, departname: '教务处' }, '', '[行事历] 开会'],
  [{ name: '通知公告', level: 1, departname: '办公室' }, '县', '【办公室】开会'],
  [{ level: 2 }, '', '开会'],
])('the head of %o', (row, level, title) => {
  expect(headOf({ ...row, title: '开会' }, tabBars[0])).toEqual({ level, title })
})

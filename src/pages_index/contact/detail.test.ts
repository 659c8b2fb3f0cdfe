/*
 * Checks how `findPerson` reaches a guardian and which name `getSchool` prefers, using groups and
 * units put into the store beforehand.
 */
import { expect, test } from 'vitest'
import { $uStore } from '@/store'
import { findPerson, getSchool } from './detail'

test('a guardian is found through the student only, and named after them', () => {
  // The guardian is no entry of `teleList`, only part of the student's record, so the search fails
  // without `stuid`.
  const student = { fromid: 'stu1', username: '子墨', firstinfo: { fromid: 'par1', username: '陆嘉树' } }
  $uStore('vuex_group', [{ fromid: 'cls1', teleList: [student] }])
  expect(findPerson({ mid: 'par1', gid: 'cls1', stuid: 'stu1' })?.username).toBe('陆嘉树(子墨第一监护人)')
  expect(findPerson({ mid: 'par1', gid: 'cls1' })).toBeUndefined()
  expect(findPerson({ mid: 'stu1' })).toBeUndefined()
})

test('the unit is a known school, else the bureau of one with a level, else what the record says', () => {
  $uStore('vuex_user.school', { id: 1, name: '本校' })
  $uStore('vuex_user.bureau', { name: '教体局' })
  // The text '1' matches the school's id 1. No known school has the id 2, so `level` decides
  // between the other two.
  const people = [{ school_id: '1' }, { school_id: 2, level: 1 }, { school_id: 2, school_name: '邻校' }]
  expect(people.map(getSchool)).toEqual(['本校', '教体局', '邻校'])
})

/*
 * Checks the filter and the order: member 2 drops out for the note, member 3 for the role, and the
 * text role "5" still sorts before 7.
 */
import { expect, it } from 'vitest'
import { $uStore } from '@/store'
import { teachersOf } from './teachers'

it('only teachers of a known subject are offered, the head teacher first', () => {
  $uStore('vuex_user', { subject: [{ value: 1, text: '语文' }] })
  const teleList = [
    { memid: 1, role: 7, note: '语文' },
    { memid: 2, role: 7, note: '生活老师' },
    { memid: 3, role: 9, note: '语文' },
    { memid: 4, role: '5', note: '语文' },
  ]
  expect(teachersOf({ teleList }).map(({ memid }) => memid)).toEqual([4, 1])
})

/*
 * Signs a sample record out in three ways and compares what is left: with two fields named, with
 * null, and with an empty list under another edition. The edition comes from the shared $base, so
 * its values are put back after each test.
 */
import { afterEach, expect, test } from 'vitest'
import { $base } from '@/config/base'
import { signedOut } from './user-record'

const { softname, mainid } = $base
afterEach(() => Object.assign($base, { softname, mainid }))

const record = {
  username: 'wang',
  pwd: '[1]',
  token: 'T',
  userInfo: { uniquecode: 'usr1' },
  school: { id: 7 },
  nodes: [{}],
  flag: 'ccer',
  port: 'bureau',
  tabshow: 0,
  uniqueid: 'U',
  leave: JSON.stringify([{ id: 1 }]),
  download: 'Download',
}

// tabshow is missing because 0 counts as unset, and role appears because it has a default. leave
// goes in as JSON text and comes out as a list.
test('a sign-out keeps what belongs to the device, and the fields named', () => {
  expect(signedOut(record, 'username#pwd')).toEqual({
    username: 'wang',
    pwd: '[1]',
    token: '',
    userInfo: {},
    school: { id: 7 },
    flag: 'leave',
    port: 'bureau',
    role: 'teach',
    uniqueid: 'U',
    leave: [{ id: 1 }],
    download: '_downloads/download',
  })
})

test('a deleted account leaves nothing of its own', () => {
  expect(signedOut(record, null)).toEqual({
    token: '',
    userInfo: {},
    school: { id: 7 },
    flag: 'leave',
    leave: [],
    port: 'school',
  })
})

test('the edition decides the role, a build for one school the school', () => {
  Object.assign($base, { softname: 'Dorrimel', mainid: 3 })
  expect(signedOut({ ...record, role: 'stu' }, '')).toMatchObject({ role: 'parent', school: { id: 3 } })
})

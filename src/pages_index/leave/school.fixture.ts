import { $uStore, type User } from '@/store'

const SCHOOL = 5

const staff = (memid: number, username: string) => ({
  memid,
  fromid: `usr${memid}`,
  username,
  school_id: SCHOOL,
})

export const STUDENT = {
  fromid: 'stu40',
  username: '陆子墨',
  school_id: SCHOOL,
  firstparent: 31,
  first_relation: '爸爸',
  secondparent: 32,
  classes: [{ class_id: 9 }],
}

export const CLASS = {
  id: 9,
  header: 11,
  headers: [11],
  depart_id: 3,
  school_id: SCHOOL,
  classname: '七年级1班',
}

/** Department 4 has no head, and 3 has two. 2 and 1 have the same one, and 1 is wrongly listed below 2 again. */
const DEPARTMENTS = [
  { id: 1, pid: 2, header: '13', username: '校长室' },
  { id: 2, pid: 1, header: '13', username: '校长室教务处', shortname: '教务处' },
  { id: 3, pid: 2, header: '12,15', username: '德育处' },
  { id: 4, pid: 3, header: '', username: '年级组' },
  { id: 6, pid: 3, header: '11', username: '语文组' },
]

export const settingsOf = (approver: number | string, addapprover = 1) => ({
  0: [{ name: 'approver', data: 9, school_id: 8 }],
  1: [
    { name: 'approver', data: approver, school_id: SCHOOL },
    { name: 'addapprover', data: addapprover, school_id: SCHOOL },
  ],
})

/** Puts a small school into the store. By default, the head teacher 11 is signed in. */
export function enterSchool(user: User = {}) {
  $uStore('vuex_contact', {
    departes: DEPARTMENTS,
    classes: [CLASS],
    mems: [staff(11, '林'), staff(12, '周'), staff(13, '沈'), staff(15, '许')],
    stumem: [STUDENT, { fromid: 'stu41', username: '同学', school_id: SCHOOL, classes: [{ class_id: 9 }] }],
    parmem: [
      { memid: 31, fromid: 'par31', username: '陆' },
      { memid: 32, fromid: 'par32', username: '夏' },
    ],
  })
  $uStore('vuex_user', {
    role: 'teach',
    userInfo: { mem_id: 11, uniquecode: 'usr11', school_id: SCHOOL },
    unitconfig: settingsOf('2'),
    duty: [],
    sender: [
      { id: 70, name: '外校', role_name: '宿管', role_id: '19', school_id: 8 },
      { id: 20, name: '田', role_name: '门卫', role_id: '20', school_id: SCHOOL },
      { id: 20, name: '门卫田', role_name: '门卫', role_id: '20', school_id: SCHOOL },
      { id: 19, name: '方', role_name: '宿管', role_id: '7,19', school_id: SCHOOL },
    ],
    ...user,
  })
}

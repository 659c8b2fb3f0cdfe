/*
 * Checks the contact lists with small made-up groups: which members a search finds, their order,
 * the sections and the receivers offered for a shared file. Most tests pass the shared groups and
 * a view through `listGroups` and compare member or group codes, so a change to this data can
 * affect several tests. The last test checks position labels alone.
 */
import { expect, test } from 'vitest'
import { getRole } from '@/common/contacts'
import { codeOf, isUnfolded, listContacts, listGroups, listRecent, sectionsOf } from './lists'

const teacher = {
  fromid: 'usr1',
  username: '林晓',
  mobile: '13800000001',
  role_name: '教务主任,教师',
  duty: 1,
}
const student = {
  fromid: 'stu1',
  username: '陆子墨',
  firstinfo: { username: '陆嘉树', mobile: '13900000001' },
}
const view = { search: '', own: 'usr1', fallback: '/logo.png' }
/**
 * Keep cls1 last, as the search test takes it with `slice(-1)`. The higher grade stands first, so
 * that sorting the classes shows. The signed-in usr1 is neither head nor member of dep1.
 */
const groups = [
  { fromid: 's1-teach', grouptype: 5, teleList: [teacher] },
  { fromid: '9004', grouptype: 5, teleList: [student] },
  { fromid: 'dep1', grouptype: 3, teleList: [{ fromid: 'usr2' }] },
  { fromid: 'cls2', grouptype: 2, grade_id: 8, teleList: [student] },
  { fromid: 'cls1', grouptype: 2, grade_id: 7, teleList: [student, teacher] },
]

// "138" starts the teacher's number but finds nobody, while the whole number does. "嘉树" is part of
// the name in the student's `firstinfo`.
test.each([
  ['00', 'usr1,stu1'],
  ['138', ''],
  ['13800000001', 'usr1'],
  ['值班', 'usr1'],
  ['教务', ''],
  ['教务主任', 'usr1'],
  ['嘉树', 'stu1'],
  ['13900000001', 'stu1'],
])('the search "%s" finds %j', (search, codes) => {
  const found = listGroups(groups.slice(-1), { ...view, search })
  expect(found.flatMap(({ teleList }) => teleList.map(codeOf)).join()).toBe(codes)
})

test('in a search a group keeps its picture, the staff group its number too, and up to 20 matches unfold', () => {
  const people = Array.from({ length: 21 }, (_, n) => ({
    fromid: `usr${n}`,
    username: `张${n}`,
    avatar: `/${n}`,
  }))
  const staff = ['s1-teach', 'dep1'].map((fromid) => ({ fromid, grouptype: 5, teleList: people }))
  const searched = (search: string, more = {}) => {
    const asked = { ...view, search, ...more }
    const listed = listGroups(staff, asked)
    return [listed.map(({ telenum, avatarArr }) => [telenum, avatarArr.length]), isUnfolded(listed, asked)]
  }
  // Only usr20 matches. The staff group still counts all 21 people, dep1 counts 1, and both keep
  // nine pictures.
  expect(searched('张20')).toEqual([
    [
      [21, 9],
      [1, 9],
    ],
    true,
  ])
  // "张" matches 21 different codes, one above the limit. "张2" matches just two people, but a
  // `recent` list, even an empty one, prevents unfolding.
  expect([searched('张')[1], searched('张2', { recent: [] })[1], searched('李')[0]]).toEqual([
    false,
    false,
    [],
  ])
})

test('in a class, all teachers stand above the students, who have no position', () => {
  const teleList = [
    { fromid: 'stu1', role_id: '' },
    { fromid: 'usr3', role_id: '7' },
    { fromid: 'stu2' },
    { fromid: 'usr2', role_id: '15,7' },
    { fromid: 'usr1', role_id: '7', header: 1 },
  ]
  const [listed] = listGroups([{ fromid: 'cls1', grouptype: 2, teleList }], view)
  expect(listed.teleList.map(codeOf)).toEqual(['usr1', 'usr2', 'usr3', 'stu1', 'stu2'])
})

test('groups fall into sections, and nobody is listed twice', () => {
  const listed = listGroups(groups, view)
  const { schoolList, noticeList, classList } = sectionsOf(listed)
  expect(schoolList).toMatchObject([{ telenum: 1, teleList: [], avatarArr: ['/logo.png'] }])
  expect([noticeList, classList].map((list) => list.map(codeOf))).toEqual([['9004'], ['cls1', 'cls2']])
  // usr1 is left out because cls1 lists them; the staff group's code isn't among those that hide
  // contacts.
  expect(listContacts([teacher, { fromid: 'usr3' }], listed, view).map(codeOf)).toEqual(['usr3'])
})

test('a shared file is offered to recent chats once, and to no department of others', () => {
  const recent = listRecent([{ id: 'cls1', type: 'group' }], '', '/logo.png')
  // cls1 is dropped as a recent chat, matched by `id` against `fromid`, and dep1 because usr1 may
  // not chat there.
  expect(listGroups(groups, { ...view, recent }).map(codeOf)).toEqual(['s1-teach', '9004', 'cls2'])
})

test('a member is labelled with two positions, or with the place in the class', () => {
  const members = [
    { role_name: '甲,乙,丙' },
    { role: 7, note: '数学', role_name: '甲' },
    { role: 7 },
    { role: '5' },
  ]
  expect(members.map(getRole)).toEqual(['甲,乙', '数学老师', '老师', '班主任'])
})

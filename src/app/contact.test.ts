/*
 * Exercises how an address book becomes the groups and direct contacts of one member, first
 * through the plain functions, then through a running app. Both parts share one fixture book,
 * whose ids are partly numbers and partly texts, and which has entries that must drop out of the
 * results. The store tests open a fresh app for each case, sign in the teacher, hand a clone of
 * the book to preContact and read the shared state afterwards. The lists are ready once preContact
 * has been awaited; the test of overlapping calls leaves that wait out on purpose.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { events } from '@/runtime/events'
import { $uStore, state, type ContactBook, type ContactMember, type UserInfo } from '@/store'
import { withShortNames } from './contact-book'
import { contactsOf, groupsOf } from './contact-groups'
import { openApp } from './testing'

/**
 * The id is cut from the code, so 'usr1' gets 1 and 'stu10' gets 10, and a pupil can refer to a
 * guardian by that number. `more` is spread last and may override a default, as school_id 2 does
 * for the visitor.
 */
const person = (code: string, more: Partial<ContactMember> = {}): ContactMember => {
  const id = Number(code.slice(3))
  return { id, memid: id, fromid: code, uniquecode: code, school_id: 1, duty: 0, dutyheader: 0, ...more }
}
/**
 * The membership row has its own id, 77, so a test notices if merging the row into a card
 * overwrites the person's id. class_id is a text, while the class in the book has the number 4.
 */
const inClass = (role: number, note = '') => [{ id: 77, class_id: '4', fromid: 'cls4', role, note }]
const inClub = (level: number) => [{ id: 88, group_id: 9001, fromid: '9001', level }]

const lin = person('usr1', {
  depart_id: '5,2',
  role_id: '5,15',
  classes: inClass(7, '语文'),
  groupes: inClub(0),
})
const xu = person('usr2', { depart_id: '2', role_id: '2' })
const gate = person('usr3', { depart_id: '8', role_id: '20', duty: 1 })
const visitor = person('usr4', { school_id: 2, role_id: '1', groupes: inClub(9) })
const head = person('usr5', { depart_id: '5', role_id: '2,19', classes: inClass(5, '数学') })
const son = person('stu10', { firstparent: 20, secondparent: 21, classes: inClass(9) })
/**
 * Shares guardian 20 with stu10, but holds the number as a text. The secondparent 0 equals the
 * firstparent 0 of stu12, which must not make those two siblings.
 */
const sister = person('stu11', { firstparent: '20', secondparent: 0 })
const pupil = person('stu12', { firstparent: 0, classes: inClass(9) })
const father = person('par20', { groupes: [] })
const mother = person('par21')

const book: ContactBook = {
  departes: [
    { id: 2, pid: 0, username: '教务处', fromid: 'dep2', headercode: 'usr2', avatar: 'a.png' },
    { id: 5, pid: 2, username: '教务处语文组', fromid: 'dep5', headercode: 'usr1' },
    { id: 6, pid: 2, username: '空组', fromid: 'dep6' },
  ],
  classes: [{ id: 4, fromid: 'cls4', username: '七年级1班', mastercode: 'usr1' }],
  groupes: [
    { id: 8, fromid: 'sch1-teach', username: '全体教师', grouptype: 5 },
    { id: 9, fromid: 'sch1-duty', username: '值班', grouptype: 5 },
    { id: 3, fromid: '9001', username: '合唱团' },
    { id: 4, fromid: 'sch1-bureau', username: '教育局', grouptype: 5 },
    { id: 5, fromid: 'elsewhere', username: '无人' },
  ],
  mems: [lin, xu, gate, visitor, head],
  stumem: [son, sister, pupil],
  parmem: [father, mother],
  leaders: [xu],
  friendes: ['usr2', 'par21', 'usr404'],
}
const teacher: UserInfo = { uniquecode: 'usr1', schoolcode: 'sch1', school_id: '1', mem_id: 1 }

const names = (people: ContactMember[] | undefined) => people?.map(({ fromid }) => fromid)

test('a teacher has departments, classes, the school’s groups, custom ones and friends, each in its order', async () => {
  const groups = (await groupsOf(book, teacher)).map(({ fromid, grouptype, teleList }) => [
    fromid,
    grouptype,
    names(teleList),
  ])
  // The order differs by kind of group. In cls4 the roles rise 5, 7, 9, 9, so the master usr1 with
  // role 7 comes second; in 9001 level 9 precedes level 0; dep2 and dep5 begin with their
  // headercode. dep6 and 'elsewhere' have nobody and vanish, as does the friend usr404, who has no
  // card.
  expect(groups).toEqual([
    ['sch1-teach', 5, ['usr2', 'usr5', 'usr1']],
    ['sch1-duty', 5, ['usr3']],
    ['sch1-bureau', 5, ['usr2']],
    ['dep2', 3, ['usr2', 'usr1']],
    ['dep5', 3, ['usr1', 'usr5']],
    ['cls4', 2, ['usr5', 'usr1', 'stu10', 'stu12']],
    ['9001', 1, ['usr4', 'usr1']],
    ['friendes', 0, ['usr2', 'par21']],
  ])
})

test('people keep their own ids in a class, and only staff see a pupil’s guardians', async () => {
  const inTheirClass = async (own: UserInfo, code: string) =>
    (await groupsOf(book, own))
      .find(({ fromid }) => fromid === 'cls4')
      ?.teleList?.find(({ fromid }) => fromid === code)
  // The id stays 1 although the membership row says 77, while the note does come from that row.
  // usr1 is also the mastercode of the class, which goes with header 1.
  expect(await inTheirClass(teacher, 'usr1')).toMatchObject({
    id: 1,
    memid: 1,
    uniquecode: 'usr1',
    note: '语文',
    header: 1,
  })
  expect(await inTheirClass(teacher, 'usr1')).not.toHaveProperty('classes')
  const seen = await inTheirClass(teacher, 'stu10')
  expect([seen?.firstinfo?.fromid, seen?.secondinfo?.fromid]).toEqual(['par20', 'par21'])
  expect((await inTheirClass(teacher, 'stu12'))?.firstinfo).toBeUndefined()
  // The same card as above, now looked up by a pupil: the guardians are in the book but must not
  // be attached.
  expect((await inTheirClass({ uniquecode: 'stu12' }, 'stu10'))?.firstinfo).toBeUndefined()
})

// Departments 2 and 5 are passed as shown, so usr2 and usr5 fall away for the teacher, while usr3
// of department 8 and the teacher's own card remain. In the last row 0 stands for no guardian:
// stu11 has a 0 as well and must not turn up as a sibling.
test.each<[string, UserInfo, string[]]>([
  ['a teacher: colleagues of no department shown', teacher, ['usr3', 'usr1']],
  [
    'a pupil: guardians, brothers and sisters',
    { uniquecode: 'stu10', firstparent: 20, secondparent: '21' },
    ['par20', 'par21', 'stu11'],
  ],
  ['a parent: the other guardian', { uniquecode: 'par20', mem_id: '20' }, ['par21']],
  ['a pupil whose guardians nobody entered', { uniquecode: 'stu12', firstparent: 0 }, []],
])('direct contacts of %s', (_who, own, expected) => {
  expect(names(contactsOf(book, own, [{ id: 2 }, { id: 5 }]))).toEqual(expected)
})

test('a department below the top is shown without the names above it', () => {
  // '教务' also begins '教务处语文组', so cutting off the wrong department's name would leave '处语文组'. The
  // parent found through pid 2 gives '语文组'. '体育组' doesn't begin with its parent's name and stays
  // whole.
  const departments = [
    { id: 1, pid: 0, username: '教务' },
    { id: 2, pid: '0', username: '教务处' },
    { id: 3, pid: 2, username: '教务处语文组' },
    { id: 4, pid: '1', username: '体育组' },
  ]
  expect(withShortNames(departments)?.map(({ shortname }) => shortname)).toEqual([
    undefined,
    undefined,
    '语文组',
    '体育组',
  ])
})

describe('the contact store', () => {
  let opened: ReturnType<typeof openApp>
  beforeEach(() => {
    // Months count from 0, so 2 is March. With only Date faked, real timers keep running for
    // anything the app awaits.
    vi.useFakeTimers({ now: new Date(2026, 2, 4, 8), toFake: ['Date'] }) // a Wednesday
    opened = openApp()
    // Each weekday holds a text of codes. usr2 stands first on Wednesday and is expected to get
    // dutyheader 1; usr5 is listed for Thursday and must stay unmarked.
    const duty = [{ unit_id: '1', wednesday: 'usr2,usr1,usr3', thursday: 'usr5' }]
    $uStore('vuex_user', { userInfo: teacher, duty })
  })
  afterEach(() => {
    opened.close()
    vi.useRealTimers()
  })

  test('marks who is on duty today, and tells of the book before the lists follow', async () => {
    const heard = vi.fn((told: ContactBook) => [told === state.vuex_contact, state.vuex_group.length])
    const stop = events.on('contact-init', (told) => heard(told))
    await opened.app.preContact(structuredClone(book))
    stop()
    expect(heard).toHaveBeenCalledTimes(1)
    // The faked clock stands still, so an exact comparison holds.
    expect(state.vuex_contact.timestamp).toBe(Date.now())
    const marks = state.vuex_contact.mems?.map(({ duty, dutyheader }) => [duty, dutyheader])
    expect(marks).toEqual([
      [1, 0],
      [1, 1],
      [1, 0],
      [0, 0],
      [0, 0],
    ])
    expect(state.vuex_user.userInfo).toMatchObject({ ...teacher, duty: 1 })
    expect(state.vuex_group.map(({ fromid }) => fromid).slice(0, 3)).toEqual([
      'sch1-teach',
      'sch1-duty',
      'sch1-bureau',
    ])
    expect(names(state.vuex_list)).toEqual(['usr3', 'usr1'])
  })

  test('writes the long lists only when they changed, and keeps them when nothing comes', async () => {
    await opened.app.preContact(structuredClone(book))
    // Like a restart, load both lists from JSON.
    $uStore('vuex_group', JSON.parse(JSON.stringify(state.vuex_group)))
    // The round trip makes new objects and drops keys that hold undefined. The comparison with
    // fresh lists therefore has to go by content, or the next call would write.
    $uStore('vuex_list', JSON.parse(JSON.stringify(state.vuex_list)))
    const write = vi.spyOn(Storage.prototype, 'setItem')
    await opened.app.preContact(structuredClone(book))
    await opened.app.preContact()
    expect(write).not.toHaveBeenCalled()
    // A missing list differs from an empty one: with mems alone all eight groups stay, whereas
    // `classes: []` below takes cls4 away and leaves seven.
    await opened.app.preContact({ mems: book.mems })
    expect(state.vuex_group).toHaveLength(8)
    await opened.app.preContact({ ...structuredClone(book), classes: [] })
    expect(state.vuex_group).toHaveLength(7)
    opened.app.sortGroupList([])
    expect(state.vuex_group).toHaveLength(7)
  })

  test('takes over the grades that the service sends, and none from the stored book', async () => {
    const mems = book.mems?.map((card) => ({ ...card, grade_ids: card.fromid === 'usr1' ? '9' : '7' }))
    await opened.app.preContact({ ...structuredClone(book), mems })
    expect(state.vuex_user.userInfo).toMatchObject({ uniquecode: 'usr1', grade_ids: '9' })
    // The stored card of usr1 still says '9'. Loading without a payload must not put that back
    // over the newer '8'.
    $uStore('vuex_user.userInfo.grade_ids', '8')
    await opened.app.preContact()
    expect(state.vuex_user.userInfo?.grade_ids).toBe('8')
  })

  test('empties the groups of somebody who has left all of them', async () => {
    await opened.app.preContact(structuredClone(book))
    // Here the lists are present but empty, which is an answer and clears the groups, unlike a
    // call without a payload.
    await opened.app.preContact({ departes: [], classes: [], groupes: [], mems: [], friendes: [] })
    expect([state.vuex_group, state.vuex_list]).toEqual([[], []])
  })

  test.each([
    ['text'],
    [[1, 2]],
    [{ mems: 'x', classes: { a: 1 }, departes: [null, 7], friendes: 3 }],
    [{ stumem: [{ classes: 'x' }] }],
  ])('stays sound when the address book is %j', async (payload) => {
    // @ts-expect-error -- what a service must not send
    await opened.app.preContact(payload)
    const { mems, departes, classes, friendes } = state.vuex_contact
    for (const list of [mems, departes, classes, friendes]) expect(list ?? []).toEqual([])
    // Spreading a text or an array into the book would leave index keys, such as 0: 't' for
    // 'text'. The check for key 0 catches that.
    expect([state.vuex_contact, state.vuex_group]).toEqual([
      expect.not.objectContaining({ 0: expect.anything() }),
      [],
    ])
  })

  test('the groups of an older book are dropped when a newer one or a sign-out comes meanwhile', async () => {
    // Not awaited, so that the second call begins while the first is under way. Seven groups prove
    // that the newer book without classes won; the older one would give eight.
    const older = opened.app.preContact(structuredClone(book))
    await Promise.all([older, opened.app.preContact({ ...structuredClone(book), classes: [] })])
    expect(state.vuex_group).toHaveLength(7)
    const late = opened.app.preContact(structuredClone(book))
    opened.app.resetUser()
    await late
    expect([state.vuex_group, state.vuex_list]).toEqual([[], []])
  })

  test('does nothing for nobody', async () => {
    // Without a uniquecode there is no member to load for, so even a full book must leave the
    // stored one empty.
    $uStore('vuex_user.userInfo', {})
    await opened.app.preContact(structuredClone(book))
    expect([state.vuex_contact, opened.app.saveDataList()]).toEqual([{}, []])
  })
})

import { beforeEach, describe, expect, it } from 'vitest'
import { date } from '@/lib/time'
import { $uStore } from '@/store'
import { getAddApprover, hasTurnCome, readerCandidates } from './approval'
import { answerOf } from './ccer'
import {
  candidatesOf,
  departmentOf,
  proposalOf,
  proposeApprovers,
  proposeReaders,
  revisedList,
} from './chain'
import { sectionsOf } from './entrance'
import { studentOptions } from './options'
import { getItemData, type Entry, type LeaveClass } from './record'
import { CLASS, enterSchool, settingsOf, STUDENT } from './school.fixture'

const names = (entries: Entry[]) => entries.map(({ name }) => name)
const entry = (id: number | string, result = 0): Entry => ({ id: String(id), name: `${id}`, result })
const MOTHER = { role: 'parent', userInfo: { mem_id: 32, uniquecode: 'par32' } }

beforeEach(() => enterSchool())

describe('the approvers of a new leave', () => {
  const chainOf = (department: number, leaveclass: LeaveClass = 2) =>
    names(proposeApprovers({ leaveclass, departitem: departmentOf(department) }).approvalDataList)

  it('climbs past a department without a head, lists a double head once, and ends a circle', () => {
    expect(chainOf(4)).toEqual(['德育处周', '校长室沈'])
  })

  it('passes over only a department that the applicant heads alone, and none for a student', () => {
    expect(chainOf(6)[0]).toBe('德育处周')
    expect(chainOf(6, 1)[0]).toBe('语文组林')
    enterSchool({ userInfo: { mem_id: 12, uniquecode: 'usr12' } })
    expect(chainOf(3)[0]).toBe('德育处周')
  })

  it.each([
    ['usr15,usr12', '德育处许'],
    ['usr13,usr15', '德育处周'],
  ])('prefers the duty head of %s', (roster, first) => {
    enterSchool({ duty: [{ unit_id: 5, [date('www')]: roster }] })
    expect(chainOf(3)[0]).toBe(first)
  })

  it("counts the head teacher among the defaults of the student's school", () => {
    const proposal = proposeApprovers({
      leaveclass: 1,
      classitem: CLASS,
      departitem: departmentOf(3),
      memitem: STUDENT,
    })
    expect(names(proposal.defaultList)).toEqual(['班主任林', '德育处周'])
    expect(names(candidatesOf(proposal))).toEqual(['校长室沈'])
  })
})

describe('the readers of a new leave', () => {
  it.each([
    [{}, 1, ['爸爸陆', '门卫田']],
    [MOTHER, 1, ['夏']],
    [{ role: 'stu' }, 1, ['爸爸陆']],
    [{}, 3, ['门卫田']],
  ] as const)('%o, class %i', (user, leaveclass, expected) => {
    enterSchool(user)
    expect(names(proposeReaders({ leaveclass, memitem: STUDENT }).sendList)).toEqual(expected)
  })

  it("are offered once each, from the student's school", () => {
    expect(names(proposeReaders({ leaveclass: 1, memitem: STUDENT }).sendDataList)).toEqual([
      '爸爸陆',
      '夏',
      '门卫田',
      '宿管方',
    ])
  })
})

describe('on the approval page', () => {
  const approver = [{ id: '11', name: '班主任林', result: 1 }, entry(15)]
  const leave = { leaveclass: 1, memcode: 'stu40', depart_id: 3, approver }

  it('stored approvers keep their places and the rest may be added', () => {
    const proposal = proposalOf(getItemData(leave))
    expect(proposal.defaultList).toEqual(approver)
    expect(names(proposal.approvalDataList).slice(2)).toEqual(['教务处沈', '校长室沈'])
    expect(names(candidatesOf(proposal))).toEqual(['教务处沈'])
    expect(getAddApprover(getItemData(leave))).toBe(true)
    enterSchool({ unitconfig: settingsOf(2, 0) })
    expect(getAddApprover(getItemData(leave))).toBe(false)
  })

  it('a revised list drops only who was offered, unticked and silent', () => {
    const current = [entry('par31'), entry(1, 1), entry(2, -1), entry(3), entry(4)]
    const offered = [1, 2, 3, 4, 5].map((id) => entry(id))
    const revised = revisedList(current, offered, [entry(1), entry(4), entry(5)])
    expect(revised).toEqual([entry('par31'), entry(1, 1), entry(2, -1), entry(4), entry(5)])
  })

  it("a row waits for those before the member, in the extension's chain if there is one", () => {
    const turn = (approver: Entry[], approver2: Entry[] = []) =>
      hasTurnCome(getItemData({ approver, approver2 }))
    expect(turn([entry(12), entry(11)])).toBe(false)
    expect(turn([entry(12, 1), entry(11), entry(13)])).toBe(true)
    expect(turn([entry(12), entry(13)])).toBe(true)
    expect(turn([entry(12, 1), entry(11, 1)], [entry(12), entry(11)])).toBe(false)
  })

  it('the gate is not offered for an extension', () => {
    const offered = [
      { id: 20, name: '门卫', role_name: '门卫' },
      { id: 19, name: '方', role_name: '宿管' },
    ]
    expect(names(readerCandidates(offered, getItemData({})))).toEqual(['门卫', '宿管方'])
    expect(names(readerCandidates(offered, getItemData({ duration2: '1.0d' })))).toEqual(['宿管方'])
  })
})

it.each([
  ['5,8', { ccer2: { id: 'usr11', result: 1 } }],
  ['18', { ccer2: { id: 11, result: 1 } }],
  ['19,20', { ccer2: { id: 11, result: 1 } }],
  ['20', { ccer: { id: 11, result: 1 } }],
])('a reader in position %s answers an extended leave', (role_id, answer) => {
  enterSchool({ userInfo: { mem_id: 11, uniquecode: 'usr11', role_id } })
  expect(answerOf(getItemData({ id: 3, end_time2: 99 }), 1)).toEqual({ id: 3, ...answer })
})

it('a guardian is offered the own child, not its classmates', () => {
  expect(studentOptions(CLASS, true)).toHaveLength(2)
  enterSchool(MOTHER)
  expect(studentOptions(CLASS, true).map(({ text }) => text)).toEqual(['陆子墨'])
})

it.each([
  [{ role: 'stu' }, 'Torvane', ['请销假:学生']],
  [MOTHER, 'Dorrimel', ['请销假:学生', '抄送:抄送']],
  [{ flag: 'ccer,approver' }, 'Torvane', ['审批:审批', '抄送:抄送']],
  [{ flag: 'leave,approver' }, 'Quistral', ['请销假:学生,教师,公差', '审批:审批']],
  [{ flag: 'leave', userInfo: { mem_id: 12 } }, 'Torvane', ['请销假:教师,公差']],
  [{ flag: 'leave', userInfo: { mem_id: 12 } }, 'Pellaby', []],
])('the entrance of %o in %s', (user, edition, expected) => {
  enterSchool(user)
  expect(sectionsOf(edition).map(({ title, tiles }) => `${title}:${tiles.map(({ name }) => name)}`)).toEqual(
    expected,
  )
})

it('a head teacher finds the students’ leaves before the contact book has arrived', () => {
  enterSchool({ flag: 'leave', classArr: [CLASS] })
  $uStore('vuex_contact', {})
  expect(sectionsOf('Torvane')[0].tiles.map(({ name }) => name)).toEqual(['学生', '教师', '公差'])
})

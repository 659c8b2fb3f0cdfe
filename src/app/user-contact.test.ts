/*
 * Checks how a member's classes, departments, family and leave roles are derived from one contact
 * book. The shared `book` is only read, so the tests don't depend on their order. Results feed one
 * another: the sorted list from classesOf goes to pickClass and familyOfParent, whose entries go
 * to childName and pickChild. Expected positions therefore rest on that sorting and on the order
 * of rows in `book`.
 */
import { describe, expect, it } from 'vitest'
import {
  childName,
  classesOf,
  departmentsOf,
  divisionOf,
  familyOfParent,
  familyOfStudent,
  leaveRoles,
  pickChild,
  pickClass,
} from './user-contact'

/**
 * The membership has its own id, ten times the class id, so class 2 gives 20. In familyOfParent
 * the membership's fields override those of the class, so a child's entry carries 20 and not 2.
 */
const inClass = (class_id: number | string, more = {}) => ({
  id: Number(class_id) * 10,
  class_id,
  fromid: `cls${class_id}`,
  ...more,
})

/**
 * Ids are numbers in some rows and strings in others, and must match across both. The 0 of par0
 * must not match the 0 in stu2's secondparent, or par0 would appear as a guardian beside par21.
 */
const book = {
  classes: [
    {
      id: 2,
      fromid: 'cls2',
      username: '二班',
      grade_id: 8,
      class_name: '2',
      headercode: 'usr1',
      mastercode: 'usr1',
    },
    { id: 1, fromid: 'cls1', username: '一班', grade_id: 8, class_name: '1', school_id: 101 },
    { id: 10, fromid: 'cls10', username: '十班', grade_id: 8, class_name: '10' },
    { id: 3, fromid: 'cls3', username: '低年级', grade_id: 4, class_name: '9' },
  ],
  mems: [
    { fromid: 'usr1', memid: 11, username: '林', classes: ['1', 2, 3, 10].map((id) => inClass(id)) },
    { fromid: 'usr2', memid: 12, username: '许' },
  ],
  stumem: [
    {
      fromid: 'stu1',
      uniquecode: 'stu1',
      username: '小明',
      firstparent: 21,
      secondparent: 22,
      school_id: 101,
      classes: [inClass(1), inClass(2)],
    },
    {
      fromid: 'stu2',
      uniquecode: 'stu2',
      username: '小红',
      firstparent: '22',
      secondparent: 0,
      school_id: 102,
      classes: [inClass(3)],
      classmemstatus: -1,
    },
    { fromid: 'stu3', uniquecode: 'stu3', username: '邻居', firstparent: 0, secondparent: 0 },
  ],
  parmem: [
    { id: 21, memid: 21, fromid: 'par21' },
    { id: 22, memid: 22, fromid: 'par22' },
    { id: 0, memid: 0, fromid: 'par0' },
  ],
  departes: [
    { id: 1, pid: 0, fromid: 'dep1', username: '总务处', header: '', headercode: 'usr8,usr9' },
    { id: 4, pid: 1, fromid: 'dep4', username: '总务处后勤', shortname: '后勤', header: 12, headercode: '' },
    { id: 5, pid: 4, fromid: 'dep5', username: '总务处后勤维修班', shortname: '后勤维修班', header: '' },
  ],
}

describe('classes', () => {
  it('are one’s own, by grade and then by the characters of their names', () => {
    const classes = classesOf(book, { uniquecode: 'usr1', mem_id: 11 })
    // Grade 4 comes first. Within grade 8 the names compare as text, '1', '10', '2', so class 10
    // precedes class 2.
    expect(classes.map(({ classname }) => classname)).toEqual(['低年级', '一班', '十班', '二班'])
    expect(classes.at(-1)).toMatchObject({ headername: '林', uniquecode: 'cls2' })
    expect(classesOf(book, { uniquecode: 'stu1' })).toHaveLength(2)
    // Parent 22 is a guardian of both stu1 and stu2, which adds up to classes 1, 2 and 3.
    expect(classesOf(book, { uniquecode: 'par22', mem_id: 22 })).toHaveLength(3)
    expect(classesOf(book, { uniquecode: 'usr2', mem_id: 12 })).toEqual([])
  })

  it('go on with the picked one, else with the one that the member heads, else with the first', () => {
    const own = { uniquecode: 'usr1' }
    const classes = classesOf(book, { ...own, mem_id: 11 })
    // The sorted ids are 3, 1, 10, 2. The earlier pick '1' wins at position 1, although class 3
    // stands before it.
    expect(pickClass(classes, [{ id: '1' }, { id: 3 }], own)).toBe(1)
    expect(pickClass(classes, [{ id: 99 }, { id: 3 }], own)).toBe(0)
    // Entries without an id match nothing, so class 2, which usr1 heads, is chosen at position 3.
    expect(pickClass(classes, [{}, {}], own)).toBe(3)
    expect(pickClass(classes, [], { uniquecode: 'usr7' })).toBe(0)
  })
})

describe('departments', () => {
  it('are the member’s own, named in short and with their heads', () => {
    const own = { uniquecode: 'usr2', mem_id: 12, depart_id: '4' }
    // The header 12 is the memid of usr2, whose code and name fill in the empty headercode.
    expect(departmentsOf(book, own)).toMatchObject([
      { departname: '后勤', uniquecode: 'dep4', headercode: 'usr2', headername: '许' },
    ])
    expect(departmentsOf(book, { ...own, depart_id: '' })).toEqual([])
    expect(departmentsOf(book, { uniquecode: 'par22' })).toHaveLength(3)
  })

  // From 5 the walk passes 4 and ends at 1, whose pid is 0, so the name of 4 remains. '5,4' isn't
  // a number, so no walk starts.
  it.each([
    ['5', '总务处后勤'],
    ['1', ''],
    ['5,4', ''],
    ['', ''],
  ])('of %o title the page with "%s"', (depart_id, name) => {
    expect(divisionOf(book, { depart_id })).toBe(name)
    // Two departments that are each other's parent. The walk must stop at an id it has passed, or
    // it would never end.
    const circle = {
      departes: [
        { id: 1, pid: 2 },
        { id: 2, pid: 1 },
      ],
    }
    expect(divisionOf(circle, { depart_id: '1' })).toBe('')
  })
})

describe('families', () => {
  it('of a student are the guardians and their other children', () => {
    const own = { uniquecode: 'stu1', firstparent: 21, secondparent: 22 }
    const { parent, child } = familyOfStudent(book, own)
    expect([parent.map(({ fromid }) => fromid), child.map(({ fromid }) => fromid)]).toEqual([
      ['par21', 'par22'],
      ['stu2'],
    ])
    expect(familyOfStudent({}, own)).toEqual({ parent: [], child: [] })
  })

  it('of a parent list a child once a class, and once more while a registration waits', () => {
    const own = { uniquecode: 'par22', mem_id: 22 }
    // Matched by uniquecode alone. Its class_id isn't used, so the waiting entry has no class
    // name.
    const regs = [{ uniquecode: 'stu1', name: '小明', class_id: 10 }]
    const { parent, child } = familyOfParent(book, own, regs, classesOf(book, own))
    expect(parent.map(({ fromid }) => fromid)).toEqual(['par21'])
    expect(child.map(childName)).toEqual(['一班 小明', '二班 小明', '小明(待审核)', '低年级 小红(待审核)'])

    const picked = { fromid: 'stu1', classes: { id: 20 } }
    expect(pickChild(child, picked, 102)).toBe(child[1])
    // The class is gone, but stu1 stays selected, although school 102 would lead to stu2.
    expect(pickChild(child, { fromid: 'stu1', classes: { id: 99 } }, 102)).toBe(child[0])
    expect(pickChild(child, { fromid: 'stu9' }, 102)).toBe(child[3])
    expect(pickChild(child, {}, 999)).toBe(child[0])
  })
})

describe('leave roles', () => {
  const departments = book.departes
  // '8,3' as a number is NaN, so it doesn't equal 8. Head codes are split at commas, which finds
  // usr9 in 'usr8,usr9'.
  it.each([
    ['everybody asks for leave', { own: { uniquecode: 'usr3', mem_id: 3, role_id: '15' } }, 'leave'],
    ['position 8 reads copies', { own: { uniquecode: 'usr3', mem_id: 3, role_id: '8' } }, 'ccer'],
    ['… and no other beside it', { own: { uniquecode: 'usr3', mem_id: 3, role_id: '8,3' } }, 'leave'],
    ['the copy list counts', { own: { uniquecode: 'usr3', mem_id: 3 }, sender: [{ id: '3' }] }, 'ccer'],
    [
      'a class head approves',
      { own: { uniquecode: 'usr1', role_id: '8' }, classes: book.classes },
      'ccer,approver',
    ],
    [
      'a department head does, by code',
      { own: { uniquecode: 'usr9', mem_id: 9 }, departments },
      'leave,approver',
    ],
    ['… or by member id', { own: { uniquecode: 'usr2', mem_id: 12 }, departments }, 'leave,approver'],
    ['nobody without a number', { own: { uniquecode: 'guest', mem_id: 0 }, departments }, 'leave'],
  ])('%s', (_, facts, roles) => expect(leaveRoles(facts)).toBe(roles))
})

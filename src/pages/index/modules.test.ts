import { expect, it } from 'vitest'
import { functionList, wayTo, type Visitor } from './modules'

const [platform, classroom, leave, homework] = functionList
const own = { id: 5, grade_id: 8, classname: '一班', classmotto: '勤' }
const visitor = (more: Partial<Visitor> = {}): Visitor => ({
  userInfo: { uniquecode: 'usr1', role_id: '5,15' },
  role: 'teach',
  classes: {},
  child: {},
  ...more,
})
const waiting = { fromid: 'stu1', classmemstatus: -1 }

it.each([
  ['a visitor looks around', platform, visitor({ userInfo: undefined }), { url: platform.route }],
  ['a visitor signs in for a class', classroom, visitor({ userInfo: undefined }), undefined],
  ['a guest sees the platform', platform, visitor({ userInfo: { guest: 1 } }), { url: platform.route }],
  ['a guest sees no leaves', leave, visitor({ userInfo: { guest: '1' } }), '游客不可访问'],
  [
    'a class goes along',
    classroom,
    visitor({ classes: own }),
    { query: { classes: { classname: '一班', classid: 5, gradeid: 8 } } },
  ],
  [
    'a child’s class does, too',
    classroom,
    visitor({ role: 'parent', child: { classes: own } }),
    { url: classroom.route },
  ],
  ['no class, no classroom', classroom, visitor(), '没有班级'],
  ['staff without a class ask for leave', leave, visitor(), { url: leave.route }],
  ['a parent without a child', leave, visitor({ role: 'parent' }), '没有孩子'],
  ['a child that waits', homework, visitor({ role: 'parent', child: waiting }), '孩子等待审核'],
  ['a child without a class', homework, visitor({ role: 'parent', child: { fromid: 'stu1' } }), '没有班级'],
  [
    'the office sees the figures',
    homework,
    visitor({ userInfo: { role_id: '2' } }),
    { url: '/pages_index/homework/stat' },
  ],
  [
    'so does a head with several positions',
    homework,
    visitor({ userInfo: { role_id: '1,15' } }),
    { url: '/pages_index/homework/stat' },
  ],
  ['other positions don’t', homework, visitor({ userInfo: { role_id: '5,25' } }), '没有班级'],
])('%s', (_, module, person, way) => {
  if (typeof way !== 'object') expect(wayTo(module, person)).toBe(way)
  else expect(wayTo(module, person)).toMatchObject(way)
})

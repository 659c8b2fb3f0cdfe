import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { minuteText } from '@/common/times'
import { $uStore } from '@/store'
import { advancedTab, endidsOf, getDataIndex } from './detail'
import { answerOf, getAnswer, getSubmit, withdrawalLoss } from './detail2'
import {
  concernsList,
  deletionLoss,
  detailLink,
  getClassinfo,
  getRate,
  getState,
  getTime,
  timeBounds,
  withCounts,
} from './homework'
import { getTimeList, lessonTimes } from './lessons'
import { checkerName, studentName } from './people'
import { getAnnexList, getNum, isRecording, MINUTE, readWorkFiles, type Task } from './record'
import { rankingOf, timeFields } from './stat'
import {
  emptyForm,
  getTitle,
  hidingQuestion,
  isSameTask,
  recordOf,
  withTime,
  type Extras,
  type TaskForm,
} from './submit'

const at = (day: number, hour: number, minute = 0) => new Date(2024, 2, day, hour, minute).getTime()
const NOW = at(5, 10)
const task = (fields: Partial<Task> = {}): Task => ({
  id: 1,
  type: 1,
  title: '抄写',
  classids: '12,13',
  starttime: at(1, 8),
  endtime: at(5, 20),
  ...fields,
})
const CLASSES = [
  { id: 12, grade_id: 8, stunum: 30 },
  { id: 13, grade_id: 8, stunum: '28' },
]

beforeEach(() => void vi.useFakeTimers({ now: NOW }))
afterEach(() => void vi.useRealTimers())

describe('records', () => {
  it('counts never leave the class size', () => {
    const student = [
      { status: 1, total: 10 },
      { status: 3, total: 7 },
      { status: 4, total: 20 },
      { status: 2, total: 5 },
    ]
    expect(getNum(student, 30)).toEqual([17, 0, 20])
    expect(
      getRate(withCounts(task({ student: { a: { classid: 13, status: 4, total: 29 } } }), CLASSES)),
    ).toBe(50)
    expect([endidsOf(CLASSES), endidsOf([{ id: 12, stunum: 0 }, {}])]).toEqual(['12|30,13|28', ''])
  })

  it('marked pictures take the place of plain ones, in corrections too; broken marks are none', () => {
    const files = { annexlist: '/a.jpg,a|/b.jpg,b', annexlist1: '/c.jpg,c' }
    const work = getAnnexList({
      ...files,
      checkes: JSON.stringify([{ url: '/a.jpg' }, { url: '/c.jpg', result: '/r.png' }]),
    })
    expect([...work.annexlist0, ...work.annexlist10].map(({ url }) => url)).toEqual([
      '/a.jpg',
      '/b.jpg',
      `/r.png?v=${NOW}`,
    ])
    for (const checkes of ['[{', '{"url":1}', '[null]'])
      expect(getAnnexList({ ...files, checkes }).annexlist10[0].url).toBe('/c.jpg')
  })
})

describe('the list', () => {
  it.each([
    [-5, '0分钟'],
    [59, '59分钟'],
    [60, '1时0分'],
    [1440, '1天0时0分'],
  ])('%i minutes left read %s', (minutes, text) => {
    expect(getTime(NOW + minutes * MINUTE)).toBe(text)
  })

  const late = [{ status: 1, create_time: at(5, 9) }]
  it.each<[Partial<Task>, string]>([
    [{}, '去提交'],
    [{ status: 1 }, '已结束'],
    [{ endtime: at(5, 8) }, '已截止'],
    [{ endtime: at(5, 8), delay: 1 }, '去补交'],
    [{ endtime: at(5, 8), delay: 1, student: late }, '已补交'],
    [{ endtime: at(4, 8), delay: 1, student: late }, '已提交'],
    [{ endtime: at(4, 8), student: [{ status: 2 }] }, '去订正'],
  ])('%o offers %s', (fields, text) => expect(getState(task(fields))?.text).toBe(text))

  it.each([
    [2, '2024-03-04', '2024-03-05'],
    [4, '2024-03-04', '2024-03-10'],
    [5, '2024-03-01', '2024-03-31'],
    [6, '2023-12-05', '2024-03-05'],
  ])('date filter %i asks from %s to %s', (filter, start_time_start, start_time_end) =>
    expect(timeBounds(true, 1, filter)).toEqual({ start_time_start, start_time_end }),
  )

  it('a task opens on a class that has work waiting, and not before its start', () => {
    const row = withCounts(task({ student: [{ classid: 13, status: 3, total: 1 }] }), CLASSES)
    expect(detailLink(row, CLASSES, 0, true)).toMatchObject({ query: { classid: 13 } })
    expect(detailLink(row, CLASSES, 2, true)).toMatchObject({ query: { classid: '12' } })
    expect(detailLink(task({ starttime: at(6, 8) }), CLASSES, 0, false)).toBe('未开始!')
    expect(detailLink(task({ type: 2, classids: '', gradeid: 9 }), CLASSES, 0, true)).toBe('没有班级信息')
  })

  it('a grade’s task belongs to the classes that it names, and else to all of the grade', () => {
    const fields = { type: 2, gradeid: 7, student: [{ classid: 13, status: 1, total: 7 }] }
    const named = withCounts(task({ ...fields, classids: '13,14' }), CLASSES)
    expect(named.getNum).toEqual([7, 21, 0])
    expect(detailLink(named, CLASSES, 0, true)).toMatchObject({ query: { gradeid: 7, classid: '13' } })
    expect(getClassinfo(named, CLASSES, [{ value: 7, text: '六年级' }])).toEqual(['六年级'])
    expect(withCounts(task({ ...fields, classids: '', gradeid: 8 }), CLASSES).stunum).toBe(58)
  })

  const student = [
    { classid: 12, status: 0, total: 9 },
    { classid: 12, status: 1, total: 8 },
    // The service may send numbers as texts.
    Object.assign({ classid: '13', status: 4, total: 4 }, { total: '4' }),
  ]
  it.each<[Partial<Task>, string]>([
    [{}, ''],
    [{ student }, '12名学生的作业将一并删除，无法恢复'],
    [{ student, classids: '13' }, '4名学生的作业将一并删除，无法恢复'],
    [{ student, type: 2, classids: '' }, '至少12名学生的作业将一并删除，无法恢复'],
    [{ type: 2 }, '其他班级的作业也会一并删除，无法恢复'],
    [{ type: 2, starttime: at(6, 8) }, ''],
  ])('deleting %o takes along: %s', (fields, text) => expect(deletionLoss(task(fields))).toBe(text))

  it('a class that left the task counts no longer', () => {
    const row = withCounts(task({ student, classids: '13' }), CLASSES)
    expect(row.getNum).toEqual([0, 24, 4])
    expect(detailLink(row, CLASSES, 0, true)).toMatchObject({ query: { classid: '13' } })
  })

  it("follows only the other side's notices about its rows", () => {
    const hears = (action: string, homeworkid: number, isTeacher: boolean) =>
      concernsList({ _type: 'Course.HomeworkStudent', action, homeworkid }, [task()], isTeacher, 1)
    expect([
      hears('submit', 1, true),
      hears('submit', 2, true),
      hears('check', 1, true),
      hears('check', 1, false),
    ]).toEqual([true, false, false, true])
  })
})

describe('publishing', () => {
  const extras: Extras = {
    annexlist: [],
    answerlist: [],
    classids: [12],
    gradeid: 8,
    subject: '数学',
    hasTimetable: false,
  }
  const form = (fields: Partial<TaskForm> = {}) => ({ ...emptyForm(1), content: '口算', ...fields })

  it('fills in what was left open', () => {
    expect(recordOf(form({ answerflag: 2 }), extras)).toMatchObject({
      title: '03月05日(周二)数学任务',
      starttime: '2024-03-05 10:00',
      answertime: '2024-03-05 23:59',
      annexlist: null,
      delay: 0,
    })
    expect(getTitle('', at(10, 8))).toBe('03月10日(周日)')
    expect(recordOf(form({ id: 3, starttime: at(1, 8), endtime: at(2, 8) }), extras)).toMatchObject({ id: 3 })
  })

  it.each<[Partial<TaskForm>, Partial<Extras>, string]>([
    [{ content: ' \n' }, {}, '作业内容为空'],
    [{}, { hasTimetable: true }, '未选择时间'],
    [{ endtime: at(5, 9) }, {}, '结束时间小于当前时间'],
    [{ starttime: at(6, 9) }, {}, '结束时间不得小于开始时间!'],
    [{ answerflag: 2, answertime: at(5, 9) }, {}, '答案显示时间不得小于开始时间!'],
    [{}, { classids: [] }, '未选择班级'],
    [{}, { classids: [], areClassesMissing: true }, '请等待初始化'],
    [{}, { answerlist: [{ path: 'blob:a', progress: -1 }] }, '内容还未上传完成!'],
  ])('refuses %o %o', (fields, more, text) =>
    expect(recordOf(form(fields), { ...extras, ...more })).toBe(text),
  )

  it.each<[object, boolean]>([
    [{ starttime: at(5, 10) / 1000, subject: '语文' }, true],
    [{ type: '1', semester: '0', delay: '0' }, true],
    [{ starttime: '2024-03-05 10:02' }, false],
    [{ annexlist: '/uploads/b.jpg,b.jpg' }, false],
    [{ subjectid: 2 }, false],
  ])('recognises the task that was sent, but no other: %o', (changes, isSame) => {
    const annexlist = [{ url: '/uploads/a.jpg', name: 'a.jpg' }]
    const sent = recordOf(form({ subjectid: 1 }), { ...extras, annexlist }) as Task
    expect(isSameTask({ ...sent, id: 1, ...changes }, sent)).toBe(isSame)
  })

  it('asks before the works of a class disappear', () => {
    const classes = CLASSES.map((one, place) => ({ ...one, username: `${place + 1}班` }))
    const student = [
      { classid: 12, status: 1, total: 4 },
      { classid: 12, status: 4, total: 4 },
      { classid: 13, status: 0, total: 3 },
    ]
    const ordinary = form({ classids: '12,13', student })
    expect(hidingQuestion(ordinary, { classids: '13' }, classes)).toEqual([
      '确认取消1班吗？',
      '已有8份作业，其中4份已批改，取消后将看不到',
    ])
    expect(hidingQuestion(ordinary, { classids: '12' }, classes)).toBeUndefined()
    const collective = form({ type: 2, gradeid: '8', student })
    expect(hidingQuestion(collective, { gradeid: 9 }, classes)?.[1]).toMatch('至少已有8份')
    expect(hidingQuestion(collective, { gradeid: 8 }, classes)).toBeUndefined()
  })

  it('later times move along with an earlier one', () => {
    const timed = form({ answerflag: 2, answertime: at(5, 21) })
    const { endtime, answertime } = withTime(timed, 'starttime', at(7, 8))
    expect([endtime, answertime].map(minuteText)).toEqual(['2024-03-07 23:59', '2024-03-07 23:59'])
    expect(withTime(timed, 'endtime', at(6, 8)).answertime).toBe(at(6, 8))
  })

  it("finds Sunday's lessons, with the times of their own periods", () => {
    const timetable = {
      type: 2,
      gradeid: 8,
      nums: 3,
      timelist: '8:00-8:45|9:00-9:45|10:00-10:45',
      items: { a: { numth: '7', numtext: '|1,5|1' } },
    }
    const lessons = getTimeList(timetable, '2024-03-10', [{ value: 1, text: '语文' }])
    expect(lessons.map((lesson) => lessonTimes('2024-03-10', lesson))).toEqual([
      { starttime: at(10, 9), endtime: at(10, 9, 45) },
    ])
  })
})

describe("the teacher's page", () => {
  it('moves on from an empty tab, but never from the last', () => {
    expect([advancedTab(0, [0, 3, 1]), advancedTab(0, [0, 0, 4]), advancedTab(2, [4, 0, 0])]).toEqual([
      1, 2, 2,
    ])
  })

  it('level 0 is a grade to filter by; a search ignores the tab, but leaves the missing ones alone', () => {
    const rows = [
      { status: 4, level: 0, username: '甲' },
      { status: 4, level: null, username: '乙' },
      { status: 1, username: '丙' },
    ].map(getAnnexList)
    const names = (search: string, tab = 2) =>
      getDataIndex(rows, { tab, filter: '不合格', search, endtime: NOW }).map(({ username }) => username)
    expect([names(''), names('丙'), names('丙', 1)]).toEqual([['甲'], ['丙'], []])
  })
})

describe("the student's page", () => {
  it('recordings go first, and are known again whatever their format', () => {
    const answer = answerOf(
      2,
      '好了',
      [{ url: '/v.webm', type: 'audio', duration: 4200 }],
      [{ url: '/f.webm', name: 'f', type: 'video', duration: 9 }],
    )
    const annexlist1 = '/v.webm,audio,4200|/f.webm,f,video'
    expect(answer).toEqual({ content1: '好了', annexlist1 })
    expect(readWorkFiles(`${annexlist1}|/old.mp3`).map(isRecording)).toEqual([true, false, true])
    expect([answerOf(0, '', [], []), answerOf(0, '好了', [], [])]).toEqual([
      '未提交作业内容',
      '未上传规定格式内容',
    ])
  })

  it.each<[Partial<Task>, number, string]>([
    [{}, 1, ''],
    [{ endtime: at(5, 9) }, 1, '已过截止时间，撤回后不能再提交'],
    [{ endtime: at(5, 9), delay: 1 }, 1, ''],
    [{ status: 1 }, 1, '任务已结束，撤回后不能再提交'],
    [{ status: 1 }, 3, ''],
  ])('withdrawing from %o in status %i says: %s', (fields, status, text) =>
    expect(withdrawalLoss(task(fields), status)).toBe(text),
  )

  it('closes a day after the deadline when late work is taken; a return locks the answer again', () => {
    expect([at(4, 10), at(4, 9, 59)].map((endtime) => getSubmit(task({ endtime, delay: 1 }), 0))).toEqual([
      false,
      true,
    ])
    expect([0, 1, 2, 3, 4].map((status) => getAnswer(task({ answerflag: 1 }), status))).toEqual([
      false,
      true,
      false,
      true,
      true,
    ])
  })
})

it('a work names its student after he has left, and the teacher who graded it', () => {
  $uStore('vuex_contact', {
    stumem: [{ fromid: 'stu1', username: '甲' }],
    mems: [{ fromid: 'usr2', username: '王敏' }],
  })
  expect([
    studentName({ stuid: 'stu1', stuname: '旧名' }),
    studentName({ stuid: 'stu2', stuname: '乙' }),
  ]).toEqual(['甲', '乙'])
  const teachers = [{ checker: 'usr2' }, { checker: 'usr3', checkname: '李强' }, {}].map((work) =>
    checkerName(work, task({ sendername: '林晓琳' })),
  )
  expect(teachers).toEqual(['王敏', '李强', '林晓琳'])
})

it("statistics: a teacher's rows add up, and ranges cover whole days", () => {
  const teach = [{ sendername: '乙', total: '5' }, [{ sendername: '甲', total: 3 }, { total: 4 }]]
  expect(rankingOf({ teach }, '', 1)).toMatchObject([{ memname: '甲', total: 7 }])
  expect(timeFields('本周')).toEqual({
    start_time_start: '2024-03-04 00:00',
    start_time_end: '2024-03-10 23:59',
  })
  expect(timeFields('所有学期')).toEqual({})
})

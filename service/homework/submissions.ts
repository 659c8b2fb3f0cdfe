import {
  announce,
  classesOf,
  Done,
  found,
  nameOf,
  nextId,
  notify,
  records,
  refuse,
  settleLinks,
  teachersOf,
  text,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import {
  classesOfTask,
  dueAnswer,
  givenTexts,
  isClosed,
  linkTo,
  mayMark,
  ownStudent,
  submissionView,
  UNTOUCHED,
  wasHandedIn,
  withGuardians,
  WORK,
} from './records.ts'
import type { Submission } from './records.ts'

const { opened, submitted, returned, corrected, graded } = WORK
const EXCELLENT = 3
const NO_WORK = '作业记录不存在'
const NOT_MY_CLASS = '只有本班老师可以批改'

const taskOf = ({ school }: Call, id: unknown) => found(school.homework.tasks, id, '作业已经删除')

/** The task, student and class that a student's request is about, and the submission if there is one. */
function placeOf(call: Call) {
  const { school, params } = call
  const student = ownStudent(call, params.stuid)
  const task = taskOf(call, params.homeworkid)
  const work = school.homework.submissions.find(
    ({ homeworkid, stuid }) => homeworkid === task.id && stuid === student.uniquecode,
  )
  const own = classesOf(school, student)
  const classes = classesOfTask(school, task)
  // After a change of class, a submission stays with the former one. What wasn't handed in follows the student.
  const isHandedIn = work && wasHandedIn(work)
  const schoolClass =
    classes.find(({ id }) => isHandedIn && id === work.classid) ??
    classes.find((row) => own.includes(row)) ??
    refuse('这不是本班的任务')
  if (task.starttime > school.clock.now()) refuse('未开始!')
  return { student, task, schoolClass, work }
}

function openWork(call: Call): Submission {
  const { student, task, schoolClass, work } = placeOf(call)
  const place = { classid: schoolClass.id, gradeid: schoolClass.grade_id }
  if (work) return wasHandedIn(work) ? work : Object.assign(work, place)
  const fresh = {
    ...UNTOUCHED,
    ...place,
    id: nextId(call.school),
    homeworkid: task.id,
    stuid: student.uniquecode,
    school_id: task.school_id,
    create_time: call.school.clock.now(),
  }
  call.school.homework.submissions.push(fresh)
  return fresh
}

function ownWork(call: Call): Submission {
  const work = found(call.school.homework.submissions, call.params.id, NO_WORK)
  ownStudent(call, work.stuid)
  return work
}

function workToMark(call: Call): Submission {
  const { school, member, params } = call
  const work = found(school.homework.submissions, params.id, NO_WORK)
  return mayMark(school, member, taskOf(call, work.homeworkid), work.classid) ? work : refuse(NOT_MY_CLASS)
}

function need(work: Submission, statuses: number[], message: string) {
  if (!statuses.includes(work.status)) refuse(message)
}

/** Stores the submission or, if it was returned, its correction. Marks on removed pictures are removed, too. */
function hand(work: Submission, fields: Fields) {
  const isCorrection = work.status === returned || work.status === corrected
  const names = isCorrection ? (['content1', 'annexlist1'] as const) : (['content', 'annexlist'] as const)
  Object.assign(work, givenTexts(fields, ...names))
  const urls = `${work.annexlist}|${work.annexlist1}`.split('|').map((item) => item.split(',')[0])
  const marks = records(work.checkes).filter(({ url }) => urls.includes(text(url)))
  work.checkes = marks.length ? JSON.stringify(marks) : ''
}

function handIn(call: Call, work: Submission, status: number, action: string) {
  const changed = { ...work }
  hand(changed, call.params)
  if (!(status === corrected ? changed.annexlist1 : changed.annexlist)) refuse('未上传规定格式内容')
  Object.assign(work, changed, { status })
  settleLinks(call, linkTo(work.homeworkid, work.stuid))
  const { msg, data } = toTeachers(call, work, action, '提交成功')
  return new Done(msg, data, dueAnswer(call.school, taskOf(call, work.homeworkid), work))
}

const noticeOf = ({ homeworkid }: Submission, action: string) => ({
  _type: 'Course.HomeworkStudent',
  action,
  homeworkid,
})

function toTeachers(call: Call, work: Submission, action: string, msg: string) {
  announce(call, teachersOf(call.school, work.classid), noticeOf(work, action))
  return new Done(msg, work.id)
}

function toFamily(call: Call, work: Submission, action: string, msg: string) {
  const student = call.school.members.filter(({ uniquecode }) => uniquecode === work.stuid)
  announce(call, withGuardians(call.school, student), noticeOf(work, action))
  return new Done(msg, work.id)
}

function tellReturned(call: Call, { homeworkid, stuid, repulse }: Submission) {
  const { school, member } = call
  const student = school.members.filter(({ uniquecode }) => uniquecode === stuid)
  const about = `${member.name}老师打回了${nameOf(school, stuid)}的作业「${taskOf(call, homeworkid).title}」`
  notify(call, withGuardians(school, student), {
    title: '作业被打回',
    content: repulse ? `${about}：${repulse}` : about,
    ...linkTo(homeworkid, stuid),
  })
}

export const submissions: Family = {
  'GET /Course.HomeworkStudent/index': (call) => {
    const { school, member, params } = call
    const task = taskOf(call, params.homeworkid)
    const classid = whole(params.classid)
    if (!mayMark(school, member, task, classid)) refuse(NOT_MY_CLASS)
    const rows = school.homework.submissions
      .filter((work) => work.homeworkid === task.id && work.classid === classid)
      .sort((a, b) => b.create_time - a.create_time)
    return { rows: rows.map((work) => submissionView(school, work)), total: rows.length }
  },

  'GET /Course.HomeworkStudent/view': (call) => {
    const { school } = call
    const { task, schoolClass, work } = placeOf(call)
    if (!work) return ''
    // Only show others' submissions after grading, or they would reveal the answers.
    const classmates = task.visible && work.status === graded ? school.homework.submissions : []
    const goods = classmates
      .filter(({ homeworkid, classid }) => homeworkid === task.id && classid === schoolClass.id)
      .filter(({ status, level }) => status === graded && level === EXCELLENT)
      .map((good) => submissionView(school, good))
    const beside = { classname: schoolClass.classname, goods, ...dueAnswer(school, task, work) }
    return { ...submissionView(school, work), ...beside }
  },

  'POST /Course.HomeworkStudent/look': (call) => openWork(call).id,

  'POST /Course.HomeworkStudent/submit': (call) => {
    const now = call.school.clock.now()
    const work = openWork(call)
    need(work, [opened], '作业已经提交')
    if (isClosed(taskOf(call, work.homeworkid), now)) refuse('已过截止时间,不支持补交')
    const reply = handIn(call, work, submitted, 'submit')
    work.create_time = now
    return reply
  },

  'POST /Course.HomeworkStudent/update': (call) => {
    const work = ownWork(call)
    need(work, [submitted, corrected], '老师已经批改或打回，不能修改')
    return handIn(call, work, work.status, 'update')
  },

  'POST /Course.HomeworkStudent/revise': (call) => {
    const work = ownWork(call)
    need(work, [returned], '只有被打回的作业可以订正')
    return handIn(call, work, corrected, 'revise')
  },

  'POST /Course.HomeworkStudent/withdraw': (call) => {
    const work = ownWork(call)
    need(work, [submitted, corrected], '老师已经批改或打回，不能撤回')
    hand(work, { content: '', annexlist: '', content1: '', annexlist1: '' })
    work.status = work.status === submitted ? opened : returned
    return toTeachers(call, work, 'withdraw', '撤回成功')
  },

  'POST /Course.HomeworkStudent/check': (call) => {
    const { params, member } = call
    const work = workToMark(call)
    need(work, [submitted, returned, corrected, graded], '学生还没有提交或已经撤回')
    if (text(params.level) !== '') {
      const level = whole(params.level, -1)
      need(work, [submitted, corrected, graded], '作业已打回，请等待学生订正')
      if (level < 0 || level > EXCELLENT) refuse('请选择评级!')
      Object.assign(work, givenTexts(params, 'review', 'reviewlist', 'reviewaudio'), {
        level,
        status: graded,
        repulse: '',
      })
    }
    Object.assign(work, givenTexts(params, 'checkes'), { checker: member.uniquecode })
    return toFamily(call, work, 'check', '批改成功')
  },

  'POST /Course.HomeworkStudent/repulse': (call) => {
    const work = workToMark(call)
    need(work, [submitted, corrected, graded], '只能打回已提交的作业')
    const ungraded = { status: returned, level: null, praise: 0, checker: call.member.uniquecode }
    Object.assign(work, givenTexts(call.params, 'repulse', 'checkes'), ungraded)
    tellReturned(call, work)
    return toFamily(call, work, 'repulse', '打回成功')
  },

  'POST /Course.HomeworkStudent/praise': (call) => {
    const work = workToMark(call)
    need(work, [graded], '批改后才能点赞')
    work.praise = work.praise ? 0 : 1
    return toFamily(call, work, 'praise', work.praise ? '已点赞' : '已取消点赞')
  },
}

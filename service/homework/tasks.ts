import {
  announce,
  classesOf,
  Done,
  foundInMySchool,
  GRADES,
  hasPosition,
  homeSchool,
  isFromOutside,
  isStaff,
  list,
  mine,
  moment,
  nameOf,
  nextId,
  notify,
  pageOf,
  passes,
  records,
  refuse,
  removeRow,
  settleLinks,
  studentsOf,
  SUBJECTS,
  text,
  textOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields, Member, School } from '../core/index.ts'
import {
  ANSWER,
  classesOfTask,
  COLLECTIVE,
  dueAnswer,
  familiesOf,
  FINISHED,
  givenTexts,
  gradeClasses,
  isClosed,
  linkTo,
  minuteText,
  ORDINARY,
  ownStudent,
  startsWithin,
  submissionView,
  teaches,
  wasHandedIn,
  withGuardians,
  WORK,
} from './records.ts'
import type { Task } from './records.ts'
import { syncedResource, syncTarget } from './sync.ts'

const PUBLISHERS = [5, 6, 7]
const GONE = '作业已经删除'
/** The app sends these states for the first tab, which shows the tasks without a submission. */
const NOT_HANDED_IN = '1,3,4'

export const BLANK_TASK = {
  year: '',
  semester: 0,
  type: ORDINARY,
  title: '',
  subjectid: 0,
  content: '',
  method: 1,
  classids: '',
  gradeid: '',
  gradeclasses: '',
  starttime: 0,
  endtime: 0,
  visible: 2,
  delay: 0,
  answerflag: 0,
  answertime: 0,
  answer: '',
  answerlist: '',
  annexlist: '',
  status: 0,
  comment: '',
}

/** How the list of tasks differs between members. */
interface Reader {
  sees(task: Task): boolean
  /** Whether the task is for a class that the student has left. */
  isFormer(task: Task): boolean
  isInTab(task: Task, status: string): boolean
  tabOf(task: Task): number
  student(task: Task): object[]
  /** The part of the task's answer that can be read. */
  answer(task: Task): object
}

function teacherReader({ school, member }: Call): Reader {
  const own = classesOf(school, member)
  const ownOf = (task: Task) => classesOfTask(school, task).filter((row) => own.includes(row))
  return {
    sees: (task) =>
      task.sender === member.uniquecode || (!isFromOutside(member, task) && ownOf(task).length > 0),
    isFormer: () => false,
    isInTab: (task, status) => passes(status, task.status),
    tabOf: (task) => (task.status === FINISHED ? 2 : Number(task.starttime <= school.clock.now())),
    student(task) {
      const classes = ownOf(task)
      const counts = new Map<string, { classid: number; status: number; total: number }>()
      for (const { homeworkid, classid, status } of school.homework.submissions) {
        if (homeworkid !== task.id || !classes.some(({ id }) => id === classid)) continue
        const key = `${classid}-${status}`
        counts.set(key, { classid, status, total: (counts.get(key)?.total ?? 0) + 1 })
      }
      return [...counts.values()]
    },
    answer: ({ answer, answerlist }) => ({ answer, answerlist }),
  }
}

function studentReader({ school, params }: Call, student: Member): Reader {
  const own = classesOf(school, student)
  const workOn = (task: Task) =>
    school.homework.submissions.filter(
      (work) => work.homeworkid === task.id && work.stuid === student.uniquecode,
    )
  const isInTab = (task: Task, status: string) =>
    passes(status, workOn(task)[0]?.status ?? WORK.opened) !== (status === NOT_HANDED_IN)
  const isForClass = (task: Task) => classesOfTask(school, task).some((row) => own.includes(row))
  const isFormer = (task: Task) => !isForClass(task) && workOn(task).some(wasHandedIn)
  return {
    sees: (task) => isForClass(task) || isFormer(task),
    isFormer,
    isInTab,
    tabOf: (task) => whole(records(params.tabs).find((tab) => isInTab(task, text(tab.status)))?.value),
    student: (task) => workOn(task).map((work) => submissionView(school, work)),
    answer: (task) => ({
      ...dueAnswer(school, task, workOn(task)[0]),
      hasanswer: Number(Boolean(task.answer || task.answerlist)),
    }),
  }
}

function matches(school: School, task: Task, params: Fields): boolean {
  return (
    task.title.includes(text(params.title)) &&
    passes(params.type, task.type) &&
    passes(params.subjectid, task.subjectid) &&
    passes(params.year, task.year) &&
    startsWithin(task, params) &&
    classesOfTask(school, task).some(({ id }) => passes(params.classid, id))
  )
}

function rowOf(school: School, task: Task, reader: Reader) {
  const classes = task.type === COLLECTIVE ? [] : classesOfTask(school, task)
  return {
    ...task,
    classids: task.classids || task.gradeclasses,
    gradeclasses: undefined,
    starttime: minuteText(task.starttime),
    endtime: minuteText(task.endtime),
    answertime: minuteText(task.answertime),
    sendername: nameOf(school, task.sender),
    classnames: classes.map(({ classname }) => classname).join(','),
    gradename: GRADES.find(({ value }) => String(value) === task.gradeid)?.text ?? '',
    resourceid: syncedResource(school, task),
    student: reader.student(task),
    ...reader.answer(task),
  }
}

function index(call: Call) {
  const { school, member, params } = call
  const reader = isStaff(member) ? teacherReader(call) : studentReader(call, ownStudent(call, params.memcode))
  const seen = school.homework.tasks
    .filter(reader.sees)
    .sort((a, b) => b.starttime - a.starttime || b.id - a.id)
  const wanted = seen.filter(
    (task) =>
      reader.isInTab(task, text(params.status)) &&
      matches(school, task, reader.isFormer(task) ? { ...params, classid: '' } : params),
  )
  const { rows, total } = pageOf(wanted, params)
  const linked = seen.find(({ id }) => id === whole(params.msgid))
  return {
    rows: rows.map((task) => rowOf(school, task, reader)),
    total,
    yearArr: [...new Set(seen.map(({ year }) => year).filter(Boolean))],
    evaluate: isStaff(member) ? syncTarget(school, member) : '',
    ...(text(params.msgid) && { msgidable: linked ? 1 : 0, msgidstatus: linked ? reader.tabOf(linked) : 0 }),
  }
}

/** A copy of the task with the form's fields, after checking them. */
function withForm({ school, member, params }: Call, stored: Task): Task {
  const texts = givenTexts(
    params,
    'year',
    'title',
    'content',
    'answer',
    'answerlist',
    'annexlist',
    'classids',
    'gradeid',
  )
  const task = { ...stored, ...texts }
  for (const name of ['semester', 'subjectid', 'method', 'visible', 'delay', 'answerflag'] as const)
    task[name] = whole(params[name], task[name])
  for (const name of ['starttime', 'endtime', 'answertime'] as const)
    if (params[name] !== undefined) task[name] = moment(params[name])
  task[task.type === COLLECTIVE ? 'classids' : 'gradeid'] = ''
  // The classes may still move up before the task starts.
  if (task.gradeid !== stored.gradeid || stored.starttime > school.clock.now())
    task.gradeclasses = gradeClasses(school, task)

  if (!task.content && !task.annexlist) refuse('作业内容为空')
  if (!task.starttime || !task.endtime) refuse('未选择时间')
  if (task.endtime < task.starttime) refuse('结束时间不得小于开始时间!')
  if (task.answerflag === ANSWER.timed && !task.answertime) refuse('未选择答案显示时间')
  const taught = classesOfTask(school, task).filter(({ id }) => teaches(school, member, id))
  if (!taught.length || taught.length < list(task.classids).length) refuse('只能给自己任教的班级发布')
  return task
}

export function ownTask({ school, member }: Call, id: unknown): Task {
  return mine(
    foundInMySchool(school.homework.tasks, id, member, GONE),
    'sender',
    member,
    '只有发布人可以操作',
  )
}

function tell(call: Call, task: Task, action: string, receivers = familiesOf(call.school, task)) {
  announce(call, receivers, { _type: 'Course.Homework', action, id: task.id })
}

export const tasks: Family = {
  'GET /Course.Homework/index': index,

  'POST /Course.Homework/add': (call) => {
    const { school, member, params } = call
    if (!isStaff(member) || !hasPosition(member, ...PUBLISHERS)) refuse('没有发布任务的权限')
    const type = whole(params.type) === COLLECTIVE ? COLLECTIVE : ORDINARY
    if (type === COLLECTIVE && !member.school_id) refuse('只能给自己任教的班级发布')
    const owner = { school_id: homeSchool(school, member), sender: member.uniquecode }
    const task = withForm(call, { ...BLANK_TASK, ...owner, id: nextId(school), type })
    school.homework.tasks.push(task)
    tell(call, task, 'add')
    return new Done('发布成功', task.id)
  },

  'POST /Course.Homework/update': (call) => {
    const task = ownTask(call, call.params.id)
    const before = familiesOf(call.school, task)
    const wasTimed = task.starttime > call.school.clock.now()
    Object.assign(task, withForm(call, task))
    // A list only handles "update" if it already contains the task, so others need "add".
    const gained = familiesOf(call.school, task).filter((person) => wasTimed || !before.includes(person))
    tell(call, task, 'add', gained)
    tell(call, task, 'update', before)
    return new Done('修改成功', task.id)
  },

  'POST /Course.Homework/delete': (call) => {
    const task = ownTask(call, call.params.ids)
    const tables = call.school.homework
    removeRow(tables.tasks, task)
    tables.submissions = tables.submissions.filter(({ homeworkid }) => homeworkid !== task.id)
    settleLinks(call, linkTo(task.id))
    tell(call, task, 'delete')
    return new Done('删除成功', 1)
  },

  'POST /Course.Homework/setend': (call) => {
    const task = ownTask(call, call.params.id)
    task.status = whole(call.params.status) === FINISHED ? FINISHED : 0
    if (task.status === FINISHED) settleLinks(call, linkTo(task.id))
    tell(call, task, 'setend')
    return new Done(task.status === FINISHED ? '任务已完成' : '任务已重置', 1)
  },

  'POST /Course.Homework/comment': (call) => {
    const task = ownTask(call, call.params.id)
    Object.assign(task, givenTexts(call.params, 'comment'))
    tell(call, task, 'comment')
    return new Done('评价成功', 1)
  },

  'POST /Course.Homework/remind': (call) => {
    const { school, member, params } = call
    const task = foundInMySchool(school.homework.tasks, params.id, member, GONE)
    if (isClosed(task, school.clock.now()))
      refuse(
        task.status === FINISHED ? '任务已完成，发布人重置后才能提醒' : '已过截止时间，发布人修改后才能提醒',
      )
    const taught = classesOfTask(school, task).filter(({ id }) => teaches(school, member, id))
    // Some may have handed in their work since the teacher opened the page.
    const handedIn = school.homework.submissions.flatMap((work) =>
      work.homeworkid === task.id && wasHandedIn(work) ? work.stuid : [],
    )
    const named = list(params.stuid).filter((code) => !handedIn.includes(code))
    // A student may be in two of the classes.
    const addressed = new Set(taught.flatMap(({ id }) => studentsOf(school, id)))
    const students = [...addressed].filter(({ uniquecode }) => named.includes(uniquecode))
    if (!students.length) refuse('没有可以提醒的学生')
    const subject = textOf(SUBJECTS, task.subjectid)
    // Guardians get a separate message for each child.
    for (const student of students)
      notify(call, withGuardians(school, [student]), {
        title: '作业提醒',
        content: `${member.name}老师提醒：${student.name}的${subject}任务「${task.title}」还没有提交，${minuteText(task.endtime)}截止。`,
        ...linkTo(task.id, student.uniquecode),
      })
    return new Done(`已提醒${students.length}名学生`, 1)
  },
}

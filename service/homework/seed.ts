import {
  DAY,
  HOUR,
  list,
  MINUTE,
  named,
  nextId,
  SAMPLES,
  SCHOOL_ID,
  staffOf,
  startOfDay,
  studentsOf,
  termAt,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { markedPhotograph, photograph } from './pages.ts'
import { classesOfTask, COLLECTIVE, FINISHED, gradeClasses, UNTOUCHED, WORK } from './records.ts'
import type { HomeworkTables, Submission, Task } from './records.ts'
import { BLANK_TASK } from './tasks.ts'

const VOICE = `${SAMPLES.sound},audio,4000`
const WORKSHEET = `${SAMPLES.pdf},练习单.pdf`

/** The states that a student's submission can have. "unread" has no record. */
const STATES = {
  opened: { status: WORK.opened },
  submitted: { status: WORK.submitted },
  late: { status: WORK.submitted, content: '昨天请假了，今天补上。' },
  wide: { status: WORK.submitted, content: '写在横开的本子上。' },
  returned: { status: WORK.returned, repulse: '有两处错误，请订正后再交。' },
  corrected: { status: WORK.corrected, repulse: '漏了最后一处，请补全。', content1: '已经补全了。' },
  excellent: { status: WORK.graded, level: 3, praise: 1, review: '书写工整，全部正确。', reviewaudio: VOICE },
  good: {
    status: WORK.graded,
    level: 2,
    review: '个别地方写得太快，再检查一遍。',
    reviewlist: `${SAMPLES.picture},范例.jpg`,
  },
  fair: { status: WORK.graded, level: 1 },
  failed: { status: WORK.graded, level: 0, review: '错误较多，课后来找老师。' },
} satisfies Record<string, Partial<Submission>>

type State = keyof typeof STATES | 'unread'

/** The states of the other students, repeated for the whole class: for a running task, and for one that was graded. */
const RUNNING: State[] = [
  'submitted',
  'excellent',
  'wide',
  'unread',
  'good',
  'corrected',
  'opened',
  'returned',
  'fair',
  'unread',
  'failed',
]
const MARKED: State[] = ['good', 'excellent', 'fair', 'good', 'unread', 'excellent', 'good', 'failed', 'fair']

/** A task. Start and deadline are about this many hours from now; `own` is the state of `student` and his sister. */
type Draft = [title: string, content: string, start: number, end: number, own: State, more?: Partial<Task>]

const DRAFTS: Draft[] = [
  ['《春》预习', '朗读课文两遍，圈出生字词。', 20, 48, 'unread'],
  [
    '古诗抄写',
    '把本周学的古诗各抄写一遍，拍照上传。',
    -2,
    30,
    'unread',
    { answer: '见课本第四课，注意“澹”“竦”“峙”三个字。', annexlist: WORKSHEET },
  ],
  ['课文朗读', '有感情地朗读《济南的冬天》第三段。', -4, 28, 'opened', { method: 3 }],
  [
    '随堂默写',
    '默写《观沧海》，写完拍照上传。',
    -6,
    6,
    'submitted',
    {
      type: COLLECTIVE,
      classids: '',
      gradeid: '8',
      answerflag: 1,
      answer: '东临碣石，以观沧海。水何澹澹，山岛竦峙。',
    },
  ],
  ['我的读书角', '用照片、视频或录音介绍家里的读书角。', -8, 96, 'unread', { method: 0, visible: 0 }],
  ['字词订正', '订正听写中的错字，每个写三遍。', -22, 24, 'returned'],
  [
    '名句积累',
    '摘抄五句写景的诗句。',
    -26,
    20,
    'corrected',
    { answerflag: 2, answer: '示例：海日生残夜，江春入旧年。', answerlist: WORKSHEET },
  ],
  ['周记一篇', '记一件本周印象最深的事，不少于四百字。', -50, -5, 'unread', { delay: 1 }],
  ['生字练习', '完成练字本第十二页。', -54, -8, 'late', { delay: 1 }],
  ['成语故事讲述', '录一段两分钟以内的视频，讲一个成语故事。', -76, -30, 'unread', { method: 2 }],
  [
    '古诗默写',
    '默写第一单元的三首古诗。',
    -100,
    -60,
    'excellent',
    { comment: '多数同学书写认真，易错字课上再讲。', answer: '见课本第十四、十五页。' },
  ],
  ['读书笔记', '整理名著第一章的读书笔记，以文件提交。', -124, -70, 'good', { method: 4, visible: 0 }],
  ['单元思维导图', '画出第二单元的思维导图。', -150, 40, 'unread', { status: FINISHED }],
  ['硬笔书法', '临写一首五言律诗。', -200, -150, 'failed', { status: FINISHED }],
]

const QUICK_COMMENTS = ['书写工整，继续保持！', '有错别字，请认真订正。', '比上次进步很大！']
/** Tasks that are repeated weekly, by subject. */
const ROUTINES: Record<string, [title: string, content: string][]> = {
  1: [
    ['课后练习', '完成练习册的对应内容，拍照上传。'],
    ['单元复习', '背诵本单元的必背段落，默写后拍照。'],
    ['错题整理', '把单元测验的错题抄到错题本上。'],
  ],
  2: [
    ['课后练习', '完成课本本节习题，写清解题步骤。'],
    ['单元复习', '整理本单元的公式，每个配一道例题。'],
    ['错题整理', '订正周测试卷，写出错误原因。'],
  ],
  3: [
    ['单词抄写', '本单元单词每个抄三遍，注明音标。'],
    ['课文听读', '跟读课文三遍，画出不会读的单词。'],
    ['单元复习', '完成练习册的单元自测，拍照上传。'],
  ],
  7: [
    ['跳绳练习', '跳绳三组，每组一分钟，拍下记录的次数。'],
    ['周末锻炼', '和家人一起锻炼半小时，拍照上传。'],
    ['体能打卡', '仰卧起坐和平板支撑各三组，拍照上传。'],
  ],
}

/** The hours at which homework usually begins and ends. */
const USUAL_HOURS = [8, 12, 17, 21]

/** The next usual hour if the time is in the future, or the last one if it is in the past. */
function usualTime(now: number, hours: number): number {
  const time = now + hours * HOUR
  const around = [-1, 0, 1].flatMap((day) =>
    USUAL_HOURS.map((hour) => startOfDay(time) + day * DAY + hour * HOUR),
  )
  return hours > 0 ? around.find((one) => one >= time)! : around.findLast((one) => one <= time)!
}

export function seedHomework(school: School): HomeworkTables {
  const teacher = named(school, 'teacher')
  const tasks: Task[] = []
  const submissions: Submission[] = []
  const add = (task: Task, own: State) => {
    tasks.push(task)
    submissions.push(...worksOf(school, task, own, tasks.length))
  }
  DRAFTS.forEach(([title, content, start, end, own, more], place) => {
    const task = { ...taskOf(school, teacher, start, end, place), title, content, ...more }
    if (task.answerflag === 2) task.answertime = task.endtime
    task.gradeclasses = gradeClasses(school, task)
    add(task, own)
  })
  for (const task of colleaguesTasks(school, teacher)) add(task, isMarked(school, task) ? 'good' : 'unread')
  for (const task of pastTasks(school, teacher)) add(task, 'good')
  const { school_id, mem_id: memid } = teacher
  const quickComments = QUICK_COMMENTS.map((text) => ({
    id: nextId(school),
    school_id,
    memid,
    text,
    quotes: 0,
  }))
  return { tasks, submissions, quickComments }
}

/** Creates a task. `place` moves tasks in the same hour some minutes apart. */
function taskOf(school: School, sender: Member, start: number, end: number, place: number): Task {
  const now = school.clock.now()
  const starttime = usualTime(now, start) - (place % 12) * 4 * MINUTE
  const own = school.classes.filter(({ id }) => sender.classes.some(({ class_id }) => class_id === id))
  const classes = own.filter(({ grade_id }) => list(sender.grade_ids).includes(String(grade_id)))
  return {
    ...BLANK_TASK,
    ...termAt(now),
    id: nextId(school),
    school_id: sender.school_id,
    sender: sender.uniquecode,
    subjectid: Number(list(sender.subject_ids)[0]),
    classids: classes.map(({ id }) => id).join(','),
    starttime,
    endtime: usualTime(now, end),
  }
}

/** The tasks of other teachers: a running one, and some from earlier weeks. */
function colleaguesTasks(school: School, teacher: Member): Task[] {
  const publishers = staffOf(school, SCHOOL_ID, 7).filter((one) => one !== teacher && one.subject_ids)
  return publishers
    .flatMap((sender, place) =>
      ROUTINES[list(sender.subject_ids)[0]].slice(0, 1 + (place % 3)).map(([title, content], week) => {
        const start = -20 - week * 7 * 24 - place
        return { ...taskOf(school, sender, start, start + 68, place), title, content }
      }),
    )
    .filter(({ classids }) => classids)
}

function pastTasks(school: School, teacher: Member): Task[] {
  const now = school.clock.now()
  const past = school.semesters.filter(
    ({ school_id, endtime }) => school_id === SCHOOL_ID && endtime + DAY < now,
  )
  return past.map(({ endtime, year, semester }, place) => {
    const start = Math.floor((endtime - 40 * DAY - now) / HOUR)
    return {
      ...taskOf(school, teacher, start, start + 48, place),
      ...{ year, semester },
      title: '期末复习',
      content: '整理本学期的古诗文。',
      status: FINISHED,
    }
  })
}

const isMarked = (school: School, task: Task) =>
  task.status === FINISHED || task.endtime < school.clock.now() - DAY

/** The submissions of the classes. `turn` changes which students haven't submitted, so that tasks differ. */
function worksOf(school: School, task: Task, own: State, turn: number): Submission[] {
  if (task.starttime > school.clock.now()) return []
  const family = named(school, 'student').firstparent
  const states = isMarked(school, task) ? MARKED : RUNNING
  const stateOf = (place: number): State =>
    (place + 1) % (3 + (turn % 3)) ? states[place % states.length] : 'unread'
  return classesOfTask(school, task).flatMap(({ id }) =>
    studentsOf(school, id).flatMap((one, place) => {
      const state = one.firstparent === family ? own : stateOf(place)
      return state === 'unread' ? [] : workOf(school, task, one, state, place)
    }),
  )
}

function workOf(
  school: School,
  task: Task,
  student: Member,
  state: keyof typeof STATES,
  place: number,
): Submission {
  const id = nextId(school)
  const schoolClass = school.classes.find((row) => row.id === student.classes[0].class_id)
  const work: Submission = {
    ...UNTOUCHED,
    ...STATES[state],
    id,
    homeworkid: task.id,
    stuid: student.uniquecode,
    classid: schoolClass?.id ?? 0,
    gradeid: schoolClass?.grade_id ?? 0,
    school_id: task.school_id,
    create_time: state === 'late' ? task.endtime + HOUR : task.starttime + (20 + place * 7) * MINUTE,
  }
  if (state === 'opened') return work
  const hasMarks = work.status !== WORK.submitted
  if (hasMarks) work.checker = task.sender
  const other = { 2: `${SAMPLES.film},讲故事.mp4`, 3: VOICE, 4: `${SAMPLES.office},读书笔记.docx` }[
    task.method
  ]
  if (other) return { ...work, annexlist: other, annexlist1: state === 'corrected' ? other : '' }

  const page = (number: number) => ({
    name: `${id}p${number}`,
    writer: student.name,
    subjectid: task.subjectid,
    number,
    isWide: state === 'wide',
  })
  const item = (number: number) => `${photograph(school, page(number))},第${number + 1}页`
  work.annexlist = [item(0), item(1)].join('|')
  if (state === 'corrected') work.annexlist1 = item(2)
  if (hasMarks) work.checkes = JSON.stringify([markedPhotograph(school, page(0))])
  return work
}

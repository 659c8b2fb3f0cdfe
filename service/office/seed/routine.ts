// Records of the other teachers from the last weeks, as material for the statistics.
import { DAY, list, nextId, SCHOOL_ID, staffOf, startOfDay, termAt } from '../../core/index.ts'
import type { Member, School } from '../../core/index.ts'
import { blankWeek } from '../jobs.ts'
import { planFields } from '../plans.ts'
import type { ClassNotice, Job, OfficeTables, Plan, Resource } from '../tables.ts'
import { pastHour } from './dates.ts'
import { paragraphs } from './html.ts'

const TEACHER = 7
const MATHS = 2
const SEVENTH_GRADE = 8

const NOTICES: [type: number, title: string, text: string][] = [
  [0, '值日安排', '新的值日表已贴在教室后墙，请按时到岗。'],
  [3, '单元练习讲评', '请带好练习卷和订正本。'],
  [1, '年级阅读分享', '每班推荐两名同学，分享时间五分钟。'],
]
const LESSONS = ['课前自学单', '课堂练习', '课后巩固', '错题讲解']

const daysAgo = (school: School, days: number) => pastHour(school.clock.now(), days, 16 + (days % 5) / 4)

function logsOf(school: School, teacher: Member, place: number): Job[] {
  const logs = Array.from({ length: 1 + ((place * 5) % 7) }, (_, week) => {
    const update_time = daysAgo(school, 14 + week * 7)
    return {
      ...blankWeek(school, teacher, update_time),
      summary: paragraphs('按进度完成教学，作业全批全改。'),
      update_time,
    }
  })
  return logs.filter(({ datestart }, week) => datestart !== logs[week - 1]?.datestart)
}

function noticesOf(school: School, teacher: Member, place: number): ClassNotice[] {
  const { class_id } = teacher.classes[0]
  const { classname } = school.classes.find(({ id }) => id === class_id)!
  return NOTICES.slice(0, place % 2 ? 2 : 3).map(([type, title, text], index) => {
    const create_time = daysAgo(school, 8 + place + index * 9)
    return {
      ...{ id: nextId(school), school_id: SCHOOL_ID, memcode: teacher.uniquecode, type, level: 0, status: 1 },
      ...(type === 1
        ? { title, gradeids: teacher.grade_ids, classids: '' }
        : { title: classname + title, gradeids: '', classids: String(class_id) }),
      ...{
        content: paragraphs(text),
        starttime: startOfDay(create_time),
        endtime: startOfDay(create_time),
        create_time,
      },
    }
  })
}

function planOf(
  school: School,
  { mem_id, subject_ids }: Member,
  grade_id: number,
  update_time: number,
): Plan {
  const subject_id = Number(list(subject_ids)[0])
  const book = { ...termAt(school.clock.now()), grade_id, subject_id, version_id: subject_id === 1 ? 1 : 2 }
  const fields = planFields({ ...book, type: 6, titlename: '阶段复习' })
  return { ...fields, id: nextId(school), school_id: SCHOOL_ID, mem_id, status: 1, rate: 0, update_time }
}

/** Creates resources, of which the first `used` were assigned for a week. */
function lessonsOf(school: School, plan: Plan, count: number, used: number): Resource[] {
  const { mem_id, title_id, year, semester, grade_id, subject_id, update_time } = plan
  const day = startOfDay(update_time)
  return LESSONS.slice(0, count).map((describtion, index) => ({
    ...{ id: nextId(school), school_id: SCHOOL_ID, plan_id: plan.id, mem_id, title_id, year, semester },
    ...{
      type: '0',
      res_group: String(Math.min(index + 1, 3)),
      reskey: index + 1,
      describtion,
      fliped: 0,
      looks: 0,
    },
    ...{ grade_id, subject_id, gradeids: String(grade_id), classids: '', create_time: update_time },
    ...{
      doc: paragraphs('先独立完成，再把不懂的地方记下来。'),
      image: '',
      audio: '',
      video: '',
      file: '',
      web: '',
    },
    ...(index < used ? { starttime: day, endtime: day + 6 * DAY } : { starttime: 0, endtime: 0 }),
  }))
}

export function withRoutine(school: School, tables: OfficeTables): OfficeTables {
  // The demo accounts only have a few records each, so that users can find their way.
  const teachers = staffOf(school, SCHOOL_ID, TEACHER).filter(
    ({ nick, uniquecode, classes }) => nick === uniquecode && classes.length,
  )
  const addLessons = (plan: Plan, count: number, used: number) => {
    tables.plans.push(plan)
    tables.resources.push(...lessonsOf(school, plan, count, used))
  }
  const mathsTeacher = teachers.find(({ subject_ids }) => Number(subject_ids) === MATHS)!
  addLessons(planOf(school, mathsTeacher, SEVENTH_GRADE, daysAgo(school, 4)), 3, 3)
  teachers.forEach((teacher, place) => {
    tables.jobs.push(...logsOf(school, teacher, place))
    tables.classNotices.push(...noticesOf(school, teacher, place))
    const grade = Number(teacher.grade_ids)
    if (grade !== SEVENTH_GRADE)
      addLessons(
        planOf(school, teacher, grade, daysAgo(school, 10 + place)),
        2 + (place % 3),
        1 + (place % 4),
      )
  })
  tables.classNotices.sort((a, b) => b.create_time - a.create_time)
  return tables
}

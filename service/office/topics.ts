/*
 * Lists, shows, adds, changes and deletes a school's daily topics. Reading goes through
 * `visibleTopics`, which keeps to the topics addressed to the caller, while changing and deleting
 * go through `ownTopic`, which asks for the creator instead. Adding and updating share
 * `topicFields`, which checks the whole input before a row is stored or changed.
 */
import {
  Done,
  foundInMySchool,
  GRADES,
  list,
  mine,
  nextId,
  ofMySchool,
  pageOf,
  passes,
  refuse,
  removeRow,
  SUBJECTS,
  text,
  textOf,
  whole,
} from '../core/index.ts'
import type { Call, Family, Fields } from '../core/index.ts'
import { isAddressed, isOnClassDay, period, required, requireStaff } from './checks.ts'
import type { Topic } from './tables.ts'

/**
 * Ids follow the order of the names, from 1 to 3. Topics store the id, so a name inserted in the
 * middle would relabel existing topics.
 */
const TOPIC_TYPES = ['今日评论', '今日诵读', '今日思考'].map((name, index) => ({
  id: index + 1,
  datavalue: name,
  name,
}))

const NOT_FOUND = '专题不存在'

export const courseToday: Family = {
  'GET /Course.Today/index': (call) => {
    const { params } = call
    const rows = visibleTopics(call).filter(
      (topic) =>
        passes(params.id, topic.id) &&
        passes(params.type, topic.type) &&
        topic.title.includes(text(params.title)) &&
        isOnDayOfClass(params, topic),
    )
    return { rows: pageOf(rows, params).rows.map(topicRow), types: TOPIC_TYPES }
  },

  // Unlike in the list, grades and subject are returned as texts.
  'GET /Course.Today/view': (call) => {
    // The search covers visible topics only, so a topic for other grades is refused just like a
    // missing one.
    const topic = foundInMySchool(visibleTopics(call), call.params.id, call.member, NOT_FOUND)
    const grades = GRADES.filter(({ value }) => list(topic.grade_id).includes(String(value)))
    return {
      ...topicRow(topic),
      grade_id: grades.map(({ text }) => text).join(),
      subject_id: textOf(SUBJECTS, topic.subject_id),
    }
  },

  'POST /Course.Today/add': ({ params, member, school }) => {
    requireStaff(member)
    const topic = {
      ...topicFields(params),
      id: nextId(school),
      school_id: member.school_id,
      mid: member.uniquecode,
      classids: '',
      create_time: school.clock.now(),
    }
    // New topics go to the front, so the list shows them first.
    school.office.topics.unshift(topic)
    return new Done('发布成功', topic.id)
  },

  'POST /Course.Today/update': (call) =>
    new Done('修改成功', Object.assign(ownTopic(call, call.params.id), topicFields(call.params)).id),

  'POST /Course.Today/delete': (call) => {
    const topic = ownTopic(call, call.params.ids)
    removeRow(call.school.office.topics, topic)
    return new Done('删除成功', topic.id)
  },
}

/**
 * The row is copied, so the added text never gets into the stored topic.
 */
export const topicRow = (topic: Topic) => ({
  ...topic,
  typetext: TOPIC_TYPES.find(({ id }) => id === topic.type)?.datavalue ?? '',
})

function visibleTopics(call: Call): Topic[] {
  return ofMySchool(call.school.office.topics, call.member).filter(({ grade_id, classids }) =>
    isAddressed(call, grade_id, classids),
  )
}

/**
 * A topic's `date` is the start of its period; the fields are renamed to those that `isOnClassDay`
 * reads.
 */
const isOnDayOfClass = (params: Fields, { grade_id, classids, date, end_time }: Topic) =>
  isOnClassDay(params, { gradeids: grade_id, classids, starttime: date, endtime: end_time })

/**
 * All topics of the school are searched, so creators reach their own even if it isn't addressed to
 * them. A missing topic and somebody else's get different refusals.
 */
function ownTopic({ member, school }: Call, id: unknown): Topic {
  return mine(
    foundInMySchool(school.office.topics, id, member, NOT_FOUND),
    'mid',
    member,
    '只能操作自己的专题',
  )
}

/**
 * A refusal in here is thrown before `Object.assign` or `unshift` runs, so a rejected form leaves
 * no half-changed topic.
 */
function topicFields(params: Fields) {
  const [date, end_time] = period(params.date, params.end_time)
  // The grades are rebuilt from the known ones: unknown values and duplicates drop out, and the
  // order is that of `GRADES`. If none is left, the joined text is empty and the form is refused.
  const grades = GRADES.filter(({ value }) => list(params.grade_id).includes(String(value)))
  return {
    type: TOPIC_TYPES.find(({ id }) => id === whole(params.type))?.id ?? refuse('专题类型不存在'),
    title: required(params.title, '标题'),
    grade_id: grades.map(({ value }) => value).join() || refuse('年级不能为空'),
    subject_id:
      SUBJECTS.find(({ value }) => value === whole(params.subject_id))?.value ?? refuse('学科不能为空'),
    question: text(params.question),
    answer: text(params.answer),
    analysis: text(params.analysis),
    reading: text(params.reading),
    date,
    end_time,
  }
}

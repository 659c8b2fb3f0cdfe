import { found, GRADES, passes, SUBJECTS, text, textOf, whole } from '../core/index.ts'
import type { Family, OpenCall } from '../core/index.ts'
import { addLevel, addPlay, addPraise, reactionsOf } from './resources.ts'
import type { Title } from './resources.ts'

const titleOf = ({ school, params }: OpenCall) => found(school.study.titles, params.title_id, '资源不存在')

function titleRow({ id, title_name, module_id, module_name, topic_type, topic_id, create_time }: Title) {
  return { title_id: id, title_name, module_id, module_name, topic_type, topic_id, create_time }
}

const subjectTile = (subject_id: number) => ({
  subject_id,
  avatar: `/static/app/images/subject${subject_id}.png`,
  subject_name: textOf(SUBJECTS, subject_id),
})

export const courseTitle: Family = {
  // What guests can see: the school's resources, exam papers and external resources.
  'GET /Course.Title/schoolSubjectList': {
    anyone: () => ({
      in: [1, 2, 3, 14].map(subjectTile),
      paper: [1, 2, 3].map(subjectTile),
      out: [1, 2, 3, 6, 5].map(subjectTile),
    }),
  },

  // The grades for which a subject has resources.
  'GET /Course.Title/schoolSubjectView': {
    anyone: ({ params }) => {
      const stages = SUBJECTS.filter(({ value }) => value === whole(params.subject_id)).map(
        ({ stage }) => stage,
      )
      return GRADES.filter(({ stage }) => stages.includes(stage)).map(({ value, text }) => ({
        grade_id: value,
        grade_name: text,
      }))
    },
  },

  'GET /Course.Title/schoolOutList': {
    anyone: ({ params, school }) => ({
      rows: school.study.titles
        .filter(({ subject_id }) => passes(params.subject_id, subject_id))
        .filter(({ title_name }) => title_name.includes(text(params.title_name).trim()))
        .map(titleRow),
    }),
  },

  'GET /Course.Title/schoolOutView': {
    anyone: (call) => {
      const title = titleOf(call)
      const { school_name, list } = title
      return { ...titleRow(title), ...reactionsOf(title, call.member), school_name, list }
    },
  },

  'POST /Course.Title/addPlay': (call) => addPlay(titleOf(call)),
  'POST /Course.Title/addPraise': (call) => addPraise(titleOf(call), call),
  'POST /Course.Title/addLevel': (call) => addLevel(titleOf(call), call),
}

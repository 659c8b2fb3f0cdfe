import { GRADES, SUBJECTS, whole } from '../core/index.ts'
import type { Family } from '../core/index.ts'

const subjectTile = (subject_id: number) => ({
  subject_id,
  avatar: `/static/app/images/subject${subject_id}.png`,
  subject_name: SUBJECTS.find(({ value }) => value === subject_id)?.text,
})

export const courseTitle: Family = {
  // What a guest may look at: own resources, test papers, resources from outside.
  'GET /Course.Title/schoolSubjectList': {
    anyone: () => ({
      in: [1, 2, 3, 14].map(subjectTile),
      paper: [1, 2, 3].map(subjectTile),
      out: [1, 2, 3, 6, 5].map(subjectTile),
    }),
  },

  // The grades that have resources of a subject.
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
}

// A course in a list, and opening its page.
import { go } from '@/lib/uniapi'
import { split } from '@/lib/text'
import { toText } from '@/lib/utils'
import { decode } from '@/runtime/decode'
import type { Loose } from '@/store'
import { semesterText } from './filter'

export type CourseRow = {
  id?: Loose
  title?: string
  plan_name?: string
  module_name?: string
  year?: string
  version_name?: string
  semester?: Loose
  grade_name?: string
  subject_name?: string
  /** When the member marked it as a favourite. */
  collecttime?: Loose
  school_id?: Loose
  school_name?: string
  mem_name?: string
  /** The versions of the lesson by different teachers. */
  sub?: CourseRow[]
}

export type CourseList = { rows?: CourseRow[]; total?: Loose; yearArr?: string[] }

export type Teacher = { id: string; school_name: string; name: string }

/** The lesson's name, without the module's name if it begins with that. */
export function getName({ title, plan_name, module_name }: CourseRow): string {
  const name = toText(title || plan_name)
  if (!module_name) return name
  const parts = name.split(module_name)
  return parts.length === 2 ? name : `${module_name} ${parts[parts.length - 1]}`
}

export const getInfo = ({ year, version_name, semester }: CourseRow): string =>
  [year, version_name, semesterText(semester)].filter(Boolean).join('·')

/** The textbook. Its edition is only shown after a subject. */
export const getBookInfo = ({ grade_name, subject_name, version_name }: CourseRow): string =>
  [grade_name, subject_name, subject_name && version_name].filter(Boolean).join('·')

export const getMemInfo = ({ school_name, mem_name }: CourseRow): string =>
  [school_name, mem_name].filter(Boolean).join('·')

const escapeSeparators = (field: unknown) => toText(field).replace(/[%,|]/g, encodeURIComponent)

export const writeTeachers = (versions: CourseRow[]): string =>
  versions
    .map(({ id, school_name, mem_name }) => [id, school_name, mem_name].map(escapeSeparators).join('|'))
    .join()

export function readTeachers(ids?: string): Teacher[] {
  return split(ids).map((item) => {
    const [id = '', school_name = '', name = ''] = item.split('|').map((field) => decode(field))
    return { id, school_name, name }
  })
}

/** Opens a course. `type` is the page's title; `group` is the row under which the course was listed. */
export function openCourse(
  type: string,
  course: CourseRow,
  { group, recommend }: { group?: CourseRow; recommend?: 1 } = {},
): void {
  const { title, sub } = group ?? {}
  const { id, school_name, mem_name: name } = course
  const ids = sub && sub.length > 1 && writeTeachers(sub)
  const options = Object.entries({ type, title, ids, school_name, name, id, recommend })
  go('/pages_study/incourse/detail', { query: Object.fromEntries(options.filter(([, value]) => value)) })
}

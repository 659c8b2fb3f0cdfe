import { textOf } from '@/common/choices'
import { screenshotOf } from '@/common/lesson/address'
import { isLive, LESSON, withoutLastComma, type Lesson } from '@/common/lesson/record'
import { empty, toText } from '@/lib/utils'
import type { Loose, Open } from '@/store'

export interface SubjectChoice {
  value: number
  text: string
}

export interface SubjectRow {
  subject_id: Loose
  subject_name: string
  shortname?: string
}

export interface LessonForm {
  /** The local path of a picked video until it is uploaded. */
  video: string
  description: string
  subjectid: Loose
  label: string
  groupname: string
}

export function subjectChoices(rows: SubjectRow[]): SubjectChoice[] {
  return rows.map((row) => ({ value: Number(row.subject_id), text: row.shortname || row.subject_name }))
}

/** The choices from the member's dictionary, which lists a subject once for each school stage. */
export function getSubjectArr(dictionary: Open[] = []): SubjectChoice[] {
  return dictionary
    .map(({ value, text }) => ({ value: Number(value), text: toText(text) }))
    .filter(({ value }, index, all) => all.findIndex((other) => other.value === value) === index)
    .sort((a, b) => a.value - b.value)
}

/** A lesson without tags is tagged with its subject. */
export function labelOf({ label, subjectid }: LessonForm, subjects: SubjectChoice[]): string {
  return label || textOf(subjects, subjectid)
}

/** The first thing that keeps the form from being sent, or ''. */
export function faultOf({ video, description, subjectid, label }: LessonForm): string {
  if (empty(video)) return '未上传视频'
  if (empty(description)) return '未描述视频'
  if (empty(subjectid)) return '未选择学科'
  return empty(label) ? '未定义视频标签' : ''
}

/** What is posted of the form; `stored` is the lesson being edited. */
export function recordOf({ subjectid, label, ...form }: LessonForm, stored?: Lesson): Lesson {
  const isSameVideo = stored?.video === form.video
  return {
    ...form,
    poster: (isSameVideo && stored.poster) || screenshotOf(form.video),
    label: withoutLastComma(label),
    subject_id: Number(subjectid),
    ...(stored && isLive(stored) && !isSameVideo && { status: LESSON.inReview }),
  }
}

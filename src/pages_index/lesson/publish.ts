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
  /** The local path of the chosen video, until it is uploaded. */
  video: string
  /** The address of a frame of the uploaded video, if the service creates no cover for it. */
  poster?: string
  description: string
  subjectid: Loose
  label: string
  groupname: string
}

export function subjectChoices(rows: SubjectRow[]): SubjectChoice[] {
  return rows.map((row) => ({ value: Number(row.subject_id), text: row.shortname || row.subject_name }))
}

/** The subjects to choose from. The dictionary contains each subject once for every school stage. */
export function getSubjectArr(dictionary: Open[] = []): SubjectChoice[] {
  return dictionary
    .map(({ value, text }) => ({ value: Number(value), text: toText(text) }))
    .filter(({ value }, index, all) => all.findIndex((other) => other.value === value) === index)
    .sort((a, b) => a.value - b.value)
}

/** The lesson's tags; by default its subject. */
export function labelOf({ label, subjectid }: LessonForm, subjects: SubjectChoice[]): string {
  return label || textOf(subjects, subjectid)
}

/** The first reason why the form can't be sent; '' if there is none. */
export function faultOf({ video, description, subjectid, label }: LessonForm): string {
  if (empty(video)) return '未上传视频'
  if (empty(description)) return '未描述视频'
  if (empty(subjectid)) return '未选择学科'
  return empty(label) ? '未定义视频标签' : ''
}

/** The fields to send. `stored` is the lesson that is being edited. */
export function recordOf({ subjectid, label, poster = '', ...form }: LessonForm, stored?: Lesson): Lesson {
  const isSameVideo = stored?.video === form.video
  return {
    ...form,
    poster: (isSameVideo && stored.poster) || screenshotOf(form.video) || poster,
    label: withoutLastComma(label),
    subject_id: Number(subjectid),
    ...(stored && isLive(stored) && !isSameVideo && { status: LESSON.inReview }),
  }
}

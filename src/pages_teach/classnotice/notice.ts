import { mayAddressGrade, mayAddressSchool } from '@/common/rights'
import { getNoticeinfo } from '@/common/scope'
import { timeText } from '@/common/times'
import { required } from '@/kit/forms/rules'
import { escapeHtml } from '@/lib/html/escape'
import type { Loose } from '@/store'

export type Notice = {
  id?: Loose
  type?: Loose
  level?: Loose
  title?: string
  gradeids?: string
  classids?: string
  content?: string
  starttime?: Loose
  endtime?: Loose
  create_time?: Loose
  /** 1 if it is published. */
  status?: Loose
  memcode?: string
  mid?: string
  mem_id?: Loose
}

export const TYPE = { classes: 0, grade: 1, school: 2, teaching: 3 }

type NoticeType = {
  value: number
  text: string
  mark: string
  color: string
  scope?: 'classids' | 'gradeids'
}

/** `scope` is the field that says whom the notice is for. */
export const TYPES: NoticeType[] = [
  { value: TYPE.classes, text: '班级', mark: '班', color: '#1AB394', scope: 'classids' },
  { value: TYPE.grade, text: '年级', mark: '年', color: '#F8AC59', scope: 'gradeids' },
  { value: TYPE.school, text: '全校', mark: '校', color: '#ED5565' },
  { value: TYPE.teaching, text: '教学', mark: '学', color: '#1AB394', scope: 'classids' },
]

export const LEVELS = ['一般', '紧急', '特急'].map((text, value) => ({ value, text }))

export const RULES = {
  title: required('标题不能为空'),
  starttime: required('开始时间不能为空'),
  endtime: required('结束不能为空'),
}

export const typeOf = ({ type }: Notice, fallback = TYPE.grade) => TYPES[Number(type)] ?? TYPES[fallback]

const BLANK = { type: TYPE.teaching, level: 0, title: '', gradeids: '', classids: '' }

/** The form's values, empty or from a stored notice. */
export const toForm = (notice: Notice = BLANK) => ({
  ...BLANK,
  ...notice,
  type: Number(notice.type),
  level: Number(notice.level),
  starttime: timeText(notice.starttime),
  endtime: timeText(notice.endtime),
})

/** What the service stores of a notice: the form also keeps the classes or grade that were chosen for another type. */
export function storedOf(notice: Notice) {
  const { type, level, title, starttime, endtime } = toForm(notice)
  const { scope } = typeOf(notice)
  return { type, level, title, starttime, endtime, content: notice.content, for: scope && notice[scope] }
}

/** The types that the member can choose, depending on their positions. */
export function getTypeArr() {
  const isAllowed = (type: number) =>
    type === TYPE.school ? mayAddressSchool() : type !== TYPE.grade || mayAddressGrade()
  return TYPES.filter(({ value }) => isAllowed(value)).map(({ value, text }) => ({ value, text }))
}

export const noticeHtml = (notice: Notice) =>
  `<h3>[${typeOf(notice, TYPE.classes).text}通知]${escapeHtml(notice.title)}</h3>${notice.content ?? ''}`

/** The classes or grades to show on a notice's card. The editor also keeps those chosen for other types. */
export function scopeOf({ type, gradeids, classids }: Notice): string[] {
  const code = Number(type)
  if (code === TYPE.school) return []
  return code === TYPE.grade ? getNoticeinfo(gradeids, '') : getNoticeinfo('', classids)
}

/**
 * Keeps "<静夜思>", the title of a text, and "3<5，7>6" from being taken for tags. The editor converts typed brackets to
 * entities.
 */
export const markBookTitles = (html: string) =>
  html.replace(
    /(<|&lt;)([^a-z<>]+)(>|&gt;)(?=((?:\s|&nbsp;)*\d)?)/gi,
    (pair, _opening, inner: string, _closing, digit?: string) =>
      digit && /^\s*\d/.test(inner) ? pair : `《${inner}》`,
  )

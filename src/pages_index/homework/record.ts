import { SHARE_TIP } from '@/common/attachments'
import { textOf } from '@/common/choices'
import { withNumbers } from '@/common/numbers'
import { rowsIn } from '@/common/stored'
import type { AttachItem } from '@/kit/attach/item'
import { readAttachText } from '@/kit/attach/text'
import { isFileType } from '@/lib/file'
import { serviceClock } from '@/lib/service-clock'
import { split } from '@/lib/text'
import { getDateTime } from '@/lib/time'
import { empty, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import type { Loose } from '@/store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Emitted when a task's page closes, if something was changed. */
    refreshHomework: [isChanged: boolean]
    /** Emitted when the page for marking closes, or when it has saved the last marks after that. */
    editImage: [isChanged: 1]
  }
}

export const MINUTE = 60_000
export const DAY = 86_400_000
export const ORDINARY = 1
export const COLLECTIVE = 2
export const FINISHED = 1
export const WORK = { opened: 0, submitted: 1, returned: 2, corrected: 3, graded: 4 }
export const ANSWER = { graded: 0, submitted: 1, timed: 2 }
export const NO_LEVEL = -1
export const VOICE_FIELDS = 'url,type,duration'
export const FILE_TIP = `${SHARE_TIP},视频只支持H264编码的mp4视频，其它格式上传后需要时间自动转码`

export const methodArr = [
  { value: 0, text: '不限', kind: 'all' },
  { value: 1, text: '图片', kind: 'image' },
  { value: 2, text: '视频', kind: 'video' },
  { value: 3, text: '录音', kind: 'audio' },
  { value: 4, text: '文件', kind: 'file' },
]

export const rankArr = [
  { value: 3, text: '优秀' },
  { value: 2, text: '良好' },
  { value: 1, text: '中等' },
  { value: 0, text: '不及格' },
]

type Text = string | null

/** For teachers, how many submissions a class has in one state; for students, their own submission. */
export type Tally = { classid?: Loose; status?: number; total?: number; create_time?: Loose }

export type Counts = [submitted: number, unsubmitted: number, graded: number]

/** A task as listed by the service. Times may be texts or time stamps. */
export type Task = {
  id: Loose
  year?: string
  semester?: Loose
  type: number
  title: string
  subjectid?: Loose
  content?: string
  method?: number
  classids?: Loose
  gradeid?: Loose
  starttime?: Loose
  endtime?: Loose
  visible?: number
  /** 1 if work is accepted for one more day after the deadline. */
  delay?: number
  answerflag?: number
  answertime?: Loose
  answer?: string
  answerlist?: Text
  /** Set if there is an answer that can't be shown yet. */
  hasanswer?: number
  annexlist?: Text
  sender?: string
  status?: number
  comment?: string
  sendername?: string
  classnames?: string
  gradename?: string
  /** Set if the task was copied to teaching management. */
  resourceid?: Loose
  student?: Tally[] | Record<string, Tally>
  /** Only in the rows of teachers. */
  stunum?: number
  getNum?: Counts
}

export type TaskClass = {
  id?: Loose
  username?: string
  classname?: string
  grade_id?: Loose
  school_id?: Loose
  stunum?: Loose
}

/** A student, and the class in which they get their homework. */
export type Learner = { stuid: string; stuname: string; schoolClass: TaskClass }

/** The data that the list passes to a task's page. */
export type HomeworkData = { item?: Task; classes?: TaskClass[]; learner?: Learner }

/** A marked picture: the original, the strokes, and both merged. */
export type Mark = { url: string; check?: string; result?: string }

type FileField = 'annexlist' | 'annexlist1' | 'reviewlist' | 'reviewaudio'

/** A student's submission, as the service sends it. Fields ending in 1 belong to the correction. */
export type Submission = Partial<Record<FileField, Text>> & {
  id?: Loose
  homeworkid?: Loose
  stuid?: string
  classid?: Loose
  gradeid?: Loose
  school_id?: Loose
  status?: Loose
  content?: Text
  content1?: Text
  level?: Loose | null
  review?: Text
  repulse?: Text
  praise?: Loose
  checkes?: Text | Mark[]
  create_time?: Loose
  username?: string
  stuname?: string
  /** The code of the teacher who has graded or marked it last. */
  checker?: string
  checkname?: string
  classname?: string
  goods?: Submission[]
  /** The task's answer, if it can be shown. */
  answer?: string
  answerlist?: Text
}

/** A submission ready for display. In `annexlist0` and `annexlist10`, marked pictures replace the originals. */
export type Work = Omit<Submission, FileField | 'status' | 'praise'> &
  Record<FileField | 'annexlist0' | 'annexlist10', AttachItem[]> & { status: number; praise: number }

export type QuickComment = { id?: Loose; text: string }

export const toTask = (task: Task) =>
  withNumbers(task, 'type', 'method', 'visible', 'delay', 'answerflag', 'hasanswer', 'status')

export const timeOf = (time: unknown): number => (empty(time) ? 0 : getDateTime(time))

export const secondsOf = (time: unknown): number => Math.floor(timeOf(time) / 1000)

export const isUpcoming = ({ starttime }: Pick<Task, 'starttime'>): boolean =>
  timeOf(starttime) > serviceClock.now()

export const holds = (ids: unknown, id: unknown): boolean => split(toText(ids)).includes(toText(id))

export const getType = (method: unknown): string => textOf(methodArr, method)

export const pickerKind = (method: unknown): string => methodArr[Number(method)]?.kind ?? 'all'

/** The name of a grade, or the number of flowers for it. */
export const getLevel = (level: unknown, kind: 'text' | 'value') =>
  kind === 'text' ? textOf(rankArr, level) : Number(level) + 2

/** The grade. 0 is a valid one, unlike a missing grade. */
export const levelOf = ({ level }: Pick<Submission, 'level'>): number =>
  toText(level) === '' ? NO_LEVEL : Number(level)

export const getDuration = ({ duration }: AttachItem): number => Math.floor(Number(duration) / 1000) || 0

export const isWaiting = ({ status }: Tally): boolean =>
  status === WORK.submitted || status === WORK.corrected

export const isGraded = ({ status }: Tally): boolean => status === WORK.graded

/** Whether the work was submitted after the deadline. */
export function getDelay({ status = WORK.opened, create_time }: Tally, endtime: unknown): boolean {
  return status > WORK.opened && !empty(endtime) && secondsOf(create_time) > secondsOf(endtime)
}

/** The counts of the task's classes. A class that was removed keeps its submissions, but they don't count. */
export const talliesOf = ({ student, classids }: Pick<Task, 'student' | 'classids'>): Tally[] =>
  Object.values(student ?? [])
    .filter(({ classid }) => empty(classid) || empty(classids) || holds(classids, classid))
    .map((tally) => withNumbers(tally, 'status', 'total'))

const sumOf = (tallies: Tally[]) => tallies.reduce((sum, { total = 0 }) => sum + total, 0)

/** How many submissions there are, and how many were graded. Students who have only opened the task don't count. */
export function countWorks(tallies: Tally[]): { works: number; graded: number } {
  return { works: sumOf(tallies.filter(({ status }) => status)), graded: sumOf(tallies.filter(isGraded)) }
}

type Addressees = Pick<Task, 'type' | 'classids' | 'gradeid'>

/** Whether a class has the task. A task for a grade may contain its classes, as they may have moved up since. */
export const hasTask = ({ type, classids, gradeid }: Addressees, { id, grade_id }: TaskClass): boolean =>
  empty(classids) && type === COLLECTIVE ? holds(gradeid, grade_id) : holds(classids, id)

/** The number of students in the classes that have the task, or in one of them. */
export function getstuNum(task: Addressees, classes: TaskClass[], classid?: Loose): number {
  return classes
    .filter((one) => hasTask(task, one) && (!classid || holds(classid, one.id)))
    .reduce((sum, { stunum }) => sum + (Number(stunum) || 0), 0)
}

/** How many students have submitted, haven't submitted, and were graded. */
export function getNum(student: Tally[], size: number, classid?: Loose): Counts {
  const within = (count: number) => Math.min(Math.max(count, 0), size)
  const ofClass = student.filter((tally) => !classid || holds(classid, tally.classid))
  const [submitted, graded] = [isWaiting, isGraded].map((counts) => within(sumOf(ofClass.filter(counts))))
  return [submitted, within(size - submitted - graded), graded]
}

/** Counts the submissions of a class, in the same form as in the list's rows. */
export function getStudent(submissions: Tally[], classid: Loose): Tally[] {
  const statuses = submissions.filter((work) => holds(classid, work.classid)).map(({ status }) => status)
  return [...new Set(statuses)].map((status) => ({
    classid,
    status,
    total: statuses.filter((one) => one === status).length,
  }))
}

export const picturesIn = (files: AttachItem[]) => files.filter(({ url }) => isFileType(url, 'image'))

/** Reads files without posters, which the file picker finds itself. */
export const readFiles = (text: unknown, fields = ''): AttachItem[] =>
  readAttachText(text, { fields }, () => '')

/**
 * Whether the file is a voice message. Browsers record m4a or webm; the latter may also be a video, so check the type.
 */
export const isRecording = ({ url, type, duration }: AttachItem): boolean =>
  Boolean(url?.endsWith('.mp3')) || (type === 'audio' && duration !== undefined)

/** Reads submitted files. Empty fields were left out, so type and duration have no fixed position. */
export function readWorkFiles(text: unknown): AttachItem[] {
  return split(toText(text), '|').flatMap((item) => {
    const [url, ...fields] = item.split(',')
    if (!url) return []
    const at = fields.lastIndexOf('audio')
    if (at < 0) return readFiles(item)
    return [{ url, ...(at > 0 && { name: fields[0] }), type: 'audio', duration: Number(fields[at + 1]) || 0 }]
  })
}

/** Reads `checkes` from a list or its JSON text. Anything else means that there are no marks. */
export function marksOf(checkes: unknown): Mark[] {
  return rowsIn<Mark>(checkes).filter(({ url }) => url)
}

function getAnnexes(files: AttachItem[], checkes: unknown): AttachItem[] {
  const marks = marksOf(checkes)
  return files.map((file) => {
    const result = marks.find(({ url }) => url === file.url)?.result
    // The address may stay the same when a picture is marked again, so add a version.
    return result ? { ...file, url0: file.url, url: `${result}?v=${clock.now()}` } : file
  })
}

export function getAnnexList(record: Submission): Work {
  const [annexlist, annexlist1] = [record.annexlist, record.annexlist1].map(readWorkFiles)
  return {
    ...record,
    status: Number(record.status) || WORK.opened,
    praise: Number(record.praise) || 0,
    annexlist,
    annexlist1,
    annexlist0: getAnnexes(annexlist, record.checkes),
    annexlist10: getAnnexes(annexlist1, record.checkes),
    reviewlist: readFiles(record.reviewlist),
    reviewaudio: readFiles(record.reviewaudio, VOICE_FIELDS),
  }
}

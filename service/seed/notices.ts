/*
 * Fills the demo's message list: two letters for `teacher` and sixteen for `admin`, all sent by
 * `office` and not yet read or deleted by anyone. These three accounts must already be in
 * `members`, or looking up their codes throws.
 */
import type { Member } from './register.ts'

/** A system message; `url` and `query` lead to the page where the matter is handled. */
export interface SystemMessage {
  id: number
  title: string
  content: string
  url: string
  query: string
  send: string
  receive: string
  reader: string[]
  deleter: string[]
  timestamp: number
}

const HOUR = 3600

const FOR_TEACHER = [
  { title: '请假待审批', content: '陆子墨的家长提交了病假申请。', url: '/pages_index/leave/approval' },
  { title: '任务提醒', content: '期中复习计划将于明天截止。', url: '/pages_teach/task/index' },
]

const FOR_ADMIN = ['报修', '来访', '家校信箱', '请假'].map((matter) => ({
  title: `${matter}待处理`,
  content: `有一条新的${matter}等待您处理。`,
  url: '',
}))
const ADMIN_MESSAGES = 16

export function seedNotices(members: Member[], now: number): SystemMessage[] {
  const codeOf = (nick: string) => members.find((member) => member.nick === nick)!.uniquecode
  // The four matters take turns, so each comes four times among the sixteen.
  const forAdmin = Array.from({ length: ADMIN_MESSAGES }, (_, index) => FOR_ADMIN[index % FOR_ADMIN.length]!)
  const letters = [
    ...FOR_TEACHER.map((letter) => ({ ...letter, receive: codeOf('teacher') })),
    ...forAdmin.map((letter) => ({ ...letter, receive: codeOf('admin') })),
  ]
  // Ids rise while times fall: 301 is one hour old, 318 is eighteen.
  return letters.map((letter, index) => ({
    ...letter,
    id: 301 + index,
    query: '',
    send: codeOf('office'),
    reader: [],
    deleter: [],
    timestamp: now - (index + 1) * HOUR,
  }))
}

import {
  CLUB_ID,
  DAY,
  guardiansOf,
  HOUR,
  hoursAgo,
  inGroup,
  MINUTE,
  named,
  SAMPLES,
  staffOf,
  studentsOf,
  teachersOf,
} from '../core/index.ts'
import type { Member, School } from '../core/index.ts'
import { foundGroup, join } from './groups.ts'
import { conversationOf, sideOf } from './history.ts'
import { nameInGroup } from './messages.ts'
import { MAIL, NOTICE, VOICE } from './rights.ts'

/** A message as the service keeps it. */
export interface ChatMessage {
  cid: number
  /** the message's id, set by the sender: if it is sent twice, it is stored once */
  uuid: string
  type: 'friend' | 'group'
  send: string
  toId: string
  username: string
  content: string
  /** 1 text, 2 image, 3 audio, 4 video, 5 voice, 6 file, 8 notice, 9 mail */
  msg: number
  timestamp: number
  /** who has read, confirmed or played it */
  reader: string[]
}

export interface ChatTables {
  messages: ChatMessage[]
  /** recalled messages: a device that missed their echo sends them again */
  revoked: ChatMessage[]
  /** By `sideOf`: the `cid` up to which a member has read or cleared the conversation, or at which they removed it. */
  positions: Map<string, number>
  cleared: Map<string, number>
  unlisted: Map<string, number>
}

/** A message: hours ago, sender, receiver, content and kind. */
type Line = [number, Member, Member | string, string, number?]

const FIRST_CID = 5001
const YEAR_GROUP = 9002
const LARGE_GROUP = 16
const SUBJECT_TEACHER = 7

export function seedChat(school: School): ChatTables {
  seedCustomGroups(school)
  seedGaps(school)
  const lines = [...classHistory(school), ...recentTalk(school)].sort(([a], [b]) => b - a)
  const groups = new Set(lines.map(([, , to]) => to).filter((to) => typeof to === 'string'))
  const audiences = new Map(
    [...groups].map((id) => [id, school.members.filter((member) => inGroup(school, member, id))]),
  )
  const messages = lines.map((line, index) => messageOf(school, line, index, audiences))
  return { messages, revoked: [], positions: positionsOf(messages), cleared: new Map(), unlisted: new Map() }
}

function seedCustomGroups(school: School) {
  const [teacher, office, leader] = ['teacher', 'office', 'leader'].map((nick) => named(school, nick))
  const colleagues = staffOf(school, teacher.school_id, SUBJECT_TEACHER).filter(
    (member) => ![teacher, leader].includes(member),
  )
  const year = foundGroup(school, YEAR_GROUP, '七年级备课组', teacher)
  for (const member of [leader, ...colleagues.slice(0, LARGE_GROUP - 2)]) join(member, year)
  const evening = foundGroup(school, YEAR_GROUP + 1, '晚自习值班', leader, 4)
  for (const member of [teacher, ...colleagues.slice(0, 3)]) join(member, evening)
  const exams = foundGroup(school, YEAR_GROUP + 2, '考务通知', office, 5)
  for (const member of [teacher, leader, ...colleagues.slice(3, 7)]) join(member, exams)
}

function homeClass(school: School) {
  const student = named(school, 'student')
  const [{ class_id, fromid }] = student.classes
  const classmates = studentsOf(school, class_id).filter((member) => member !== student)
  const colleagues = teachersOf(school, class_id).filter(({ nick }) => nick !== 'teacher')
  return { fromid, student, classmates, colleagues }
}

/** Removes a student's picture and a guardian's mobile number, as real contact books have gaps, too. */
function seedGaps(school: School) {
  const newest = homeClass(school).classmates.slice(-1)
  for (const student of newest) student.avatar = ''
  for (const guardian of guardiansOf(school, newest).slice(-1)) guardian.mobile = ''
}

/** Three pages of messages in the class's chat, including every kind. */
function classHistory(school: School): Line[] {
  const { fromid, student, classmates, colleagues } = homeClass(school)
  const [teacher, father] = [named(school, 'teacher'), named(school, 'parent')]
  const [monitor, second, third] = classmates
  const [colleague] = colleagues
  const [mother] = guardiansOf(school, [monitor])
  const sizeOf = (address: string) => school.files.read(address)?.length ?? 0
  const days: [Member, string, number?][][] = [
    [
      [teacher, '各位家长、同学好，班级的事情以后都在这里说face[微笑]'],
      [father, '林老师好，辛苦了！'],
      [mother, '老师好face[鲜花]'],
      [teacher, 'notice[下周一开始穿冬季校服，请提前准备]', NOTICE],
      [monitor, '老师，体育课也穿校服吗？'],
      [teacher, '体育课可以换运动服。'],
    ],
    [
      [teacher, '本周背诵：|《论语》十二章|《诫子书》'],
      [student, '十二章都要默写吗？'],
      [teacher, '先默写前六章。'],
      [teacher, `file(${SAMPLES.office})[期末复习计划.docx][docx][${sizeOf(SAMPLES.office)}]`, 6],
      [second, '已经打印好了face[赞]'],
      [colleague, '明天小测，记得带好文具。'],
      [third, '范围到第几单元？'],
      [colleague, '到第三单元。'],
    ],
    [
      [teacher, '今天的科学课，大家做得很投入。'],
      [teacher, `img[${SAMPLES.picture}]`, 2],
      [teacher, `video[${SAMPLES.film}]`, 4],
      [mother, '孩子回家讲了一晚上face[大笑]'],
      [student, '我们组第一个做完！'],
      [monitor, 'code[print("七年级加油")]', 7],
      [second, '这是信息课上写的第一行程序face[酷]'],
    ],
    [
      [teacher, '新的上课铃声，大家先熟悉一下。'],
      [teacher, `audio[${SAMPLES.sound}]`, 3],
      [third, '比原来的好听。'],
      [colleague, `file(${SAMPLES.pdf})[第三单元练习.pdf][pdf][${sizeOf(SAMPLES.pdf)}]`, 6],
      [father, '请问练习哪天交？'],
      [colleague, '周四早读前交给课代表。'],
      [teacher, '阅读书目在这里 https://example.org/news/reading'],
    ],
    [
      [monitor, '图书角新到了二十本书，课间可以来登记。'],
      [monitor, 'img[/uploads/image/scene/reading.jpg]', 2],
      [student, '帮我留一本《朝花夕拾》。'],
      [monitor, '没问题face[眨眼]'],
      [teacher, '借的书两周内归还，请爱惜。'],
      [third, '谁捡到一个蓝色水杯？'],
      [second, '在讲台上。'],
    ],
  ]
  const [, ownMother] = guardiansOf(school, [student])
  return [
    ...days.flatMap((talk, day) =>
      talk.map(([sender, content, msg], at): Line => [
        (12 - day) * DAY - at * 2 * MINUTE,
        sender,
        fromid,
        content,
        msg,
      ]),
    ),
    [8 * HOUR, ownMother, fromid, 'email[放学后在校门口等妈妈，带上雨伞]', MAIL],
    [6 * HOUR, teacher, fromid, `voice(${SAMPLES.sound})[4]`, VOICE],
  ]
}

/** Messages from the last few days, so that nobody's list is empty at the start. */
function recentTalk(school: School): Line[] {
  const find = (nick: string) => named(school, nick)
  const [teacher, leader, office, admin] = ['teacher', 'leader', 'office', 'admin'].map(find)
  const [parent, student, bureau] = ['parent', 'student', 'bureau'].map(find)
  const staff = `${admin.schoolcode}-teach`
  const { fromid } = homeClass(school)
  return [
    [6 * DAY, bureau, 'edu1-bureau', '各校请于本周五前上报安全自查情况。'],
    [5 * DAY, admin, staff, '大家辛苦了，本周例会改到周三下午四点。'],
    [4 * DAY, leader, String(CLUB_ID), '周末去湿地公园拍候鸟，谁一起？'],
    [4 * DAY - HOUR, teacher, String(YEAR_GROUP), '周二第七节集体备课，地点在录播教室。'],
    [3 * DAY + 2 * HOUR, teacher, fromid, 'notice[周五下午召开家长会，请准时参加]', NOTICE],
    [3 * DAY, parent, teacher, '林老师好，孩子这两天有点咳嗽，麻烦多留意。'],
    [3 * DAY - 10 * MINUTE, teacher, parent, '收到，我会提醒他多喝水。'],
    [DAY + 3 * HOUR, office, teacher, '期中监考安排出来了，你看下有没有冲突。'],
    [DAY, admin, staff, 'notice[明早八点升旗，请班主任提前到岗]', NOTICE],
    [5 * HOUR, teacher, fromid, '今天的作文写得很认真，表扬全班！'],
    [40 * MINUTE, student, teacher, '老师，我的作文本忘在教室了。'],
    [12 * MINUTE, parent, teacher, '谢谢老师，今天好多了。'],
  ]
}

function messageOf(
  school: School,
  [ago, sender, to, content, msg = 1]: Line,
  index: number,
  audiences: Map<string, Member[]>,
): ChatMessage {
  const toId = typeof to === 'string' ? to : to.uniquecode
  const isRead = ago > (msg === NOTICE ? 7 * DAY : 2 * DAY)
  const audience = typeof to === 'string' ? (audiences.get(to) ?? []) : [to]
  return {
    cid: FIRST_CID + index,
    uuid: `seed-${index}`,
    type: typeof to === 'string' ? 'group' : 'friend',
    send: sender.uniquecode,
    toId,
    username: nameInGroup(school, sender, toId),
    content,
    msg,
    timestamp: hoursAgo(school.clock.now(), ago / HOUR),
    reader: isRead ? audience.filter((member) => member !== sender).map(({ uniquecode }) => uniquecode) : [],
  }
}

function positionsOf(messages: ChatMessage[]): Map<string, number> {
  const positions = new Map<string, number>()
  for (const message of messages) {
    for (const code of message.reader) positions.set(sideOf(code, conversationOf(message, code)), message.cid)
  }
  return positions
}

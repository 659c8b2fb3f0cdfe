import { CLUB_ID, DAY, HOUR, MINUTE, named } from '../core/index.ts'
import type { Member, School } from '../core/index.ts'

/** A message as the service keeps it. */
export interface ChatMessage {
  cid: number
  /** the sender's own id of the message: the same one sent twice is one message */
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
}

export function seedChat(school: School): ChatTables {
  return { messages: seedMessages(school) }
}

/** The last days' talk, so that no list is empty on the first morning. */
function seedMessages(school: School): ChatMessage[] {
  const { members } = school
  const now = school.clock.now()
  const find = (nick: string) => named(school, nick)
  const { schoolcode } = find('admin')
  const [teacher, leader, office, admin] = ['teacher', 'leader', 'office', 'admin'].map(find) as Member[]
  const [parent, student, bureau] = ['parent', 'student', 'bureau'].map(find) as Member[]
  const homeClass = student!.classes[0]!.fromid

  const lines: [number, Member, Member | string, string, number?][] = [
    [6 * DAY, bureau!, 'edu1-bureau', '各校请于本周五前上报开学准备情况。'],
    [5 * DAY, admin!, `${schoolcode}-teach`, '大家辛苦了，本周例会改到周三下午四点。'],
    [4 * DAY, leader!, String(CLUB_ID), '周末去湿地公园拍候鸟，谁一起？'],
    [3 * DAY + 2 * HOUR, teacher!, homeClass, 'notice[周五下午召开家长会，请准时参加]', 8],
    [3 * DAY, parent!, teacher!, '林老师好，孩子这两天有点咳嗽，麻烦多留意。'],
    [3 * DAY - 10 * MINUTE, teacher!, parent!, '收到，我会提醒他多喝水。'],
    [DAY + 3 * HOUR, office!, teacher!, '期中监考安排出来了，你看下有没有冲突。'],
    [DAY, admin!, `${schoolcode}-teach`, 'notice[明早八点升旗，请班主任提前到岗]', 8],
    [5 * HOUR, teacher!, homeClass, '今天的作文写得很认真，表扬全班！'],
    [40 * MINUTE, student!, teacher!, '老师，我的作文本忘在教室了。'],
    [12 * MINUTE, parent!, teacher!, '谢谢老师，今天好多了。'],
  ]
  return lines.map(([ago, sender, to, content, msg = 1], index) => ({
    cid: 5001 + index,
    uuid: `seed-${index}`,
    type: typeof to === 'string' ? 'group' : 'friend',
    send: sender.uniquecode,
    toId: typeof to === 'string' ? to : to.uniquecode,
    username: sender.name,
    content,
    msg,
    timestamp: now - ago,
    reader: ago > 2 * DAY && msg === 1 ? members.map(({ uniquecode }) => uniquecode) : [],
  }))
}

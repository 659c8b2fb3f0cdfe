/*
 * Builds the chat groups and the first messages of a seeded school. Groups are addressed by fromid
 * and people by uniquecode, so the group codes written into the messages must stay the same as
 * those in seedGroups.
 */
import { CLUB_ID } from './people.ts'
import type { Member } from './register.ts'

/** A message as the service keeps it. */
export interface ChatMessage {
  cid: number
  /** the sender's own id of the message: the same one sent twice is one message */
  uuid: string
  /**
   * Decides how to read toId: a group's fromid, or the uniquecode of a member.
   */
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

export interface ChatGroup {
  fromid: string
  username: string
  grouptype: number
  unit_id: number
  headercode: string
  header: string
  mastercode: string
  masterid: number
  avatar: string
}

export function seedGroups(schoolcode: string, school_id: number, head: Member): ChatGroup[] {
  const group = (fromid: string, username: string, grouptype: number, unit_id = school_id): ChatGroup => ({
    fromid,
    username,
    grouptype,
    unit_id,
    headercode: head.uniquecode,
    header: String(head.mem_id),
    mastercode: head.uniquecode,
    masterid: head.mem_id,
    avatar: `/uploads/image/group/${encodeURIComponent(fromid)}.svg`,
  })
  return [
    group(`${schoolcode}-teach`, '全体教职工', 5),
    group(`${schoolcode}-duty`, '今日值班', 5),
    group('edu1-bureau', '市直学校校长群', 4, 1),
    group(String(CLUB_ID), '摄影兴趣小组', 1),
  ]
}

/**
 * Durations are in seconds, so now must be in seconds too.
 */
const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

/** The last days' talk, so that no list is empty on the first morning. */
export function seedMessages(members: Member[], schoolcode: string, now: number): ChatMessage[] {
  // The demo accounts must be among the members: a missing nick gives undefined, which fails as
  // soon as a property is read.
  const find = (nick: string) => members.find((member) => member.nick === nick)!
  const [teacher, leader, office, admin] = ['teacher', 'leader', 'office', 'admin'].map(find) as Member[]
  const [parent, student, bureau] = ['parent', 'student', 'bureau'].map(find) as Member[]
  const homeClass = student!.classes[0]!.fromid

  // Age, sender, receiver, content and kind, where a string as receiver means a group. Keep the
  // oldest first, since cid follows the position: 5001 for the first line, 5011 for the last.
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
  // Plain texts older than two days count as read by all members. The notice from three days ago
  // has kind 8, so it starts unread, like everything newer.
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

/*
 * Makes the fixed list of chat groups for one school, with `head` in both the header and the
 * master fields of each, so that member must be registered first.
 */
import { CLUB_ID } from './people.ts'
import type { Member } from './register.ts'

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
  // Only the bureau's group passes its own `unit_id`, 1; the others fall back to the school's.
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

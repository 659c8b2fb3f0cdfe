/*
 * Lets staff found groups and manage them. Membership is stored on each member, in groupes, not on
 * the group, so members are found by searching the school, and joining or leaving changes the
 * person. Each operation checks the caller first, then the group and the input, changes the tables
 * and finally tells the members concerned. The group's headercode decides who may manage it; the
 * head can't leave, only dissolve it.
 */
import {
  contactCard,
  Done,
  isStaff,
  knows,
  list,
  memberOf,
  nextId,
  refuse,
  removeRow,
  text,
  whole,
} from '../core/index.ts'
import type { Call, ChatGroup, Family, Member, School } from '../core/index.ts'
import { checkCaller } from './rights.ts'

const ORDINARY = 1
/**
 * Kinds that an update may set; in any but ORDINARY, members can't leave by themselves.
 */
const CUSTOM_KINDS = [ORDINARY, 4, 5]
const HEAD_LEVEL = 9
const LONGEST_NAME = 30

const belongs = (member: Member, group: ChatGroup) =>
  member.groupes.some(({ fromid }) => fromid === group.fromid)

const membersOf = (school: School, group: ChatGroup) =>
  school.members.filter((member) => belongs(member, group))

/**
 * Does nothing for somebody already in the group, so inviting a person twice doesn't add a second
 * place.
 */
export function join(member: Member, group: ChatGroup) {
  const level = member.uniquecode === group.headercode ? HEAD_LEVEL : 0
  if (!belongs(member, group))
    member.groupes.push({ group_id: Number(group.fromid), fromid: group.fromid, level })
}

function leave(member: Member, group: ChatGroup) {
  member.groupes = member.groupes.filter(({ fromid }) => fromid !== group.fromid)
}

export function foundGroup(
  school: School,
  id: number,
  username: string,
  head: Member,
  grouptype = ORDINARY,
): ChatGroup {
  const group = {
    fromid: String(id),
    username,
    grouptype,
    unit_id: head.school_id,
    headercode: head.uniquecode,
    header: String(head.mem_id),
    mastercode: head.uniquecode,
    masterid: head.mem_id,
    avatar: `/uploads/image/group/${id}.svg`,
  }
  school.groups.push(group)
  // The group's headercode has to be set by now, as join compares with it to give the head level
  // 9.
  join(head, group)
  return group
}

function customGroup(school: School, id: unknown): ChatGroup {
  return school.groups.find(({ fromid }) => fromid === String(whole(id))) ?? refuse('群不存在')
}

function headedGroup({ school, member }: Call, id: unknown): ChatGroup {
  const group = customGroup(school, id)
  return group.headercode === member.uniquecode ? group : refuse('只有群主可以管理该群')
}

function groupName(value: unknown): string {
  const name = text(value).trim()
  if (!name) refuse('未填写群名')
  return name.length > LONGEST_NAME ? refuse(`群名不能超过${LONGEST_NAME}个字`) : name
}

/**
 * One unsuitable code refuses the whole invitation, with the same answer for a missing person,
 * somebody who isn't staff and somebody the caller doesn't know.
 */
function invited({ params, member, school }: Call): Member[] {
  const people = list(params.memcodes).map((code) => {
    const person = memberOf(school, code)
    return person && isStaff(person) && knows(school, member, person) ? person : refuse('成员不存在')
  })
  return people.length ? people : refuse('未选择成员')
}

function tell(
  { live }: Call,
  members: Member[],
  type: `group-${'add' | 'exit' | 'delete' | 'update'}`,
  group: ChatGroup,
) {
  const codes = members.map(({ uniquecode }) => uniquecode)
  live.tell(codes, type, { id: group.fromid, username: group.username })
}

export const groupOperations: Family = {
  'POST /Chat/chatGroupAdd': (call) => {
    const { params, member, school } = call
    checkCaller(member, params.belong)
    if (!isStaff(member)) refuse('只有教职工可以建群')
    // Comes before the group is founded, so that a bad list leaves no empty group behind.
    const people = invited(call)
    const isNew = !text(params.id)
    const group = isNew
      ? foundGroup(school, nextId(school), groupName(params.group_name), member)
      : headedGroup(call, params.id)
    for (const person of people) join(person, group)
    tell(call, membersOf(school, group), 'group-add', group)
    if (isNew) return new Done('创建成功', group)
    const cards = people.map((person) => contactCard(school, person))
    return new Done('添加成功', cards)
  },

  'POST /Chat/chatGroupUpdate': (call) => {
    const { params, member, school } = call
    checkCaller(member, params.belong)
    const group = headedGroup(call, params.id)
    const kind = whole(params.grouptype)
    // One request changes either the name or the kind; if grouptype is given, group_name is
    // ignored.
    if (params.grouptype === undefined) group.username = groupName(params.group_name)
    else group.grouptype = CUSTOM_KINDS.includes(kind) ? kind : refuse('群类型不正确')
    tell(call, membersOf(school, group), 'group-update', group)
    return new Done('修改成功')
  },

  // With `mid`, the group's head removes other members; without, the caller leaves the group.
  'POST /Chat/chatGroupExit': (call) => {
    const { params, member, school } = call
    // A caller whose own code is the member_id is leaving even if mid is sent, so being the head
    // isn't required then.
    const isRemoval = params.mid !== undefined && text(params.member_id) !== member.uniquecode
    checkCaller(member, isRemoval ? params.mid : params.member_id)
    const group = isRemoval ? headedGroup(call, params.group_id) : customGroup(school, params.group_id)
    // Taken before anyone leaves, so that those who go are told as well.
    const members = membersOf(school, group)
    const leaving = members.filter(({ uniquecode }) => list(params.member_id).includes(uniquecode))
    if (!leaving.length) refuse('不是该群成员')
    if (leaving.some(({ uniquecode }) => uniquecode === group.headercode)) refuse('群主不能退出，请解散该群')
    if (!isRemoval && group.grouptype !== ORDINARY) refuse('该群不能自行退出')
    for (const person of leaving) leave(person, group)
    tell(call, members, 'group-exit', group)
  },

  'POST /Chat/chatGroupDelete': (call) => {
    const { params, member, school } = call
    checkCaller(member, params.belong)
    const group = headedGroup(call, params.id)
    // Collected first: once everybody has left, membersOf would find nobody to tell.
    const members = membersOf(school, group)
    for (const person of members) leave(person, group)
    removeRow(school.groups, group)
    school.chat.messages = school.chat.messages.filter(({ toId }) => toId !== group.fromid)
    tell(call, members, 'group-delete', group)
  },
}

/** The data for the settings of a conversation. */
import { findGroup } from '@/app/chat-open'
import { state, type ContactGroup, type ContactMember, type UserInfo } from '@/store'
import { headsGroup } from './chat/roles'
import { isCustomGroup } from './conversation'

export const ORDINARY = 1

export const grouptypeArr = [
  { value: ORDINARY, text: '普通群', show: true },
  { value: 2, text: '班级群', show: false },
  { value: 3, text: '部门群', show: false },
  { value: 4, text: '值班群', show: true },
  { value: 5, text: '通知群', show: true },
]

const KIND_BY_ID: [RegExp, number][] = [
  [/-teach$/, 5],
  [/-duty$/, 4],
  [/^dep/, 3],
  [/^cls/, 2],
]

export function findRecord(id: string, type: string): ContactGroup | undefined {
  if (type === 'group') return findGroup(id)
  const { mems = [], stumem = [], parmem = [] } = state.vuex_contact
  return [...mems, ...stumem, ...parmem].find(({ fromid }) => fromid === id)
}

export function kindOf(id: string, { grouptype }: ContactGroup): number {
  return Number(grouptype) || (KIND_BY_ID.find(([pattern]) => pattern.test(id))?.[1] ?? ORDINARY)
}

export const getGrouptype = (kind: number) =>
  (grouptypeArr.find(({ value }) => value === kind) ?? grouptypeArr[0]).text

/** Whether the member can change the group: only the head of a custom group can. */
export function mayManage(user: UserInfo, group: ContactGroup): boolean {
  const { fromid, teleList = [] } = group
  if (!isCustomGroup(fromid) || !teleList.length) return false
  return (
    teleList.some((member) => member.fromid === user.uniquecode && member.header === 1) ||
    headsGroup(user, group)
  )
}

/** The first `count` members, starting with the head. */
export function shownMembers(
  teleList: ContactMember[],
  headercode: string | undefined,
  count: number,
): ContactMember[] {
  const rank = ({ fromid, header }: ContactMember) =>
    Number(headercode ? fromid === headercode : header === 1)
  return teleList.slice(0, count).sort((a, b) => rank(b) - rank(a))
}

import { isCode, ROLE, TEACHER_ROLES, type ClassMember } from './class-record'

export type MemberAction = '角色' | '监护' | '删除' | '学习' | '电话'

export interface Viewer {
  /** The role of the account: "teach", "stu" or "parent". */
  role?: string
  uniquecode?: string
  isManager: boolean
  /** Whether the member belongs to another school than the class. */
  isGuest?: boolean
  childCodes: unknown[]
}

/** The fields of each student that are passed to the learning record. */
export const RECORD_FIELDS =
  'uniquecode,name,background,create_time,update_time,' +
  'firstparent,first_relation,first_name,first_mobile,secondparent,second_relation,second_name,second_mobile'

export const TITLES: Partial<Record<string, string>> = { stu: '学生列表', wait: '申请列表' }

function teacherActions({ mobile, uniquecode }: ClassMember, viewer: Viewer): MemberAction[] {
  if (viewer.isManager) return ['角色', '删除']
  if (viewer.role !== 'teach') return mobile ? ['电话'] : []
  return uniquecode === viewer.uniquecode ? ['角色'] : []
}

function studentActions(
  { uniquecode }: ClassMember,
  { isManager, isGuest, role, childCodes }: Viewer,
): MemberAction[] {
  if (isManager) return role === 'teach' ? ['角色', '监护', '删除', '学习'] : ['角色', '监护', '删除']
  if (role === 'teach') return isGuest ? [] : ['角色', '监护', '学习']
  return role === 'stu' || childCodes.includes(uniquecode) ? ['监护'] : []
}

export function memberActions(list: string, row: ClassMember, viewer: Viewer): MemberAction[] {
  if (list === 'teach') return teacherActions(row, viewer)
  return list === 'stu' ? studentActions(row, viewer) : []
}

export function tipsOf(list: string, { isManager, role }: Viewer): string {
  if (list === 'teach') return isManager ? '点击教师可编辑' : ''
  if (list !== 'stu') return ''
  if (isManager) return '点击学生可编辑，点击图片或拍照更换照片'
  return role === 'parent' ? '仅显示在班级中自己的孩子' : ''
}

/** The roles to choose from. Only the class's creator can appoint a head teacher, who can't be changed back here. */
export function offeredRoles(current: unknown, isMaster: boolean) {
  return TEACHER_ROLES.filter(({ value }) => (value === ROLE.head ? isMaster : !isCode(current, ROLE.head)))
}

const NAMED = 3

/** Names the people to remove, since a search may hide most of the selected ones. */
export function removalText(names: (string | undefined)[]): string {
  const first = names.slice(0, NAMED).join('、')
  return names.length > NAMED ? `${first}等${names.length}人将离开班级` : `${first}将离开班级`
}

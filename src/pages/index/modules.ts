import { child as pick } from '@/lib/rows'
import { split } from '@/lib/text'
import { empty } from '@/lib/utils'
import type { UserInfo } from '@/store'
import { PENDING, type ChildEntry, type OwnClass } from '@/app/user-contact'

export interface Module {
  text: string
  image: string
  route: string
}

const CLASSROOM = '/pages_index/classroom/index'
const LEAVE = '/pages_index/leave/index'
const HOMEWORK = '/pages_index/homework/homework'
const HOMEWORK_FIGURES = '/pages_index/homework/stat'

/** The school's main modules. */
export const functionList: Module[] = [
  { text: '校务平台', image: '/static/images/xiaoyuan.png', route: '/pages_index/smartCampus/smartCampus' },
  { text: '翻转课堂', image: '/static/images/banji.png', route: CLASSROOM },
  { text: '请假销假', image: '/static/images/qingxiao.png', route: LEAVE },
  { text: 'Keldor训练', image: '/static/images/zuoye.png', route: HOMEWORK },
]

/** Positions that can see the statistics of all classes, even without a class of their own. */
const OVERSEERS = [2, 3, 15]
const NOT_FOR_GUESTS = '游客不可访问'
const NO_CLASS = '没有班级'

export interface Visitor {
  /** Undefined if nobody is signed in. */
  userInfo?: UserInfo
  role?: string
  classes: Partial<OwnClass>
  child: ChildEntry
}

interface Way {
  url: string
  query?: Record<string, unknown>
}

/** The message for a member without a class. */
function missingClass({ role, child }: Visitor): string {
  if (role === 'teach') return NO_CLASS
  if (empty(child)) return '没有孩子'
  return Number(child.classmemstatus) === PENDING ? '孩子等待审核' : NO_CLASS
}

function classroom({ classes, child }: Visitor): Way | string {
  const shown = empty(classes) ? (child.classes ?? {}) : classes
  if (empty(shown)) return NO_CLASS
  const { id: classid, grade_id: gradeid } = shown
  const rest = pick(shown, 'id,grade_id,classmotto,class_name', 'except')
  return { url: CLASSROOM, query: { classes: { ...rest, classid, gradeid } } }
}

/** The page that a module opens for a person, or the message why it doesn't; undefined if they have to sign in first. */
export function wayTo({ route: url }: Module, visitor: Visitor): Way | string | undefined {
  const { userInfo, role, classes } = visitor
  if (![CLASSROOM, LEAVE, HOMEWORK].includes(url)) return { url }
  if (!userInfo) return undefined
  if (Number(userInfo.guest) === 1) return NOT_FOR_GUESTS
  if (url === CLASSROOM) return classroom(visitor)
  if (!empty(classes)) return { url }
  if (role !== 'teach') return missingClass(visitor)
  if (url === LEAVE) return { url }
  const oversees = split(userInfo.role_id).some((position) => OVERSEERS.includes(Number(position)))
  return oversees ? { url: HOMEWORK_FIGURES } : missingClass(visitor)
}

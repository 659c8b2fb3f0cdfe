import { toText } from '@/lib/utils'
import type { UserInfo } from '@/store'

interface Shortcut {
  name: string
  icon: string
  /** The icon font; by default the built-in one. */
  prefix?: 'iconfont'
  color: string
  path: string
  /** Only shown for this role. */
  role?: string
}

export interface ShortcutBox {
  title: string
  shortcuts: Shortcut[]
}

export const SERVICES = '我的服务'

const services: Shortcut[] = [
  {
    name: '客服中心',
    icon: 'icon-kefurexian',
    prefix: 'iconfont',
    color: '#5784f7',
    path: '/pages_mine/kefu/kefu',
  },
  {
    name: '帮助中心',
    icon: 'help',
    color: '#ff8d1a',
    path: '/pages_mine/agreement?web=/docs/teacher&tourl=help',
  },
  { name: '文件管理', icon: 'folder-add', color: '#22a06b', path: '/pages_tool/filelist', role: 'teach' },
  { name: '设置', icon: 'gear', color: '#7a6ff0', path: '/pages_mine/setting' },
]

const tools: Shortcut[] = [
  { name: '教学辅助', icon: 'paperclip', color: '#00a3b4', path: '/pages_tool/sharepwd', role: 'teach' },
  { name: '文件投送', icon: 'paperplane', color: '#5784f7', path: '/pages_tool/sendfile', role: 'teach' },
  {
    name: '倒计日',
    icon: 'icon-clock',
    prefix: 'iconfont',
    color: '#e86a7a',
    path: '/pages_tool/countday/countday',
    role: 'teach',
  },
]

const health: Shortcut[] = [
  {
    name: 'Orlin运动',
    icon: 'icon-cadence',
    prefix: 'iconfont',
    color: '#3778ff',
    path: '/pages_mine/vantor/index',
  },
]

/** The boxes with shortcuts. Teaching tools are for teachers at a school. Boxes without shortcuts are left out. */
export function boxesFor(role = '', port = ''): ShortcutBox[] {
  const boxes = [
    { title: SERVICES, shortcuts: services },
    { title: '我的工具', shortcuts: port === 'school' ? tools : [] },
    { title: '我的健康', shortcuts: health },
  ]
  return boxes
    .map(({ title, shortcuts }) => ({
      title,
      shortcuts: shortcuts.filter((shortcut) => !shortcut.role || shortcut.role === role),
    }))
    .filter(({ shortcuts }) => shortcuts.length)
}

/** Positions that are shown before the name, such as dormitory or gate keeper. */
const POSITIONS_TO_NAME = ['19', '20', '21']

export function displayName({ name = '', role_id, role_name }: UserInfo): string {
  const position = toText(role_name)
  const isNamed = !POSITIONS_TO_NAME.includes(toText(role_id)) || name.includes(position)
  return isNamed ? name : position + name
}

const EDITION_LEVELS: Record<number, string | undefined> = {
  1: '开发版',
  2: '内部版',
  3: '推广版',
  4: 'VIP版',
}

export function editionLabel(level: number): string {
  return EDITION_LEVELS[level] ?? ''
}

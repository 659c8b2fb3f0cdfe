import { levelWord, listQuery, type Article } from '@/common/articles/article'
import type { ArticleKind } from '@/common/articles/editor'
import { textOf, type Choice } from '@/common/choices'
import { api } from '@/lib/api'
import { parse, toText } from '@/lib/utils'
import { state, type Loose } from '@/store'

export type Tab = {
  name: string
  node: string
  menuid: number
  typeid?: number
  typegroup?: number
  value?: number
  has?: boolean
}

const NOTICES = 843
const CHECKS = 839
const CIRCLE = 862
const SAFETY = 855
/** The `typegroup` of authorities that issue notices. */
const SOURCES = 2

/** The tabs. Those with `has` are shown to everybody. */
export const tabBars: (Tab & { value: number })[] = [
  { value: 0, name: '通知公告', node: 'notice', menuid: NOTICES, typeid: 0, has: true },
  { value: 1, name: '行事历', node: 'notice', menuid: NOTICES, typeid: 34, typegroup: 1, has: false },
  { value: 2, name: '常规检查', node: 'check', menuid: CHECKS, has: false },
  { value: 3, name: '校园圈', node: 'circle', menuid: CIRCLE, has: true },
  { value: 4, name: '安全管理', node: 'safety', menuid: SAFETY, has: false },
]

const OPERATIONS = {
  [NOTICES]: {
    list: 'noticeList',
    view: 'noticeView',
    add: 'noticeAdd',
    update: 'noticeUpdate',
    delete: 'noticeDel',
  },
  [CHECKS]: {
    list: 'checkList',
    view: 'checkView',
    add: 'checkAdd',
    update: 'checkUpdate',
    delete: 'checkDel',
  },
  [CIRCLE]: {
    list: 'circleList',
    view: 'circleView',
    add: 'circleAdd',
    update: 'circleUpdate',
    delete: 'circleDel',
  },
  [SAFETY]: {
    list: 'safetyList',
    view: 'safetyView',
    add: 'safetyAdd',
    update: 'safetyUpdate',
    delete: 'safetyDel',
  },
} as const

export const isKnown = ({ menuid }: Partial<Tab>): boolean => toText(menuid) in OPERATIONS

export function request<Data>(
  { menuid }: Tab,
  action: keyof (typeof OPERATIONS)[typeof NOTICES],
  params: object,
) {
  const mid = menuid === CIRCLE && state.vuex_user.userInfo?.uniquecode
  return api[OPERATIONS[menuid as keyof typeof OPERATIONS][action]]<Data>({ ...params, ...(mid && { mid }) })
}

export const tabFields = ({ menuid, typeid, typegroup = 0 }: Tab) => ({
  menuid,
  ...(menuid === NOTICES && { typeid, typegroup }),
})

/** Whether the member can write in a tab. Unlike for `mayAdd`, "electronic.classnotice/add" doesn't include notices. */
export function mayCompose({ node }: Tab): boolean {
  const nodes = parse<unknown>(state.vuex_user.nodes, [])
  const pathOf = (entry: unknown) =>
    toText(entry)
      .toLowerCase()
      .replace(/^([^?]+)\?.*/, '$1')
  return Array.isArray(nodes) && nodes.some((entry) => pathOf(entry).endsWith(`.${node}/add`))
}

/** The heading of a row: its department if it comes from another level, and its type if it isn't the tab's own. */
export function headOf(row: Article, tab: Tab): { level: string; title: string } {
  const { name, departname, title = '' } = row
  const level = departname ? levelWord(row) : ''
  const type = name && !name.startsWith(tab.name) ? `[${name}] ` : ''
  return { level, title: (level && `【${departname}】`) + type + title }
}

function optionsOf(menuid: number, group: number): Choice[] {
  return (state.vuex_user.datatype ?? [])
    .filter(({ menu_id, typegroup }) => Number(menu_id) === menuid && (Number(typegroup) || 0) === group)
    .map(({ id, type }) => ({ value: Number(id), text: toText(type) }))
}

export const sourcesOf = ({ menuid }: Tab): Choice[] => (menuid === NOTICES ? optionsOf(menuid, SOURCES) : [])

export function kindOf({ value: _value, has: _has, ...tab }: Tab): ArticleKind {
  return {
    send: (action, params) => request(tab, action, params),
    list: () => request(tab, 'list', { ...listQuery(1, 10, ''), ...tabFields(tab) }),
    events: { add: 'addCampusdata', update: 'updateCampus', delete: 'delCampus' },
    hasAttachments: [NOTICES, SAFETY].includes(tab.menuid),
    mark: tab,
    fields: { mem_code: state.vuex_user.userInfo?.uniquecode },
    types: optionsOf(tab.menuid, tab.typegroup ?? 0),
    texts: { 'choices.upfrom': (source: Loose) => textOf(sourcesOf(tab), source) },
  }
}

import { convertReply, findRow } from '@/common/newest'
import type { Linked } from '@/common/notices'
import { api } from '@/lib/api'
import type { Paged, Reply } from '@/lib/http'
import { state, type Loose } from '@/store'
import { toRow, type Letter, type LetterRow } from './record'

export const ANSWERER = 2

export const TAB = { unanswered: 0, answered: 1, rated: 2 }

export const TABS = [
  { value: TAB.unanswered, name: '未回复', receipt: '-1', satisfaction: '0' },
  { value: TAB.answered, name: '待评价', receipt: '1', satisfaction: '0' },
  { value: TAB.rated, name: '已评价', receipt: '1', satisfaction: '1,2,3,4,5' },
]

/** The tab to which a letter belongs. */
export function tabOf({ reply, rateValue }: LetterRow): number {
  if (!reply) return TAB.unanswered
  return rateValue ? TAB.rated : TAB.answered
}

/** The `data` of the reply to `getSuggest`. */
export interface LetterList extends Linked {
  rows?: Letter[]
  total?: Loose
  badge?: Loose
  /** 1 if the member can answer letters, whatever their positions. */
  access?: Loose
}

export function tabFilters(navIndex: number) {
  const { receipt, satisfaction } = TABS[navIndex] ?? TABS[0]
  return { receipt, satisfaction, tabs: JSON.stringify(TABS, ['value', 'receipt', 'satisfaction']) }
}

export function newestLetter(id?: Loose, schoolid = state.vuex_user.school?.id): Promise<Reply<LetterRow>> {
  const member = { uniquecode: state.vuex_user.userInfo?.uniquecode, schoolid }
  const filters = { ...member, title: '', ...tabFilters(TAB.unanswered) }
  return convertReply(
    findRow(id, (query) => api.getSuggest<Paged<Letter>>({ ...query, ...filters })),
    toRow,
  )
}

/** The facts on which a reply or rating is based. */
export const letterFacts = ({ title, content, reply }: LetterRow) => ({
  标题: title,
  内容: content,
  回复: reply,
})

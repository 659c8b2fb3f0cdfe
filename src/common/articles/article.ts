/**
 * A notice, a post or a record as a news list shows it.
 *
 *   const data = await listReply(this, api.noticeList<Paged<Article>>(listQuery(page, limit, this.searchText)))
 *   if (data) this.completeData(data.rows.map((row) => toRow(row)), data.total)
 */
import { unique } from '@/lib/rows'
import { isFileType } from '@/lib/file'
import { date, isdatestr } from '@/lib/time'
import { toText } from '@/lib/utils'
import { state, type Loose } from '@/store'
import { firstPicture } from './first-picture'

export type Article = {
  id?: Loose
  title?: string
  /** HTML */
  content?: string
  /** An attachment text. */
  attach?: string
  create_time?: Loose
  /** The campus circle's name for `create_time`. */
  timestamp?: Loose
  /** When an editor sent it. */
  time?: Loose
  type_id?: Loose
  /** The label of its type. */
  name?: string
  upfrom?: Loose
  /** The level of the school or bureau that published it. */
  level?: Loose
  schoolname?: string
  departname?: string
  depart?: Loose
  scope?: Loose
  mem_id?: Loose
  mem_code?: string
}

/** `time` is a date here, and `url` the thumbnail, '' without one. */
export type ArticleRow = Article & { time: string; url: string }

const LEVEL_WORDS = ['校', '县', '市', '省', '国']
const MOST_PICTURES = 5

/** The first picture of the text, else of the attachments. */
export function getImages({ content, attach }: Article): string {
  const isImage = (path: string) => isFileType(path, 'image')
  // File names may look like pictures, too, so look at the addresses first.
  const addresses = toText(attach)
    .split('|')
    .map((item) => item.split(',')[0])
  return firstPicture(content) || (addresses.find(isImage) ?? '')
}

export const dayOf = (time?: Loose): string => (Number(time) ? date('yy-mm-dd', time) : '')

export function toRow(article: Article, time = article.create_time ?? article.timestamp): ArticleRow {
  return { ...article, time: dayOf(time), url: getImages(article) }
}

/** The rows whose pictures are shown in the carousel above the list. */
export const stripOf = (rows: ArticleRow[]): ArticleRow[] =>
  unique(
    rows.filter(({ url }) => url),
    'url',
  ).slice(0, MOST_PICTURES)

/** The publisher's level as a word; '' for the reader's own level. */
export function levelWord({ level }: Article): string {
  const own = Number(state.vuex_user.userInfo?.level) || 0
  return (Number(level) || 0) === own ? '' : (LEVEL_WORDS[Number(level) || 0] ?? '')
}

/** The query for a text in the field "输入日期或标题". A leading "#" searches titles for something that looks like a date. */
export function dateSearch(text: string): { yearmonth?: string; year?: string; title?: string } {
  if (!text) return {}
  if (!isdatestr(text)) return { title: text.replace(/^#/, '') }
  return text.includes('-') ? { yearmonth: date('yy-m', text) } : { year: date('yy', text) }
}

export function listQuery(page: number, limit: number, search: string) {
  const { school, userInfo } = state.vuex_user
  return {
    page,
    limit,
    ...(page === 1 && { refresh: 1 }),
    ...(school?.id && { schoolid: school.id }),
    ...(userInfo?.uniquecode && { memcode: userInfo.uniquecode }),
    ...dateSearch(search),
  }
}

import { firstPicture } from '@/common/articles/first-picture'
import { plainText } from '@/lib/html/plain'
import { toChinese } from '@/lib/numerals'
import { sort, unique } from '@/lib/rows'
import { date } from '@/lib/time'
import type { Loose, Open } from '@/store'

/** The menus of the school platform whose latest entries are on the home page. */
export const NOTICES = 843
export const CHECKS = 839
export const CIRCLE = 862

/** A notice, a check or a post as the service sends it. */
export interface Entry {
  id: Loose
  title: string
  /** HTML */
  content?: string
  create_time: Loose
}

/** A post of the campus circle as the service sends it. */
export interface Post {
  id: Loose
  title: string
  content?: string
  timestamp: Loose
  comment?: unknown
  mem_code?: string
  mem_name?: string
}

/** An entry without its HTML, which may be long. */
type Row = Omit<Entry, 'content'> & {
  menuid?: number
  /** The first picture in the text; '' if there is none. */
  picture: string
}

export type NoticeRow = Row & {
  text: string
  time: string
  day: string
  month: string
  departname?: string
  level?: Loose
  depart?: Loose
  scope?: Loose
}

export type CircleRow = Row & {
  time: string
  /** The picture to show. */
  url: string
}

/** A picture in the banner. If it belongs to an entry, it has its `id`, and a tap opens the entry. */
export type BannerItem = {
  content: string
  id?: Loose
  menuid?: number
  title?: string
}

/** The pages for the school platform's entries, by menu. */
const DETAIL_TABS = [
  { menuid: NOTICES, name: '通知公告', node: 'notice', typeid: 0 },
  { menuid: CHECKS, name: '常规检查', node: 'check' },
  { menuid: CIRCLE, name: '校园圈', node: 'circle' },
]

export const detailTab = (menuid?: number) => DETAIL_TABS.find((tab) => tab.menuid === menuid)

const MOST_SCHOOL_PICTURES = 3
const MOST_PICTURES = 10
/** Later months are shown without "月", as their numbers have two digits. */
const LAST_LABELLED_MONTH = 10

function monthLabel(time: Loose): string {
  const month = Number(date('m', time))
  return toChinese(month) + (month > LAST_LABELLED_MONTH ? '' : '月')
}

export function noticeRow({ content, ...entry }: Entry, menuid?: number): NoticeRow {
  const { create_time: time } = entry
  return {
    ...entry,
    ...(menuid && { menuid }),
    picture: firstPicture(content),
    text: plainText(content),
    time: date('yy-mm-dd', time),
    day: date('dd', time),
    month: monthLabel(time),
  }
}

export function circleRow(
  { comment: _comment, mem_code: _code, mem_name: _name, content, ...post }: Post,
  noPicture: string,
): CircleRow {
  const picture = firstPicture(content)
  return {
    ...post,
    create_time: post.timestamp,
    menuid: CIRCLE,
    time: date('yy-mm-dd', post.timestamp),
    picture,
    url: picture || noPicture,
  }
}

/** The row, updated with changes made on its own page. */
export function changedRow<Changed extends NoticeRow | CircleRow>(
  row: Changed,
  { content, ...record }: Open,
): Changed {
  const time = record.time ? { time: date('yy-mm-dd', record.time) } : {}
  const words = content ? { text: plainText(content), picture: firstPicture(content) } : {}
  return { ...row, ...record, ...words, ...time }
}

/** The pictures of all entries that have one, oldest first. */
export function picturesOf(rows: (NoticeRow | CircleRow)[]): BannerItem[] {
  return sort(rows, 'create_time')
    .filter(({ picture }) => picture)
    .map(({ id, title, menuid, picture }) => ({ id, title, menuid, content: picture }))
}

/** The pictures in the banner: a few of the school, followed by those of the entries. */
export function bannerOf(views: string[] = [], pictures: BannerItem[], otherwise: string): BannerItem[] {
  const ofSchool = unique(Array.isArray(views) ? views : [])
    .filter((view) => view && typeof view === 'string')
    .slice(0, MOST_SCHOOL_PICTURES)
    .map((content) => ({ content }))
  const items: BannerItem[] = [...ofSchool, ...pictures]
  return unique(items.length ? items : [{ content: otherwise }], 'content').slice(0, MOST_PICTURES)
}

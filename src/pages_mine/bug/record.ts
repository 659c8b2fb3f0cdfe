import { textOf } from '@/common/choices'
import { SOFT_TYPES, SYSTEMS } from '@/common/clients'
import type { AttachItem } from '@/kit/attach/item'
import { delMedia, getVal } from '@/lib/html'
import { escapeHtml } from '@/lib/html/escape'
import { toText } from '@/lib/utils'
import type { Loose } from '@/store'

/** The status of a report that nobody has handled yet. */
export const PENDING = 0

export const TABS = ['待处理', '已确认', '已修复', '已排除'].map((name, value) => ({ name, value }))

export type BugReport = {
  id: Loose
  os?: Loose
  os_version?: string
  softname?: string
  softtype?: Loose
  soft_version?: string
  /** The text, followed by an image tag for each screenshot. */
  note?: string
  reply?: string
  create_time?: Loose
}

/** A report in the list. Here, `note` is only the text. */
export type BugRow = BugReport & { note: string; annexList: AttachItem[]; fold: boolean }

export const systemText = ({ os, os_version }: BugReport) => `${textOf(SYSTEMS, os)} ${toText(os_version)}`

export const softText = ({ softtype, soft_version }: BugReport) =>
  textOf(SOFT_TYPES, softtype) + (soft_version ? `(版本：${soft_version})` : '')

/** Removes elements from each line separately, as the lines would otherwise be joined. */
const withoutMedia = (note: unknown, tags: string, take = (_element: string) => '') =>
  toText(note)
    .split('\n')
    .map((line) => delMedia(line, tags, take))
    .join('\n')

export function toRow(report: BugReport): BugRow {
  const urls: string[] = []
  // Handle one tag at a time: parsing the whole text might lose a screenshot after a "<" that the user typed.
  const note = withoutMedia(report.note, 'img,audio,video', (element) => {
    urls.push(...getVal(element, 'img').filter(Boolean))
    return ''
  })
  return { ...report, note, annexList: urls.map((url) => ({ type: 'image', url })), fold: false }
}

export function withScreenshots(note: string, screenshots: AttachItem[]): string {
  if (!screenshots.length) return note
  const tags = screenshots.map(({ url }) => `<img src='${escapeHtml(url)}'></img>`)
  return withoutMedia(note, 'img') + tags.join('')
}

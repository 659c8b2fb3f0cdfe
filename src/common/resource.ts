/**
 * A class resource: its record, what its card shows (`ResourceCard.vue`), and its rich text for `qor-html`.
 *
 *   this.htmltext = resourceHtml([record])
 */
import type { AttachItem } from '@/kit/attach/item'
import { readImageData } from '@/kit/attach/text'
import { getFileName } from '@/lib/file'
import { escapeHtml } from '@/lib/html/escape'
import { empty, isRecord, parse, toText } from '@/lib/utils'
import type { Loose } from '@/store'
import { getAttachList } from './attachments'

export type Resource = {
  id?: Loose
  year?: string
  semester?: Loose
  /** A comma list of `KINDS`. */
  type?: Loose
  /** A comma list of `GROUPS`. */
  res_group?: Loose
  reskey?: Loose
  plan_id?: Loose
  title_id?: Loose
  grade_id?: Loose
  subject_id?: Loose
  gradeids?: string
  classids?: string
  describtion?: string
  doc?: string
  /** Pictures, as JSON text: {"0": {url, name}}. */
  image?: string
  /** Files, as attachment texts. */
  audio?: string
  video?: string
  file?: string
  /** Links, as JSON text: addresses by title. */
  web?: string
  starttime?: Loose
  endtime?: Loose
  create_time?: Loose
  mem_id?: Loose
  /** The id of the evaluation record that it was copied to. */
  resourceid?: Loose
  fliped?: Loose
}

export const KINDS = [
  { value: 0, text: '文档', field: 'doc' },
  { value: 1, text: '图片', field: 'image' },
  { value: 2, text: '音频', field: 'audio' },
  { value: 3, text: '视频', field: 'video' },
  { value: 4, text: '文件', field: 'file' },
  { value: 6, text: '网页', field: 'web' },
] as const

export const FILE_FIELDS = ['image', 'audio', 'video', 'file'] as const
export type FileField = (typeof FILE_FIELDS)[number]

export const VOLUMES = [
  { value: 0, text: '上册' },
  { value: 1, text: '下册' },
]

export const GROUPS = [
  { value: 1, text: '课前', color: '#f8ac59' },
  { value: 2, text: '课堂', color: '#1ab394' },
  { value: 3, text: '课后', color: '#ed5565' },
]

/** The codes of a comma list. A single code may also be a number. */
export const codesOf = (list: unknown): number[] => toText(list).split(',').filter(Boolean).map(Number)

export const getResgroup = ({ res_group }: Resource) =>
  GROUPS.filter(({ value }) => codesOf(res_group || '2').includes(value))

export const filesOf = (resource: Resource, field: FileField): AttachItem[] =>
  field === 'image' ? readImageData(resource.image) : getAttachList(resource[field]).filter(({ url }) => url)

export function linksOf(web: unknown): [title: string, address: string][] {
  const links = parse<unknown>(web, {})
  return isRecord(links) ? Object.entries(links).map(([title, address]) => [title, toText(address)]) : []
}

/** Whether the service counts how often the resource is viewed, as it does for flipped-classroom videos. */
export const countsViews = ({ fliped, video }: Resource) => !empty(fliped) && !empty(video)

export const hasContent = (resource: Resource, { field }: (typeof KINDS)[number]): boolean =>
  field === 'doc'
    ? Boolean(resource.doc)
    : (field === 'web' ? linksOf(resource.web) : filesOf(resource, field)).length > 0

/** What a card shows: the resource's first kind that has content. */
export function getContent(resource: Resource) {
  const codes = codesOf(resource.type || '0')
  const field = KINDS.find((kind) => codes.includes(kind.value) && hasContent(resource, kind))?.field
  const fileField = FILE_FIELDS.find((name) => name === field)
  return {
    field,
    doc: field === 'doc' ? (resource.doc ?? '') : '',
    files: fileField ? filesOf(resource, fileField) : [],
    links: field === 'web' ? linksOf(resource.web) : [],
  }
}

const player =
  (label: string, tag: string) =>
  ({ url, name }: AttachItem) =>
    `<p>${label}${escapeHtml(name)}</p><p><${tag} src="${escapeHtml(url)}" controls></${tag}></p>`

function fileLink({ url, name = '' }: AttachItem): string {
  const [, stored = '', extension] = getFileName(url) || []
  const suffix = extension ? `.${extension}` : ''
  const base = (suffix && name.endsWith(suffix) ? name.slice(0, -suffix.length) : name) || stored
  const text = suffix ? `${base}(${suffix})` : base
  return `<p>文件：<a href="${escapeHtml(url)}" data-name="${escapeHtml(base + suffix)}">${escapeHtml(text)}</a></p>`
}

function partsOf(resource: Resource): string[] {
  return [
    resource.doc ?? '',
    ...filesOf(resource, 'image').map(({ url }) => `<p><img src="${escapeHtml(url)}" mode="widthFix"></p>`),
    ...filesOf(resource, 'audio').map(player('音频：', 'audio')),
    ...filesOf(resource, 'video').map(player('视频：', 'video')),
    ...filesOf(resource, 'file').map(fileLink),
    ...linksOf(resource.web).map(
      ([title, address]) =>
        `<p>网页：<a href="${escapeHtml(address)}">${escapeHtml(title || address)}</a></p>`,
    ),
  ]
}

/** The contents of all kinds, even those not listed in `type`. Resources with the same description share a heading. */
export function resourceHtml(resources: Resource[]): string {
  const headings = resources.map(({ describtion }) => describtion)
  return resources
    .flatMap((resource, index) => {
      const { describtion } = resource
      const isFirst = describtion && headings.indexOf(describtion) === index
      return [isFirst ? `<h3>${escapeHtml(describtion)}</h3>` : '', ...partsOf(resource)]
    })
    .join('')
}

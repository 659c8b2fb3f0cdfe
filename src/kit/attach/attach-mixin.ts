import { defineComponent } from 'vue'
import { $base } from '@/config/base'
import { getAutoUrl, getFileName } from '@/lib/file'
import type { AttachItem } from './item'
import { readMedia, writeMedia, type MediaGroups } from './rich-text'
import { readAttachText, readImageData, writeAttachText, writeImageData } from './text'

export type { AttachItem } from './item'

type TakeText = (rest: string) => void

/**
 * Converts between the text in which the service stores a record's files and the list that `qor-file-picker` shows:
 *
 *   this.attachList = this.getAttachList(record.attach)
 *   record.attach = this.getAttachData(this.attachList)
 *
 * `getImageList` and `getImageData` do the same for the JSON text of pictures. Files inside a rich text are taken out
 * with `getHtmlMediaList` and put back, at its end, with `getHtmlMediaData`.
 */
export const attachMixin = defineComponent({
  methods: {
    getAttachList(
      text: unknown,
      fields = '',
      kind = '',
      pairs: string | string[] = ',|',
      domain = '',
    ): AttachItem[] {
      return readAttachText(text, { fields, kind, pairs }, (item) => this.getPoster(item, domain))
    },

    getAttachData(list: unknown, fields = '', kind = '', pair = ',|'): string {
      return writeAttachText(list, { fields, kind, pair })
    },

    getImageList(data: unknown, fields = ''): AttachItem[] {
      return readImageData(data, fields)
    },

    getImageData(list: unknown, fields = ''): string {
      return writeImageData(list, fields)
    },

    getHtmlMediaData(list: unknown, kind = 'all', domain = ''): string {
      return writeMedia(list, kind, (item) => this.getPoster(item, domain))
    },

    /** Arguments: html, receiver, tags, grouped, domain. The receiver is passed the remaining text. */
    getHtmlMediaList,

    getPoster(item: AttachItem | null = null, domain = '', cdn = ''): string {
      if (item?.poster) return this.getOptimalUrl(item.poster, domain, cdn)
      const [, , extension, name] = getFileName(item?.url) || []
      if (extension !== 'mp4') return ''
      const host = domain || hostOf(this, 'domain') || $base.baseUrl
      return this.getOptimalUrl(`${host.replace(/\/$/, '')}/uploads/screenshot/${name}-1.jpg`, domain, cdn)
    },

    /** The address from which a stored file is loaded. */
    getOptimalUrl(path: string, domain = '', cdn = ''): string {
      return getAutoUrl(
        path,
        domain || hostOf(this, 'domain') || $base.baseUrl,
        cdn || hostOf(this, 'cdn') || $base.cdnUrl,
      )
    },
  },
})

/** A component's own `domain` or `cdn` property, if it has one. */
function hostOf(component: object, name: 'domain' | 'cdn'): string {
  return String(Reflect.get(component, name) || '')
}

interface Host {
  getPoster(item: AttachItem, domain: string): string
}

function getHtmlMediaList(
  this: Host,
  html: unknown,
  takeText: TakeText | undefined,
  tags: string | undefined,
  grouped: true,
  domain?: string,
): MediaGroups
function getHtmlMediaList(
  this: Host,
  html: unknown,
  takeText: TakeText | undefined,
  grouped: true,
): MediaGroups
function getHtmlMediaList(
  this: Host,
  html: unknown,
  tags: string,
  grouped: true,
  domain?: string,
): MediaGroups
function getHtmlMediaList(this: Host, html: unknown, grouped: true, domain?: string): MediaGroups
function getHtmlMediaList(
  this: Host,
  html: unknown,
  takeText?: TakeText,
  tags?: string,
  grouped?: false,
  domain?: string,
): AttachItem[]
function getHtmlMediaList(
  this: Host,
  html: unknown,
  tags: string,
  grouped?: false,
  domain?: string,
): AttachItem[]
function getHtmlMediaList(this: Host, html: unknown, ...rest: unknown[]): AttachItem[] | MediaGroups {
  const takeText = typeof rest[0] === 'string' || typeof rest[0] === 'boolean' ? undefined : rest.shift()
  const tags = typeof rest[0] === 'boolean' ? undefined : rest.shift()
  const [grouped, domain] = rest
  const found = readMedia(String(html || ''), tags ? String(tags) : undefined, (item) =>
    this.getPoster(item, String(domain || '')),
  )
  if (typeof takeText === 'function') takeText(found.rest)
  return grouped ? found.groups : found.list
}

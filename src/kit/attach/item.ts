import type { Row } from '@/lib/utils'

/** A file that belongs to a record: stored on the service (`url`), or picked on this phone (`path`). */
export interface AttachItem extends Row {
  /** "image", "audio", "video" or "file"; a picked document has its extension here. */
  type?: string
  url?: string
  name?: string
  /** Address of a video's picture. */
  poster?: string
  path?: string
  /** Of its upload: 0 to 100, -1 when it failed. */
  progress?: number
  /** Why its upload failed. */
  msg?: string
  /** Bytes. */
  size?: number
  readonly?: boolean
}

const SHOWN_KINDS = ['image', 'audio', 'video']

/** "file" for all that is neither seen nor heard. */
export const shownKind = (kind: unknown): string =>
  typeof kind === 'string' && SHOWN_KINDS.includes(kind) ? kind : 'file'

import type { Row } from '@/lib/utils'

/** A file of a record: stored on the service (`url`), or picked on this phone (`path`). */
export interface AttachItem extends Row {
  /** "image", "audio", "video" or "file". For a chosen document, its extension. */
  type?: string
  url?: string
  name?: string
  /** Address of a video's poster. */
  poster?: string
  path?: string
  /** Upload progress, 0 to 100; -1 when it failed. */
  progress?: number
  /** Why the upload failed. */
  msg?: string
  /** In bytes. */
  size?: number
  readonly?: boolean
}

const SHOWN_KINDS = ['image', 'audio', 'video']

/** "file" for everything but images, audio and video. */
export const shownKind = (kind: unknown): string =>
  typeof kind === 'string' && SHOWN_KINDS.includes(kind) ? kind : 'file'

/** Sends a file that another app has shared to the selected chats. */
import { encodeName } from '@/app/chat-files'
import { readableName } from '@/common/shared-file'
import { chatMsgType, getContent } from '@/lib/chat-content'
import { getFileSize, isFileType } from '@/lib/file'
import { toText } from '@/lib/utils'
import type { SharedFile } from '@/store'

export type RepostItem = SharedFile & { msg: number; url?: string; size?: number }

export const MOST_TARGETS = 9

const { image, audio, video, file: FILE } = chatMsgType

/** The medium for a type. Other types are sent as files. */
const mediumOf = (type: string) => [image, audio, video].find(({ word }) => word === type)

/**
 * The type comes from the URL if there is one, otherwise from the path. An unknown type becomes ''
 * and is sent with the `msg` of a plain file.
 */
export function getRepostitem(file: SharedFile): RepostItem {
  const path = file.path || file.filePath
  const type = isFileType(toText(file.url) || path) || ''
  const name = readableName(file.name || file.fileName)
  return { ...file, path, name, type, msg: (mediumOf(type) ?? FILE).msg }
}

export const permissionFor = ({ type }: RepostItem) =>
  type === 'image' || type === 'video' ? 'album' : 'storage'

/**
 * A picture, sound or video consists of its URL alone. A file has its URL, name, type and, unless
 * it is 0 or unknown, its size, joined by `|`. The name is encoded because a `|` in it would look
 * like another field: `卷|1` becomes `卷%7C1`.
 */
export function contentOf({ url = '', name, fileName, type, size }: RepostItem): string {
  const medium = mediumOf(type)
  const fields = medium
    ? [url]
    : [url, encodeName(name || fileName), type, ...(size ? [getFileSize(size)] : [])]
  return getContent({ type: (medium ?? FILE).type, content: fields.join('|') })
}

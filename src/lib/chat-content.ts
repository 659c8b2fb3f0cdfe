/**
 * A chat message is a single text for the service and all clients: media, files, emojis, notices and mail are written
 * as short tags. This module creates and parses them. The result is plain text, never HTML.
 */
import { empty, isRecord, type Row } from './utils'

/**
 * The kinds of messages. `msg` is the number of a message's kind; `getContent` uses `type` to create the content, which
 * begins with `tag`. The label replaces such a message in lists and notifications, and `word` names its content, which
 * in a notice can be anything. If several kinds match, the first one's label is used.
 */
export const chatMsgType = {
  text: { msg: 1, type: 1, tag: '', label: '', word: 'text' },
  face: { msg: 1, type: 2, tag: 'face[', label: '[表情]', word: 'face' },
  notice: { msg: 8, type: 8, tag: 'notice[', label: '[通知]', word: '' },
  image: { msg: 2, type: 4, tag: 'img[', label: '[图片]', word: 'image' },
  audio: { msg: 3, type: 5, tag: 'audio[', label: '[音频]', word: 'audio' },
  video: { msg: 4, type: 6, tag: 'video[', label: '[视频]', word: 'video' },
  voice: { msg: 5, type: 3, tag: 'voice(', label: '[语音]', word: 'audio' },
  file: { msg: 6, type: 7, tag: 'file(', label: '[文件]', word: 'file' },
  code: { msg: 7, type: undefined, tag: 'code[', label: '[代码]', word: 'code' },
  mail: { msg: 9, type: 9, tag: 'email[', label: '[留言]', word: 'email' },
  packet: { msg: 10, type: undefined, tag: 'packet[', label: '[红包]', word: 'packet' },
} as const

/** All kinds except text, which has no tag. */
export const taggedKinds = Object.values(chatMsgType).filter(({ msg }) => msg !== chatMsgType.text.msg)

const FACES = [
  ['[微笑]', 'smile.svg'],
  ['[开心]', 'happy.svg'],
  ['[大笑]', 'laugh.svg'],
  ['[笑哭]', 'joy.svg'],
  ['[眨眼]', 'wink.svg'],
  ['[调皮]', 'tongue.svg'],
  ['[害羞]', 'shy.svg'],
  ['[喜欢]', 'love.svg'],
  ['[亲亲]', 'kiss.svg'],
  ['[酷]', 'cool.svg'],
  ['[思考]', 'think.svg'],
  ['[疑问]', 'doubt.svg'],
  ['[惊讶]', 'surprise.svg'],
  ['[流汗]', 'sweat.svg'],
  ['[无语]', 'speechless.svg'],
  ['[白眼]', 'eyeroll.svg'],
  ['[难过]', 'sad.svg'],
  ['[委屈]', 'wronged.svg'],
  ['[大哭]', 'cry.svg'],
  ['[生气]', 'angry.svg'],
  ['[困]', 'sleepy.svg'],
  ['[晕]', 'dizzy.svg'],
  ['[生病]', 'ill.svg'],
  ['[闭嘴]', 'quiet.svg'],
  ['[爱心]', 'heart.svg'],
  ['[心碎]', 'heartbreak.svg'],
  ['[赞]', 'thumb.svg'],
  ['[鲜花]', 'flower.svg'],
  ['[太阳]', 'sun.svg'],
  ['[月亮]', 'moon.svg'],
  ['[星星]', 'star.svg'],
  ['[礼物]', 'gift.svg'],
] as const

/** The emojis in the order of the picker, with their names in messages and their pictures. */
export const faceTable = { names: FACES.map(([name]) => name), files: FACES.map(([, file]) => file) }

/** The picture of each emoji, by name. */
export const faceMap = new Map<string, string>(FACES.map(([name, file]) => [name, `/static/face/${file}`]))

/** Separates the fields and the emojis in the result of `parseContent`. */
export const FIELD_MARK = '##'

/** Creates a message's text. The prefix is only added to texts and emojis. */
export function getContent(record: unknown, prefix = ''): string {
  if (!isRecord(record) || typeof record.type !== 'number' || typeof record.content !== 'string')
    return prefix
  const { type, content } = record
  if (empty(content)) return prefix
  const [address, ...parts] = content.split('|')
  switch (type) {
    case chatMsgType.text.type:
      return prefix + content
    case chatMsgType.face.type:
      return `${prefix}face${content}`
    case chatMsgType.voice.type:
      return `voice(${address})[${parts[0] || 0}]`
    case chatMsgType.file.type:
      return `file(${address})${parts.map((part) => `[${part}]`).join('')}`
    default: {
      const kind = taggedKinds.find((kind) => kind.type === type)
      return kind ? `${kind.tag}${content}]` : prefix
    }
  }
}

/** The maximum number of fields after a file's address: name, type and size. */
const FILE_FIELDS = 3

/** The fields of a message that consists of one media tag. A file's name may contain brackets. */
export function readMedia(content: string): string | undefined {
  const [, body] = /^(?:img|audio|video)\[([^]+)\]$/.exec(content) ?? []
  if (body) return body
  const [, inner] = /^(?:voice|file)\(([^]+)\]$/.exec(content) ?? []
  const end = inner?.indexOf(')[') ?? -1
  if (end > 0) {
    const fields = inner.slice(end + 2).split('][')
    return [inner.slice(0, end), ...fields.slice(0, FILE_FIELDS)].join(FIELD_MARK)
  }
  return /^file\(([^]+)\)$/.exec(content)?.[1]
}

const ENTITIES: Record<string, string> = {
  '&amp;': '&',
  '&lt;': '<',
  '&gt;': '>',
  '&quot;': '"',
  '&#39;': "'",
}

/** Decodes HTML entities, which other clients use in their messages. */
const decode = (text: string) => text.replace(/&(?:amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity])

/** Replaces emojis by their pictures, and splits links such as "a(address)[text]" into two fields. */
function readText(text: string): string {
  return text
    .replace(/face(\[[^\s[\]]+\])/g, (_, name) => {
      const picture = faceMap.get(name)
      return picture ? FIELD_MARK + picture + FIELD_MARK : name
    })
    .replace(/(^|\W)a\(([^\s()]+)\)\[([^[\]]*)\]/g, (_, before, address, label) =>
      [before + address, label || address].join(FIELD_MARK),
    )
}

/**
 * The content of a message as plain text: a picture's address; address and seconds of a voice message; address, name,
 * type and size of a file; a text with the pictures of its emojis. Other values are returned unchanged.
 */
export function parseContent(content: string): string
export function parseContent(content: unknown): unknown
export function parseContent(content: unknown): unknown {
  if (typeof content !== 'string' || empty(content)) return content
  const body = /^(?:notice|email)\[([^]+)\]$/.exec(content)?.[1] ?? content
  return decode(readMedia(body) ?? readText(body))
}

const options: Row = {}

/** Creates and parses messages, for both the chat's pages and the socket. */
export const chatContentCodec = {
  ver: '1.0.0',
  options,
  config(more: unknown): void {
    if (isRecord(more)) Object.assign(options, more)
  },
  getContent,
  parseContent,
}

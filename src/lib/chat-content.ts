/**
 * A chat message is one text for the server and every client: media, files, faces, notices and mail stand in it as
 * short tags. Here it is built, and read as plain text; nobody needs to show it as HTML.
 */
import { empty, isRecord, type Row } from './utils'

/**
 * The kinds of messages. `msg` is a message's own number, and `type` the one by which `getContent` builds its content,
 * which then begins with `tag`. The label stands for such a message in lists and notifications; `word` says what it
 * holds, which may be anything in a notice. Where several kinds fit, the first one gives the label.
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

/** All but texts, which have no tag in front. */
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

/** The faces in the order of the picker: names as they stand in messages, and pictures. */
export const faceTable = { names: FACES.map(([name]) => name), files: FACES.map(([, file]) => file) }

/** The picture of each face by its name. */
export const faceMap = new Map<string, string>(FACES.map(([name, file]) => [name, `/static/face/${file}`]))

/** Stands between the fields and around the faces of what `parseContent` gives. */
export const FIELD_MARK = '##'

/** The tagged text of one typed content. Text and faces follow the prefix; everything else stands alone. */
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

/** The most fields behind a file's address: name, type and size. */
const FILE_FIELDS = 3

/** The fields of a content that is one medium's tag as a whole; a name may hold brackets of its own. */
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

/** Other clients escape what they send. */
const decode = (text: string) => text.replace(/&(?:amp|lt|gt|quot|#39);/g, (entity) => ENTITIES[entity])

/** A text with its faces as pictures and its links, "a(address)[text]", as two fields. */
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
 * What a content says, as plain text: a picture's address; the address and seconds of a voice; address, name, type and
 * size of a file; a text with the pictures of its faces. What isn't text or is empty comes back as it is.
 */
export function parseContent(content: string): string
export function parseContent(content: unknown): unknown
export function parseContent(content: unknown): unknown {
  if (typeof content !== 'string' || empty(content)) return content
  const body = /^(?:notice|email)\[([^]+)\]$/.exec(content)?.[1] ?? content
  return decode(readMedia(body) ?? readText(body))
}

const options: Row = {}

/** The codec that the chat's pages and the socket share. */
export const chatContentCodec = {
  ver: '1.0.0',
  options,
  config(more: unknown): void {
    if (isRecord(more)) Object.assign(options, more)
  },
  getContent,
  parseContent,
}

/**
 * A chat message is one text for the server and every client: media, files, faces, notices and mail stand in it as
 * short tags. Here it is built, and read as plain text; nobody needs to show it as HTML.
 */
import { empty, isRecord, type Row } from './utils'

/** What `getContent` builds from; not the numbers of a message's `msg`. */
export const contentType = {
  text: 1,
  face: 2,
  voice: 3,
  image: 4,
  audio: 5,
  video: 6,
  file: 7,
  notice: 8,
  mail: 9,
} as const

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
    case contentType.text:
      return prefix + content
    case contentType.face:
      return `${prefix}face${content}`
    case contentType.voice:
      return `voice(${address})[${parts[0] || 0}]`
    case contentType.image:
      return `img[${content}]`
    case contentType.audio:
      return `audio[${content}]`
    case contentType.video:
      return `video[${content}]`
    case contentType.file:
      return `file(${address})${parts.map((part) => `[${part}]`).join('')}`
    case contentType.notice:
      return `notice[${content}]`
    case contentType.mail:
      return `email[${content}]`
    default:
      return prefix
  }
}

/** The most fields behind a file's address: name, type and size. */
const FILE_FIELDS = 3

/** The fields of a content that is one tag as a whole; a name may hold brackets of its own. */
function readMedia(content: string): string | undefined {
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

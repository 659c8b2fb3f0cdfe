import { randomBytes } from 'node:crypto'
import {
  createReadStream,
  createWriteStream,
  mkdtempSync,
  openSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs'
import type { IncomingMessage, ServerResponse } from 'node:http'
import { tmpdir } from 'node:os'
import { extname, join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { Busboy } from '@fastify/busboy'
import type { Envelope } from './operation.ts'
import type { DiskFile, Files } from './files.ts'
import { turnBack } from './turn.ts'
import { drawPicture } from '../seed/pictures.ts'
import { UPLOAD_LIMITS } from '../seed/units.ts'

interface StoredFile extends DiskFile {
  type: string
}

const SVG = 'image/svg+xml'
const MEGABYTE = 1024 * 1024
const MAX_FIELD = 64 * 1024
const MAX_PICTURE_OF_STRANGERS = 10 * MEGABYTE

/**
 * The files that can be stored, by extension, and the type with which they are served. The sender's claim is ignored.
 */
const TYPES: Record<string, string> = {
  ...kinds('image', { jpg: 'jpeg', jpeg: 'jpeg', png: 'png', gif: 'gif', bmp: 'bmp', webp: 'webp' }),
  ...kinds('image', { heic: 'heic', heif: 'heif', svg: 'svg+xml' }),
  ...kinds('audio', { mp3: 'mpeg', m4a: 'mp4', aac: 'aac', wav: 'wav', ogg: 'ogg', opus: 'ogg', amr: 'amr' }),
  ...kinds('video', { mp4: 'mp4', m4v: 'mp4', mov: 'quicktime', webm: 'webm', '3gp': '3gpp' }),
  ...kinds('application', {
    pdf: 'pdf',
    zip: 'zip',
    rar: 'vnd.rar',
    '7z': 'x-7z-compressed',
    wps: 'octet-stream',
  }),
  ...kinds('application', { doc: 'msword', xls: 'vnd.ms-excel', ppt: 'vnd.ms-powerpoint', rtf: 'rtf' }),
  ...kinds('application/vnd.openxmlformats-officedocument.', {
    docx: 'wordprocessingml.document',
    xlsx: 'spreadsheetml.sheet',
    pptx: 'presentationml.presentation',
  }),
  ...kinds('text', { txt: 'plain; charset=utf-8', md: 'plain; charset=utf-8', csv: 'plain; charset=utf-8' }),
}

function kinds(group: string, types: Record<string, string>) {
  const start = group.endsWith('.') ? group : `${group}/`
  return Object.fromEntries(Object.entries(types).map(([extension, type]) => [`.${extension}`, start + type]))
}

function limitOf(type: string): number {
  const { img_size, audio_size, video_size, file_size } = UPLOAD_LIMITS
  const limits: Record<string, number> = { image: img_size, audio: audio_size, video: video_size }
  return (limits[type.split('/')[0] ?? ''] ?? file_size) * MEGABYTE
}

/** The reply to an upload. The app distinguishes errors by status and text. */
interface UploadAnswer {
  httpStatus: number
  body: string | (Envelope & { url: string })
}

const BROKEN: UploadAnswer = { httpStatus: 400, body: 'Not a form with a whole file' }

export class Uploads {
  /** created with the first upload, and deleted when the service stops */
  folder = ''

  constructor(
    private readonly files: () => Files,
    private readonly isVisitorKey: (key: string) => boolean,
  ) {}

  /** Stores an uploaded file. Without signing in, pictures can be sent where the form's key allows it. */
  async receive(request: IncomingMessage, signedIn: boolean): Promise<UploadAnswer> {
    const fields = new Map<string, string>()
    const files: Promise<StoredFile | UploadAnswer>[] = []
    const streams: Readable[] = []
    try {
      const limits = { files: 1, fieldSize: MAX_FIELD }
      const { 'content-type': type = '' } = request.headers
      const form = new Busboy({ headers: { ...request.headers, 'content-type': type }, limits })
      form.on('field', (name, value) => fields.set(name, value))
      form.on('file', (_field, stream, filename) => {
        streams.push(stream)
        files.push(this.store(stream, filename))
      })
      await pipeline(request, form)
    } catch {
      // If the upload was interrupted, the parser doesn't close the unfinished file.
      for (const stream of streams) stream.destroy(new Error('The upload broke off'))
      request.resume()
    }
    const file = (await files[0]) ?? BROKEN
    if ('httpStatus' in file) return file
    const deg = Number(fields.get('deg'))
    if (signedIn && Math.abs(deg) === 90) setUpright(file, deg)
    return this.admit(
      file,
      signedIn,
      Boolean(fields.get('noexpire')) || this.isVisitorKey(fields.get('openid') ?? ''),
    )
  }

  /** Stores a file, and never rejects. If it is refused or incomplete, nothing remains on the disk. */
  private async store(stream: Readable, filename = ''): Promise<StoredFile | UploadAnswer> {
    const extension = extname(filename).toLowerCase()
    const type = TYPES[extension]
    // Read a refused file to its end: if the reply came earlier, browsers would report a broken connection.
    if (!type) {
      // If the upload is interrupted, the form's pipeline reports it. Without a handler here, the error would end the
      // process.
      stream.on('error', () => undefined).resume()
      return { httpStatus: 415, body: 'File type not supported' }
    }
    this.folder ||= mkdtempSync(join(tmpdir(), 'torvane-uploads-'))
    const path = join(this.folder, randomBytes(12).toString('hex') + extension)
    const limit = limitOf(type)
    let size = 0
    async function* upToLimit(chunks: AsyncIterable<Buffer>) {
      for await (const chunk of chunks) {
        size += chunk.length
        if (size <= limit) yield chunk
      }
    }
    try {
      // Open the file immediately: the stream would do so later, perhaps after an interrupted upload was cleaned up.
      await pipeline(stream, upToLimit, createWriteStream(path, { fd: openSync(path, 'w') }))
      if (size <= limit) return { path, type, size }
    } catch {
      size = 0
    }
    rmSync(path, { force: true })
    return size > limit ? { httpStatus: 413, body: 'Too Large' } : BROKEN
  }

  private admit(file: StoredFile, signedIn: boolean, keyed: boolean): UploadAnswer {
    const picture = file.type.startsWith('image/') && file.size <= MAX_PICTURE_OF_STRANGERS
    if (!signedIn && !(keyed && picture)) {
      rmSync(file.path, { force: true })
      return { httpStatus: 200, body: { status: '102', msg: '请先登录', url: '' } }
    }
    const url = this.files().addFromDisk(file)
    return { httpStatus: 200, body: { status: 200, msg: '', url } }
  }

  serve(address: string, request: IncomingMessage, response: ServerResponse) {
    response.setHeader('X-Content-Type-Options', 'nosniff')
    const file = this.files().open(address)
    if (file) return sendFile(file, TYPES[extname(address)] ?? 'application/octet-stream', request, response)
    const picture = drawPicture(address, (video) => this.files().hasName(video))
    if (!picture) return response.writeHead(404).end()
    response.writeHead(200, { ...typeHeaders(SVG), 'Cache-Control': 'max-age=3600' }).end(picture)
  }

  close() {
    if (this.folder) rmSync(this.folder, { recursive: true, force: true })
  }
}

/** Rotates a picture that was marked lying on its side. Files that don't come from a canvas are left unchanged. */
function setUpright(file: StoredFile, deg: number) {
  try {
    const upright = turnBack(readFileSync(file.path), deg)
    writeFileSync(file.path, upright)
    file.size = upright.length
  } catch {
    return
  }
}

function sendFile(file: DiskFile | Buffer, type: string, request: IncomingMessage, response: ServerResponse) {
  const size = 'path' in file ? file.size : file.length
  response.setHeader('Accept-Ranges', 'bytes')
  response.setHeader('Cache-Control', 'max-age=31536000, immutable')
  const range = readRange(request.headers.range, size)
  if (range === 'outside') return response.writeHead(416, { 'Content-Range': `bytes */${size}` }).end()
  const { start, end } = range ?? { start: 0, end: size - 1 }
  response.writeHead(range ? 206 : 200, {
    ...typeHeaders(type),
    'Content-Length': end - start + 1,
    ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
  })
  if (request.method === 'HEAD' || size === 0) return response.end()
  if (!('path' in file)) return response.end(file.subarray(start, end + 1))
  const stream = createReadStream(file.path, { start, end })
  stream.on('error', () => response.destroy())
  response.on('close', () => stream.destroy())
  stream.pipe(response)
}

/** The headers for a file type. SVG files may contain scripts, which must not run on the app's origin. */
function typeHeaders(type: string) {
  const policy = { 'Content-Security-Policy': "default-src 'none'; style-src 'unsafe-inline'; sandbox" }
  return { 'Content-Type': type, ...(type === SVG && policy) }
}

/** Reads a request for a single range, as video players send it. For others, the whole file is returned. */
function readRange(header: string | undefined, size: number) {
  const [, first, last] = /^bytes=(\d*)-(\d*)$/.exec(header ?? '') ?? []
  if (!first && !last) return undefined
  const start = first ? Number(first) : Math.max(size - Number(last), 0)
  const end = first && last ? Math.min(Number(last), size - 1) : size - 1
  return start > end || start >= size ? 'outside' : { start, end }
}

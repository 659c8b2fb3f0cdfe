import type { Source } from '@/lib/pickers/options'
import { split } from '@/lib/text'

export const KINDS: Record<string, string> = {
  image: '图片',
  video: '视频',
  audio: '音频',
  document: '文档',
  compress: '压缩',
  file: '文件',
}
const USUAL_KINDS = 'image,video,file'

export const SOURCES: Record<Exclude<Source, ''>, string> = {
  camera: '拍摄',
  album: '相册中选择',
  storage: '存储中选择',
  webview: '手机中选择',
}

const isSource = (name: string): name is Exclude<Source, ''> => name in SOURCES

export function kindsOffered(choosemode: string): string[] {
  const wanted = split(choosemode || USUAL_KINDS)
  return Object.keys(KINDS).filter((kind) => wanted.includes(kind))
}

export interface SourceWishes {
  /** The sources that this call allows. */
  sources?: string | string[]
  /** The picker's property: "camera,album", or "image|camera" if it only applies to one kind. */
  selectmode: boolean | string
  webview: boolean
}

/** The sources to offer for a kind. A filter that names no known source is ignored. */
export function sourcesOffered(kind: string, { sources, selectmode, webview }: SourceWishes): string[] {
  const own = kind === 'image' || kind === 'video' ? ['camera', 'album'] : ['storage']
  const offered = webview ? [...own, 'webview'] : own
  const modes = typeof selectmode === 'string' ? split(selectmode) : []
  const wishes = [split(sources), modes.map((mode) => mode.replace(`${kind === 'all' ? 'file' : kind}|`, ''))]
  return wishes
    .map((names) => names.filter(isSource))
    .filter((names) => names.length)
    .reduce((left, names) => left.filter((source) => names.some((name) => name === source)), offered)
}

/** The source to open. "webview" takes precedence. */
export function sourceOf(sources: string | string[] | undefined, webview: boolean): Source {
  const named = split(sources).filter(isSource)
  if (named.includes('webview')) return 'webview'
  return named[0] ?? (webview ? 'webview' : '')
}

import { fileTypeGroups, getFileName, getFileSize } from '@/lib/file'
import type { PickedFile, PickOptions } from '@/lib/pickers/options'
import type { SizeLimits } from '@/lib/shared'
import { split } from '@/lib/text'
import { toast } from '@/lib/uniapi'

const NOUNS: Record<string, string> = { image: '图片', video: '视频' }

export const nounOf = (type: string) => NOUNS[type] ?? '文件'

export interface Rules {
  /** The picker's `type`. */
  type: string
  /** The kind of this choice. */
  kind: string
  maxes: SizeLimits
  options: PickOptions
  /** The most files, and how many more fit. */
  limit: number
  room: number
}

function sizeLimit({ kind, maxes, options }: Rules): number {
  const known: Record<string, number | undefined> = { ...maxes }
  return known[kind] || maxes.file || Number(options.maxsize) || Infinity
}

/** Without leading dots; empty when any file will do. */
function wantedExtensions({ extension }: PickOptions): string[] {
  const wanted = split(extension).map((name) => name.trim().replace(/^\./, '').toLowerCase())
  if (wanted.some((name) => name.includes('*'))) return []
  return wanted
    .filter((name) => name && !name.includes('/'))
    .flatMap((name) => fileTypeGroups[name]?.value ?? name)
}

/** The files within the limits. Toasts why others were dropped. */
export function sift(picked: PickedFile[], rules: Rules): PickedFile[] {
  if (!picked.length) {
    toast('没有选择文件')
    return []
  }
  const noun = nounOf(rules.type)
  const most = sizeLimit(rules)
  const small = picked.filter(({ size }) => !(size > most))
  if (small.length < picked.length) toast(`移除大于${getFileSize(most)}${noun}`)
  if (!small.length) {
    toast(`${noun}限制:${getFileSize(most)}`)
    return []
  }

  const extensions = wantedExtensions(rules.options)
  const fitting = small.filter(({ name, path }) => {
    const [, , extension = ''] = getFileName(name || path) || []
    return !extensions.length || extensions.includes(extension.toLowerCase())
  })
  if (!fitting.length) {
    toast(`${noun}只支持:${extensions.join(',')}`)
    return []
  }

  if (rules.room <= 0) toast(`限制个数为${rules.limit}`)
  return fitting.slice(0, Math.max(rules.room, 0))
}

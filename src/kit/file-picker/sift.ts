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
  /** The kind that was chosen this time. */
  kind: string
  maxes: SizeLimits
  options: PickOptions
  /** The maximum number of files, and how many can still be added. */
  limit: number
  room: number
}

function sizeLimit({ kind, maxes, options }: Rules): number {
  const known: Record<string, number | undefined> = { ...maxes }
  return known[kind] || maxes.file || Number(options.maxsize) || Infinity
}

/** The extensions to accept, without their dots; empty if any file will do. */
function wantedExtensions({ extension }: PickOptions): string[] {
  const wanted = split(extension).map((name) => name.trim().replace(/^\./, '').toLowerCase())
  if (wanted.some((name) => name.includes('*'))) return []
  return wanted
    .filter((name) => name && !name.includes('/'))
    .flatMap((name) => fileTypeGroups[name]?.value ?? name)
}

/** Returns the files within the limits, and toasts why others were left out. */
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

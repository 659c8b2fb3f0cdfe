import { $base } from '@/config/base'
import { hash } from '@/lib/str'
import { download, getFileInfo, toast } from '@/lib/uniapi'
import { toText } from '@/lib/utils'
import { $uStore, state } from '@/store'

/** The local path of a manual. It is only downloaded if the role has no copy of it yet. */
export async function fetchManual(url: string, onProgress: (percent: number) => void): Promise<string> {
  const { role = '', help, download: folder } = state.vuex_user
  const digest = String(hash(url))
  const kept = help?.[role]
  const [keptDigest, keptPath = ''] = Array.isArray(kept) ? kept.map(toText) : []
  if (keptDigest === digest && (await getFileInfo(keptPath).catch(() => false))) return keptPath

  // A new version may have the same file name.
  const options = { filepath: folder || $base.download, overwrite: true }
  const { path } = await download(url, options, ({ progress }) => onProgress(progress))
  toast('保存成功')
  $uStore('vuex_user.help', { ...state.vuex_user.help, [role]: [digest, path] })
  return path
}

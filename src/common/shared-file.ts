/**
 * Adds a file to a form after it was shared from another app, or chosen in the file list.
 *
 *   events: {
 *     'repost-message'(file) {
 *       void takeSharedFile(this, file, 'attachList')
 *     },
 *   },
 *
 * A page that uses the file in another way, such as an import, calls `readSharedFile` instead.
 */
import type { ComponentPublicInstance } from 'vue'
import { $base } from '@/config/base'
import { currentMember } from '@/lib/http'
import { $native } from '@/lib/native'
import { toast, uploadAll } from '@/lib/uniapi'
import { attempt } from '@/lib/utils'
import { decode } from '@/runtime/decode'
import { pages } from '@/runtime/pages'
import { confirm } from './dialogs'
import { uploadConfig } from './files'

type Page = Pick<ComponentPublicInstance, '$page'> & { $app: { removeSchemes(): Promise<void> } }

export interface Received {
  fileName?: string
  filePath?: string
}

export type LocalFile = { name: string; path: string }

/** Decodes a file's name; some apps encode it twice. */
export const readableName = (name: string) => decode(attempt(() => decodeURI(name), name))

/** The file's readable name and local address; undefined if nobody is signed in, or if the file is gone (toasted). */
export function readSharedFile({ fileName = '', filePath = '' }: Received = {}): LocalFile | undefined {
  if (!currentMember() || !(fileName || filePath)) return undefined
  const path = $native.File.getFileLocalURL(filePath)
  if (path) return { name: readableName(fileName), path }
  toast('未找到文件')
  return undefined
}

/** Whether the file is meant for a page above this one: all open pages get the event, but only the top one acts. */
export function isForAnotherPage({ $page }: Page): boolean {
  const top = pages.current()
  if (!top || top.id === $page.id) return false
  return $base.shares.some((route) => top.fullPath.startsWith(route))
}

/** Asks "导入…吗", or with another `verb`, then uploads the file into the list in the page's `field`. */
export async function takeSharedFile<Field extends string>(
  page: Page & Record<NoInfer<Field>, unknown>,
  received: Received | undefined,
  field: Field | ((file: LocalFile) => Field),
  verb = '导入',
): Promise<void> {
  if (isForAnotherPage(page)) return
  const file = readSharedFile(received)
  if (!file) return
  if (await confirm(`${verb}${file.name}吗`))
    uploadAll.call(page, file, uploadConfig(), typeof field === 'function' ? field(file) : field)
  await page.$app.removeSchemes()
}

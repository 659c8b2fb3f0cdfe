/**
 * Questions to the user.
 *
 *   if (!(await confirm('确定撤销'))) return
 *   const index = await choose(['修改', '撤销'])   // undefined when cancelled
 *
 * A double tap opens one dialog: while a question is open, asking it again returns as if cancelled.
 */
import { modal, showActionSheet } from '@/lib/uniapi'
import type { ActionSheetOptions, ModalOptions } from '@/runtime/feedback'

const openQuestions = new Set<string>()

async function askOnce<Answer>(texts: string[], ask: () => Promise<Answer>): Promise<Answer | undefined> {
  const key = JSON.stringify(texts)
  if (openQuestions.has(key)) return undefined
  openQuestions.add(key)
  return ask().finally(() => openQuestions.delete(key))
}

/** Without a title, the dialog is headed "确认提醒". */
export async function confirm(title: string, content = '', options: ModalOptions = {}): Promise<boolean> {
  const answer = await askOnce([title, content], () => modal(title, content, { ...options }))
  return answer?.confirm ?? false
}

export async function choose(
  items: readonly string[],
  options: Partial<ActionSheetOptions> = {},
): Promise<number | undefined> {
  const ask = () => showActionSheet([...items], { ...options }).catch(() => undefined)
  return (await askOnce([...items], ask))?.tapIndex
}

/** The line above a form that says what was restored, and what has to be filled in again. */
import { shallowReactive } from 'vue'
import { hasUploads } from '@/kit/file-picker/uploads'
import type { KeptNotice } from '@/kit/kept/kept'
import { toast } from '@/lib/uniapi'
import { pageOf, type Draft } from './draft'
import { isBlank } from './values'

const RESTORED = '已恢复上次未提交的内容'
const LACKS_FILES = '，未上传完的文件请重新添加'

interface Missing {
  /** Paths of fields that weren't restored. */
  lacking: string[]
  /** Whether these show the stored record's value instead. */
  isReplaced?: boolean
  /** Whether files weren't uploaded when the app was closed. */
  lacksFiles?: boolean
}

export function restoredNotice(draft: Draft, { lacking, isReplaced, lacksFiles }: Missing): KeptNotice {
  const { form } = draft
  const more = lacksFiles ? LACKS_FILES : ''
  // A new file that is still being uploaded isn't in the form's text yet, and would go as well.
  const run = () => (hasUploads(pageOf(form)) ? toast('请等待上传完成') : draft.drop())
  const notice = shallowReactive({ text: RESTORED + more, actions: [{ text: '不要了', run }] })
  if (!lacking.length) return notice
  // The form's rows, which have the labels, come with the next render.
  void form.$nextTick(() => {
    const now = draft.read()
    const names = lacking
      .filter((path) => isReplaced || isBlank(now.get(path)))
      .flatMap((path) => draft.nameOf(path) ?? [])
    if (names.length)
      notice.text = `${draft.hasRestored ? `${RESTORED}，` : ''}请重新填写${names.join('、')}${more}`
  })
  return notice
}

/** What the editors of notices, topics, chapters and resources share. */
import { required, type FormRule } from '@/kit/forms/rules'
import { succeeded, type Reply } from '@/lib/http'
import { empty } from '@/lib/utils'
import { state, type Loose } from '@/store'
import type { RichText } from './attachments'
import { sameId } from './list'
import { takeSharedFile } from './shared-file'

export const WAITING = { busy: '正在提交...', uploading: '请稍等上传完成' }
/** The options for `saveForm`. */
export const SAVING = { ...WAITING, btnText: '正在提交' }

/** The rules for a select in which 0 means that nothing is chosen. */
export const chosen = (errorMessage: string): FormRule[] => [
  ...required(errorMessage),
  { test: (value) => !empty(value), errorMessage },
]

export const YEAR_RULES: FormRule[] = [
  ...required('学年不能为空'),
  { pattern: /^[1-9]\d{3}-[1-9]\d{3}$/, errorMessage: '学年格式2022-2023' },
]

/** Whether the service confirmed a write and returned a result. */
export const isDone = (reply?: Reply<unknown>): boolean =>
  reply !== undefined && succeeded(reply) && !empty(reply.data)

/** Whether the member wrote the record. `mem_id` takes precedence over `mid`, and `mid` over `memcode`. */
export function isAuthor({
  memcode,
  mid,
  mem_id,
}: {
  memcode?: string
  mid?: string
  mem_id?: Loose
}): boolean {
  const member = state.vuex_user.userInfo
  return mem_id === undefined ? sameId(mid ?? memcode, member?.uniquecode) : sameId(mem_id, member?.mem_id)
}

type Sharing = Parameters<typeof takeSharedFile<never>>

/** Adds a file shared by another app to this text's files, even if the user switches to another tab meanwhile. */
export function takeSharedInto(
  { $page, $app }: Sharing[0],
  file: Sharing[1],
  holder: Pick<RichText, 'list'>,
) {
  const target = {
    $page,
    $app,
    get list() {
      return holder.list
    },
    set list(list) {
      holder.list = list
    },
  }
  return takeSharedFile(target, file, 'list')
}

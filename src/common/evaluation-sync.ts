/**
 * Files a chapter (`plan_id`), resources (`planres_ids`) or a task (`homeworkid`) as evidence, after asking. `fields` can
 * also be a function that loads them, and returns undefined if that fails.
 */
import { api } from '@/lib/api'
import { state, type Loose } from '@/store'
import { confirm } from './dialogs'
import { act } from './sending'

/** The id of the new evaluation record; undefined if the user declined or the service refused. */
export async function syncToEvaluation(
  page: Parameters<typeof act>[0],
  fields: object | (() => Promise<object | undefined>),
): Promise<Loose | undefined> {
  if (!(await confirm('同步提示', '是否将此章节内容同步到教学管理中？'))) return undefined
  const { school, userInfo } = state.vuex_user
  const request = async () => {
    const source: object | undefined = typeof fields === 'function' ? await fields() : fields
    const owner = { school_id: school?.id, mem_id: userInfo?.mem_id }
    return source && api.evaluateResourceAdd<Loose>({ ...owner, ...source })
  }
  return (await act(page, request, { needsData: true, loading: '同步中...' }))?.data
}

import { beforeEach, describe, expect, it, vi } from 'vitest'
import { h, shallowRef } from 'vue'
import { Loader } from '@/kit/paging/loader'
import type { Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { $uStore } from '@/store'
import { completeRows, listReply, removeRow, replaceRow } from './list'
import { deferred, mountPage } from './page.fixture'

type Note = { id: number }
type Notes = { rows: Note[]; total?: number }

const SIZE = 2
const settle = () => new Promise((resolve) => setTimeout(resolve))
const notes = (ids: number[], total?: number) => ({
  status: 200,
  data: { rows: ids.map((id) => ({ id })), total },
})

/** A page that hides rows with negative ids, and whose query does more work after the load is complete. */
function listPage() {
  const rows = shallowRef<Note[]>([])
  const replies: ((reply: Reply<Notes>) => void)[] = []
  const loader = new Loader<Note>({
    rows: () => rows.value,
    show: (shown) => (rows.value = shown),
    size: () => SIZE,
    lastInView: () => 0,
    async query() {
      const { promise, resolve } = deferred<Reply<Notes>>()
      replies.push(resolve)
      const data = await listReply(page, promise)
      if (!data) return
      const shown = data.rows.filter(({ id }) => id > 0)
      completeRows(page, shown, data)
      await deferred().promise
    },
  })
  const methods = {
    complete: (given: Note[], hasMore?: boolean, total?: number) =>
      loader.complete({ rows: given, hasMore, total }),
    fail: (reason?: string, isAnswered?: boolean) => loader.fail(reason, isAnswered),
    pageSize: () => SIZE,
    trackRequest: () => loader.trackRequest(),
  }
  const { page, close } = mountPage({ render: () => h({ render: () => null, methods }, { ref: 'paging' }) })
  loader.reload()
  return {
    loader,
    close,
    ids: () => rows.value.map(({ id }) => id),
    reply(request: number, reply: Reply<Notes>) {
      replies[request](reply)
      return settle()
    },
  }
}

beforeEach(() => {
  $uStore('vuex_user', { userInfo: { uniquecode: 'usr1' } })
  vi.spyOn(feedback, 'toast').mockReset().mockReturnValue()
})

describe('listReply', () => {
  it.each([[[0, 1]], [[1, 0]]])(
    "shows the latest tab's rows when replies come in order %j",
    async (order) => {
      const list = listPage()
      list.loader.reload()
      for (const request of order) await list.reply(request, notes([request + 1]))
      expect(list.ids()).toEqual([2])
      expect(list.loader.state).toMatchObject({ running: undefined, failed: undefined })
    },
  )

  it('reports a failure, but not a stale one', async () => {
    const list = listPage()
    list.loader.reload()
    await list.reply(0, { status: 400, msg: '过期' })
    expect(list.loader.state.running).toBe('reload')
    await list.reply(1, { status: 400, msg: '没有权限' })
    expect(list.loader.state).toMatchObject({ failed: 'reload', reason: '没有权限' })
  })

  it('keeps the rows when a refresh fails, but not when the service refuses it as there are none', async () => {
    const list = listPage()
    await list.reply(0, notes([1]))
    list.loader.refresh()
    await list.reply(1, { status: 500, msg: '服务器繁忙' })
    expect(list.ids()).toEqual([1])
    expect(feedback.toast).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ title: '服务器繁忙' }))
    list.loader.retry()
    await list.reply(2, { status: 400, msg: '没有数据' })
    expect([list.ids(), list.loader.state.reason]).toEqual([[], '没有数据'])
    list.loader.retry()
    await list.reply(3, notes([2]))
    expect(list.ids()).toEqual([2])
  })

  it('ends where the service refuses a further page', async () => {
    const list = listPage()
    await list.reply(0, notes([1, 2]))
    list.loader.more()
    await list.reply(1, { status: 400, msg: '没有数据' })
    expect(list.ids()).toEqual([1, 2])
    expect(list.loader.state).toMatchObject({ failed: undefined, hasMore: false })
  })

  it.each([
    ['is shorter', notes([5], 3)],
    ['is refused', { status: 400, msg: '没有数据' }],
    ['has no data', { status: 200 }],
  ])('misses no row after others have removed some, so that the next page %s', async (_, reply) => {
    const list = listPage()
    await list.reply(0, notes([1, 2], 5))
    list.loader.more()
    await list.reply(1, reply)
    await list.reply(2, notes([3, 4], 3))
    expect(list.ids()).toEqual([1, 2, 3, 4])
  })

  it('ends empty on a success without data', async () => {
    const list = listPage()
    await list.reply(0, { status: '200' })
    expect(list.loader.state).toMatchObject({ failed: undefined, isAnswered: true })
  })

  it.each([null, { 1: { id: 1 } }])('counts %j in place of the rows as none', async (rows) => {
    const list = listPage()
    await list.reply(0, { status: 200, data: { rows: rows as never } })
    expect([list.ids(), list.loader.state.failed]).toEqual([[], undefined])
  })

  it('drops the reply for a closed page or a former member', async () => {
    const [closed, open] = [listPage(), listPage()]
    closed.close()
    await closed.reply(0, { status: 400, msg: '没有权限' })
    expect(feedback.toast).not.toHaveBeenCalled()
    $uStore('vuex_user.userInfo.uniquecode', 'usr2')
    await open.reply(0, notes([1]))
    expect(open.ids()).toEqual([])
  })
})

it.each([
  ['a full page without a total', notes([1, 2]), true],
  ['a short page without a total', notes([1]), false],
  ['a full page with a hidden row', notes([1, -2], 5), true],
  ['a full last page', notes([1, 2], 2), false],
])('completeRows knows whether more follows %s', async (_, reply, hasMore) => {
  const list = listPage()
  await list.reply(0, reply)
  expect(list.loader.state.hasMore).toBe(hasMore)
})

it('finds rows by an id that is a number or a text, and none without an id', () => {
  const rows: { id?: number | string; title: string; place?: string }[] = [
    { title: '草稿' },
    { id: 7, title: '灯', place: '301' },
    { id: '8', title: '门' },
  ]
  expect([replaceRow(rows, { id: '7', title: '灯管' }), removeRow(rows, 8)]).toEqual([true, true])
  expect([replaceRow(rows, { title: '窗' }), removeRow(rows, undefined), removeRow(rows, 9)]).not.toContain(
    true,
  )
  expect(rows).toEqual([{ title: '草稿' }, { id: 7, title: '灯管', place: '301' }])
})

import { describe, expect, it, vi } from 'vitest'
import { Loader } from './loader'

interface Note {
  id: number
}

const SIZE = 3
const settle = () => new Promise((resolve) => setTimeout(resolve))

/** A list with three notes on each page. The test decides when the service answers. */
function noteList(count: number) {
  const stored = Array.from({ length: count }, (_, n) => n + 1)
  const questions: { page: number; end(succeeds: boolean): void; crash(error: Error): void }[] = []
  let rows: Note[] = []
  let last = 0
  const loader: Loader<Note> = new Loader<Note>({
    rows: () => rows,
    show: (shown) => void (rows = shown),
    size: () => SIZE,
    lastInView: () => last,
    async query(page, isCurrent) {
      const found = stored.slice((page - 1) * SIZE, page * SIZE).map((id) => ({ id }))
      const total = stored.length
      const succeeds = await new Promise<boolean>((end, crash) => questions.push({ page, end, crash }))
      if (!isCurrent()) return
      if (succeeds) loader.complete({ rows: found, hasMore: found.length === SIZE, total })
      else loader.fail()
    },
  })
  return {
    stored,
    loader,
    rows: () => rows,
    ids: () => rows.map(({ id }) => id),
    asked: () => questions.map(({ page }) => page),
    scroll: (to: number) => void (last = to),
    /** Answers the oldest request, or the one at this position. */
    async answer({ place = 0, succeeds = true } = {}) {
      questions.splice(place, 1)[0].end(succeeds)
      await settle()
    },
    async crash() {
      questions.splice(0, 1)[0].crash(new Error('no such field'))
      await settle()
    },
  }
}

/** Answers all requests, and loads on until the list ends. */
async function toEnd(list: ReturnType<typeof noteList>) {
  while (list.asked().length || list.loader.state.hasMore) {
    if (list.asked().length) await list.answer()
    else list.loader.more()
  }
}

async function loaded(count: number, pages: number) {
  const list = noteList(count)
  list.loader.reload()
  await list.answer()
  for (let page = 2; page <= pages; page++) {
    list.loader.more()
    await list.answer()
  }
  return list
}

describe('loading on', () => {
  it('goes page by page until the end', async () => {
    const list = await loaded(7, 2)
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
    list.loader.more()
    list.loader.more()
    expect(list.asked()).toEqual([3])
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6, 7])
    list.loader.more()
    expect(list.asked()).toEqual([])
  })

  it('asks for no page beyond a total that fills its last one', async () => {
    const list = await loaded(2 * SIZE, 2)
    list.loader.more()
    expect(list.asked()).toEqual([])
  })

  it('offers a failed page again, whether the page says so or its query breaks', async () => {
    const list = await loaded(7, 1)
    const told = vi.spyOn(console, 'error').mockReturnValue()
    list.loader.more()
    await list.answer({ succeeds: false })
    expect(list.loader.state.failed).toBe('more')
    list.loader.retry()
    await list.crash()
    expect(list.loader.state.failed).toBe('more')
    expect(told).toHaveBeenCalledOnce()
    expect(list.ids()).toEqual([1, 2, 3])
    list.loader.retry()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
  })

  /** Removes the first rows from the app's list, or replaces them by changed ones. */
  const change = (list: ReturnType<typeof noteList>, count: number, stays: boolean) => {
    const changed = list.rows().splice(0, count)
    if (stays) list.rows().unshift(...changed.map((row) => ({ ...row })))
  }

  it.each([
    ['removed', { pages: 1, count: 2, stays: false, left: 2 }, [1], [3, 4, 5]],
    ['all removed', { pages: 2, count: 6, stays: false, left: 6 }, [1], [7, 8, 9]],
    ['decided', { pages: 1, count: 2, stays: true, left: 2 }, [1], [1, 2, 3, 4, 5]],
    ['decided on two pages', { pages: 2, count: 5, stays: true, left: 5 }, [1], [1, 2, 3, 4, 5, 6, 7, 8]],
    [
      'changed, but still listed',
      { pages: 2, count: 1, stays: true, left: 0 },
      [2, 3],
      [1, 2, 3, 4, 5, 6, 7, 8, 9],
    ],
    ['decided by others', { pages: 1, count: 0, stays: true, left: 2 }, [2, 1], [1, 2, 3, 4, 5]],
    [
      'decided by others until the next page was empty',
      { pages: 2, count: 0, stays: true, left: 4 },
      [3, 1],
      [1, 2, 3, 4, 5, 6, 7],
    ],
    [
      'decided, four of them by others',
      { pages: 2, count: 1, stays: true, left: 5 },
      [2, 1],
      [1, 2, 3, 4, 5, 6, 7, 8],
    ],
  ])('misses no row after some were %s', async (_, { pages, count, stays, left }, asked, ids) => {
    const list = await loaded(9, pages)
    change(list, count, stays)
    list.stored.splice(0, left)
    list.loader.more()
    for (const page of asked) {
      expect(list.asked()).toEqual([page])
      await list.answer()
    }
    expect([list.asked(), list.ids()]).toEqual([[], ids])
  })

  it('misses no row that moves up during the request, and repeats none when others were added', async () => {
    const list = await loaded(9, 1)
    list.stored.splice(0, 1)
    list.loader.more()
    change(list, 1, true)
    await list.answer()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4])
    list.stored.unshift(0)
    list.loader.more()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
  })

  it('misses no row that moves up while an earlier page is loaded again', async () => {
    const list = await loaded(9, 1)
    change(list, 1, true)
    list.loader.more()
    await list.answer()
    change(list, 1, true)
    list.stored.splice(0, 1)
    while (list.asked().length) await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4])
  })

  it('reaches the end of a list whose total keeps changing', async () => {
    const list = await loaded(9, 1)
    while (list.loader.state.hasMore) {
      list.loader.more()
      while (list.asked().length) {
        if (list.stored.length > 9) list.stored.pop()
        else list.stored.push(10)
        await list.answer()
      }
    }
    expect(list.ids()).toEqual(expect.arrayContaining([1, 2, 3, 4, 5, 6, 7, 8, 9]))
  })

  it('reaches the end of a list whose rows are replaced after each load', async () => {
    const list = await loaded(9, 1)
    while (list.loader.state.hasMore) {
      change(list, list.rows().length, true)
      list.loader.more()
      while (list.asked().length) await list.answer()
    }
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])
  })
})

describe('a reload', () => {
  it.each([
    ['before the new one', 0],
    ['after the new one', 1],
  ])('drops the answer to an earlier question that comes %s', async (_, first) => {
    const list = await loaded(6, 1)
    list.loader.more()
    list.stored.splice(0, 6, 70, 80)
    list.loader.reload()
    expect(list.ids()).toEqual([])
    await list.answer({ place: first })
    await list.answer()
    expect(list.ids()).toEqual([70, 80])
    expect(list.loader.state).toMatchObject({ running: undefined, failed: undefined, hasMore: false })
  })
})

describe('a refresh', () => {
  it('keeps the old rows until the new ones are there, also when it fails', async () => {
    const list = await loaded(6, 2)
    list.loader.refresh()
    await list.answer({ succeeds: false })
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
    list.loader.retry()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3])
  })

  it.each<[string, (stored: number[]) => unknown]>([
    ['one was added above', (stored) => stored.unshift(0)],
    ['a page was added above', (stored) => stored.unshift(-2, -1, 0)],
    ['three pages were added above', (stored) => stored.unshift(-8, -7, -6, -5, -4, -3, -2, -1, 0)],
    ['one was added between them', (stored) => stored.splice(1, 0, 0)],
    ['one was removed above', (stored) => stored.shift()],
    ['one was removed above, and two were added', (stored) => stored.splice(0, 1, -1, 0)],
    ['the last one was removed, and one was added above', (stored) => stored.unshift(0) && stored.pop()],
    ['all below them were removed', (stored) => stored.splice(9)],
  ])('leaves every row in view there, and misses none, after %s', async (_, change) => {
    for (const [count, pages, last] of [
      [3, 1, 2],
      [4, 2, 3],
      [9, 3, 2],
      [9, 3, 5],
      [9, 3, 8],
      [10, 3, 8],
      [15, 3, 5],
    ]) {
      const list = await loaded(count, pages)
      const before = list.ids()
      list.scroll(last)
      change(list.stored)
      const staying = before.slice(0, last + 1).filter((id) => list.stored.includes(id))
      list.loader.refresh()
      while (list.asked().length) {
        expect(list.ids()).toEqual(before)
        await list.answer()
      }
      expect(list.ids()).toEqual(expect.arrayContaining(staying))
      await toEnd(list)
      expect(list.ids()).toEqual(list.stored)
    }
  })

  it.each([
    ['', 0, [1, 2, 3, 4, 5, 6]],
    [', not even if the last of these was deleted', 1, [1, 2, 3, 4, 6, 7, 8, 9, 10]],
  ])('loads no page for rows far below those in view%s', async (_, deleted, ids) => {
    const list = await loaded(15, 5)
    list.scroll(4)
    list.stored.splice(4, deleted)
    list.loader.refresh()
    while (list.asked().length) await list.answer()
    expect(list.ids()).toEqual(ids)
  })

  it('ends although notices keep asking for it, and follows the last one', async () => {
    const list = await loaded(3, 1)
    list.loader.refresh()
    for (const id of [0, -1]) {
      list.stored.unshift(id)
      list.loader.refresh()
      expect(list.asked()).toEqual([1])
      await list.answer()
    }
    expect(list.ids()).toEqual([0, 1, 2])
    await toEnd(list)
    expect(list.ids()).toEqual([-1, 0, 1, 2, 3])
  })

  it('lets the next page go first, and follows it', async () => {
    const list = await loaded(9, 2)
    list.scroll(5)
    list.stored.unshift(0)
    list.loader.refresh()
    list.loader.more()
    await list.answer({ place: 1 })
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8])
    await toEnd(list)
    expect(list.ids()).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9])
  })

  it('misses no row that moves up before the next page is loaded', async () => {
    const list = await loaded(7, 2)
    list.loader.refresh()
    await list.answer()
    list.rows().splice(0, 1)
    list.stored.splice(0, 1)
    await toEnd(list)
    expect(list.ids()).toEqual([2, 3, 4, 5, 6, 7])
  })

  it('ends the list where the service now does', async () => {
    const list = await loaded(9, 3)
    list.scroll(8)
    list.stored.splice(1)
    list.loader.refresh()
    await list.answer()
    expect([list.ids(), list.asked(), list.loader.state.hasMore]).toEqual([[1], [], false])
  })

  it('repeats no row and misses none when they have no ids', async () => {
    const list = await loaded(6, 2)
    list.scroll(5)
    for (const row of list.rows()) Reflect.deleteProperty(row, 'id')
    list.loader.refresh()
    await list.answer()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
  })

  it('doesn’t bring back a row as it was before the page removed or changed it', async () => {
    const list = await loaded(5, 1)
    list.loader.refresh()
    const decided = { id: 1, status: 1 }
    list.rows().splice(0, 2, decided)
    list.stored.splice(1, 1)
    await list.answer()
    expect(list.rows()).toEqual([decided, { id: 3 }])
    await list.answer()
    expect(list.ids()).toEqual([1, 3, 4])
  })

  it('goes on when the service refuses the page of the only row, which was removed meanwhile', async () => {
    const list = await loaded(1, 1)
    list.loader.refresh()
    list.rows().splice(0, 1)
    list.stored.splice(0, 1)
    expect(list.loader.fail('没有数据', true)).toBe(true)
    await list.answer({ place: 1 })
    expect(list.loader.state).toMatchObject({ running: undefined, failed: undefined })
  })

  it('that fails half-way leaves the rows, and starts again after the next page', async () => {
    const list = await loaded(9, 2)
    list.scroll(5)
    list.loader.refresh()
    await list.answer()
    await list.answer({ succeeds: false })
    expect(list.loader.state.failed).toBe('reload')
    list.loader.more()
    await list.answer()
    expect([list.ids(), list.asked()]).toEqual([[1, 2, 3, 4, 5, 6, 7, 8, 9], [1]])
  })
})

it('rows that nobody asked for become the list', async () => {
  const list = await loaded(9, 2)
  list.loader.complete({ rows: [{ id: 5 }] })
  expect(list.ids()).toEqual([5])
  expect(list.loader.state.hasMore).toBe(false)
})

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
  let view: [number, number] = [0, 0]
  const loader: Loader<Note> = new Loader<Note>({
    rows: () => rows,
    show: (shown) => void (rows = shown),
    size: () => SIZE,
    inView: () => view,
    async query(page, isCurrent) {
      const found = stored.slice((page - 1) * SIZE, page * SIZE).map((id) => ({ id }))
      const total = found.length === SIZE ? stored.length : undefined
      const succeeds = await new Promise<boolean>((end, crash) => questions.push({ page, end, crash }))
      if (!isCurrent()) return
      if (succeeds) loader.complete({ rows: found, total })
      else loader.fail()
    },
  })
  return {
    stored,
    loader,
    rows: () => rows,
    ids: () => rows.map(({ id }) => id),
    asked: () => questions.map(({ page }) => page),
    scroll(first: number, last: number) {
      view = [first, last]
      loader.refreshView()
    },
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

  it('by a pull keeps the rows until the new ones are there, also when it fails', async () => {
    const list = await loaded(6, 2)
    list.loader.reload(true)
    await list.answer({ succeeds: false })
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
    list.loader.retry()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3])
  })
})

describe('a refresh', () => {
  it('asks for the first page and those in view, swaps them in at once, and for the others as they come into view', async () => {
    const list = await loaded(15, 5)
    list.scroll(10, 11)
    list.stored.unshift(0)
    list.loader.refresh()
    await list.answer()
    expect(list.asked()).toEqual([4])
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15])
    await list.answer()
    expect(list.asked()).toEqual([])
    expect(list.ids()).toEqual([0, 1, 2, 4, 5, 6, 7, 8, 9, 10, 11, 13, 14, 15])
    list.scroll(2, 4)
    await list.answer()
    list.scroll(1, 3)
    expect(list.asked()).toEqual([])
    list.scroll(5, 6)
    await list.answer()
    list.scroll(11, 13)
    await list.answer()
    expect(list.ids()).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14])
    expect(list.loader.state.hasMore).toBe(true)
  })

  it('misses no row that moves up from an outdated page before that is reloaded', async () => {
    const list = await loaded(7, 2)
    list.loader.refresh()
    await list.answer()
    list.rows().splice(0, 1)
    list.stored.splice(0, 1)
    list.scroll(2, 4)
    while (list.asked().length) await list.answer()
    expect(list.ids()).toEqual([2, 3, 4, 5, 6, 7])
  })

  it('ends the list where the service now does', async () => {
    const list = await loaded(9, 3)
    list.scroll(7, 8)
    list.stored.splice(1)
    list.loader.refresh()
    await list.answer()
    expect([list.ids(), list.asked(), list.loader.state.hasMore]).toEqual([[1], [], false])
  })

  it('asks for all pages when rows have no ids', async () => {
    const list = await loaded(6, 2)
    for (const row of list.rows()) Reflect.deleteProperty(row, 'id')
    list.loader.refresh()
    await list.answer()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6])
  })

  it.each(['by a notice', 'by a pull'])(
    '%s doesn’t bring back a row as it was before the page removed or changed it',
    async (cause) => {
      const list = await loaded(5, 1)
      if (cause === 'by a pull') list.loader.reload(true)
      else list.loader.refresh()
      const decided = { id: 1, status: 1 }
      list.rows().splice(0, 2, decided)
      list.stored.splice(1, 1)
      await list.answer()
      expect(list.rows()).toEqual([decided, { id: 3 }])
      await list.answer()
      expect(list.ids()).toEqual([1, 3, 4])
    },
  )

  it('goes on when the service refuses the page of the only row, which was removed meanwhile', async () => {
    const list = await loaded(1, 1)
    list.loader.refresh()
    list.rows().splice(0, 1)
    list.stored.splice(0, 1)
    expect(list.loader.fail('没有数据', true)).toBe(true)
    await list.answer({ place: 1 })
    expect(list.loader.state).toMatchObject({ running: undefined, failed: undefined })
  })

  it('that fails half-way leaves the rows, and the list goes on', async () => {
    const list = await loaded(9, 2)
    list.scroll(4, 5)
    list.loader.refresh()
    await list.answer()
    await list.answer({ succeeds: false })
    expect(list.loader.state.failed).toBe('refresh')
    list.loader.more()
    await list.answer()
    expect(list.ids()).toEqual([1, 2, 3, 4, 5, 6, 7, 8, 9])
  })
})

it('rows that nobody asked for become the list', async () => {
  const list = await loaded(9, 2)
  list.loader.complete({ rows: [{ id: 5 }] })
  expect(list.ids()).toEqual([5])
  expect(list.loader.state.hasMore).toBe(false)
})

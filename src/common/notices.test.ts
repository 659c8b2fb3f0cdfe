import { afterEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { linkedTab, refreshOnNotice } from './notices'
import { mountPage } from './page.fixture'

afterEach(() => void vi.useRealTimers())

it('a burst costs each page one refresh now and one after, and a closed page none after', () => {
  vi.useFakeTimers()
  const lists = [20, 1, 20].map((notices) => {
    const { page, close } = mountPage()
    const refresh = vi.fn()
    for (let n = 0; n < notices; n++) refreshOnNotice(page, refresh)
    return { close, refresh }
  })
  const counts = () => lists.map(({ refresh }) => refresh.mock.calls.length)
  expect(counts()).toEqual([1, 1, 1])
  lists[2].close()
  vi.runAllTimers()
  expect(counts()).toEqual([2, 1, 1])
})

it("a link gives its record's tab, or says that the record is gone", () => {
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  const replies = [{ msgidable: 1, msgidstatus: '3' }, { msgidable: 1 }, { msgidable: 0, msgidstatus: 2 }]
  expect(replies.map((data) => linkedTab(data, '报修已经删除'))).toEqual([3, 0, undefined])
  expect(toast).toHaveBeenCalledOnce()
})

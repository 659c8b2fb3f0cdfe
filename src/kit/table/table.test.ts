/*
 * Checks that only a column marked as `tappable` reports taps, with its row, column and index, and
 * that the slot replaces missing rows.
 */
import { expect, it, vi } from 'vitest'
import { show } from '../testing'
import QorTable from './qor-table.vue'

it('tells of taps on the cells that take them, and shows its slot without rows', async () => {
  const onCellclick = vi.fn()
  const columns = [
    { key: 'name', text: '姓名', tappable: true },
    { key: 'score', text: '得分' },
  ]
  const rows = [{ name: '林晓燕', score: 0 }]
  const { host, find, set } = show(
    QorTable,
    { columns, rows, onCellclick },
    { default: () => '没有学生成绩' },
  )
  // A score of 0 is a value and must not be left out as if empty.
  expect(host.textContent).toContain('0')
  find('td .cell').click()
  expect(onCellclick).not.toHaveBeenCalled()
  find('tbody button').click()
  expect(onCellclick).toHaveBeenCalledWith({ row: rows[0], column: columns[0], index: 0 })
  await set({ rows: [] })
  expect(host.textContent).toContain('没有学生成绩')
})

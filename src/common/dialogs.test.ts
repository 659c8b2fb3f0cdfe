/*
 * Checks `confirm` and `choose` against stubbed `feedback` methods, so no dialog is drawn.
 */
import { expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { choose, confirm } from './dialogs'

it('a double tap asks once, and the question can be asked again later', async () => {
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  // Both calls run before either is answered: the first registers its key synchronously, so the
  // second resolves to false.
  expect(await Promise.all([confirm('确定撤销'), confirm('确定撤销')])).toEqual([true, false])
  expect(modal).toHaveBeenCalledOnce()
  expect(await confirm('确定撤销')).toBe(true)
})

it('a sheet tells its first item from a cancel', async () => {
  vi.spyOn(feedback, 'actionSheet')
    .mockRejectedValueOnce({ errMsg: 'cancel' })
    .mockResolvedValueOnce({ errMsg: '', tapIndex: 0 })
  // Index 0 is falsy, so callers must compare with undefined.
  expect([await choose(['修改']), await choose(['修改'])]).toEqual([undefined, 0])
})

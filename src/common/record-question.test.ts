import { createApp, nextTick, reactive } from 'vue'
import { expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { confirmRecord } from './record-question'

it('closes a question whose record has changed, and says what', async () => {
  vi.spyOn(feedback, 'toast').mockReturnValue()
  const leave = reactive({ length: '1天', reason: '拿药' })
  const page = createApp({ render: () => null }).mount(document.createElement('div'))
  const ask = () =>
    confirmRecord(page, '同意请假吗?', '陆子墨', () => ({ 时长: leave.length, 原因: leave.reason }))

  const answer = ask()
  await nextTick()
  expect(board.dialogs).toHaveLength(1)
  leave.length = '5天'
  expect(await answer).toBe(false)
  expect(board.dialogs).toHaveLength(0)
  expect(feedback.toast).toHaveBeenCalledWith(expect.objectContaining({ title: '时长有变动，请重新查看' }))

  const confirmed = ask()
  await nextTick()
  board.dialogs[0].settle({ chosen: 0 })
  board.dialogs.shift()
  expect(await confirmed).toBe(true)
})

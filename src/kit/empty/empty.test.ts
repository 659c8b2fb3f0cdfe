/*
 * Mounts the empty state after a failed load and checks when it retries and how it shares the
 * message with the toast. The toast board, the store and the events are shared between these
 * tests.
 */
import { expect, it } from 'vitest'
import { nextTick } from 'vue'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { events } from '@/runtime/events'
import { $uStore } from '@/store'
import { show } from '../testing'
import QorEmpty from './qor-empty.vue'

it('offers another try, and takes it when the network returns or the member has signed in again', async () => {
  let tries = 0
  const { find } = show(QorEmpty, { failed: true, onRetry: () => tries++ })
  find('button').click()
  expect(tries).toBe(1)
  for (const status of [0, 1, 2]) {
    $uStore('vuex_device.netStatus', status)
    // Waiting after each status lets Vue's watchers see it; otherwise they would get just the
    // last. One of the three changes leads to a retry.
    await nextTick()
  }
  expect(tries).toBe(2)
  events.emit('user-login', {})
  expect(tries).toBe(3)
})

it('leaves its button uncovered by the message that says why', async () => {
  feedback.toast({ title: '请检查网络是否正常' })
  show(QorEmpty, { failed: true })
  await nextTick()
  expect(board.toast?.place).toBe('low')
  feedback.toast({ title: '已提交' })
  expect(board.toast?.place).toBeUndefined()
  feedback.hideToast()
})

it('says why loading has failed, in place of the toast', async () => {
  feedback.toast({ title: '没有数据', isReason: true })
  const { host } = show(QorEmpty, { failed: true })
  await nextTick()
  // The reason is followed directly by the button's label.
  expect(host.textContent).toBe('没有数据重试')
  expect(board.toast).toBeUndefined()
})

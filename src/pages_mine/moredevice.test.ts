/*
 * Checks how the page signs another device out, with the socket stubbed and fake timers standing
 * in for the wait. An answer arrives only if the test emits `cmd-message` itself.
 */
import { nextTick } from 'vue'
import { expect, onTestFinished, test, vi } from 'vitest'
import { mountPage } from '@/common/page.fixture'
import '@/lib'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { listenFor } from '@/runtime/pages/hooks'
import { $uStore, state } from '@/store'
import MoreDevice from './moredevice.vue'

test('a device that leaves goes from the list; of one that gives no answer the owner hears', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  $uStore('vuex_device.login', { pad: 'c1', web: 'c2' })
  const { page } = mountPage({ extends: MoreDevice, render: () => null })
  onTestFinished(listenFor(page))
  const screen = page as InstanceType<typeof MoreDevice>
  vi.spyOn(screen.$socket, 'cmd').mockReturnValue(undefined)

  await screen.quitDevice(screen.devices[0])
  // The answer must come before the timers run, as the page would otherwise take the device for
  // silent.
  events.emit('cmd-message', { type: 'exitapp', data: 'success' })
  vi.runAllTimers()
  expect([state.vuex_device.login, toast.mock.calls]).toEqual([{ web: 'c2' }, []])
  await nextTick()

  // The pad is gone, so index 0 is now the web device. Nothing answers this time, which leads to
  // the single toast.
  await screen.quitDevice(screen.devices[0])
  vi.runAllTimers()
  expect(toast).toHaveBeenCalledOnce()
})

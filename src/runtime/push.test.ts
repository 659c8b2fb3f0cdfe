/*
 * Runs `push.notify` and `push.onMessage` against a mocked Capacitor plugin and checks what is
 * scheduled and how taps come back. The code under test registers its tap listener and creates its
 * channel once, then keeps that promise for later calls. The tests therefore share this state,
 * along with the listeners collected here.
 */
import { LocalNotifications } from '@capacitor/local-notifications'
import { expect, it, vi } from 'vitest'
import { permissions } from './permissions'
import { push } from './push'

/**
 * Vitest moves `vi.mock` above the imports, so the map that its factory refers to is hoisted too.
 */
const { listeners } = vi.hoisted(() => ({ listeners: new Map<string, (data: object) => void>() }))

vi.mock('@capacitor/local-notifications', () => ({
  LocalNotifications: {
    addListener: async (event: string, listener: (data: object) => void) => listeners.set(event, listener),
    createChannel: vi.fn(async () => {}),
    schedule: vi.fn(async () => ({})),
  },
}))

it('asks for no exact notification, for which Android would open its alarm settings', async () => {
  vi.spyOn(permissions, 'state').mockReturnValue('granted')
  await push.notify({ title: '林晓琳', content: '收到' })
  expect(LocalNotifications.schedule).toHaveBeenCalledWith({
    notifications: [expect.objectContaining({ body: '收到', isExactNotification: false })],
  })
})

it('has a channel for its notifications that shows them as banners on Android', async () => {
  vi.spyOn(permissions, 'state').mockReturnValue('granted')
  await push.notify({ content: '收到' })
  // Clearing the mocks between the tests would leave this list empty, since the first successful
  // `notify` creates the channel and later ones don't.
  const [channel] = vi.mocked(LocalNotifications.createChannel).mock.calls[0]
  expect(channel.importance).toBeGreaterThanOrEqual(4)
  expect(LocalNotifications.schedule).toHaveBeenLastCalledWith({
    notifications: [expect.objectContaining({ channelId: channel.id })],
  })
})

it('opens a page once for a tap that an iPhone reports twice, and again for the next tap', async () => {
  vi.spyOn(permissions, 'state').mockReturnValue('granted')
  vi.useFakeTimers()
  const taps: unknown[] = []
  const stop = await push.onMessage(({ data }) => taps.push(data.payload))
  await push.notify({ content: '该打卡了' })
  const tap = () =>
    listeners.get('localNotificationActionPerformed')?.({
      notification: { body: '该打卡了', extra: 'clock' },
    })
  // With the clock standing still, both reports have the same text and are 0 ms apart, so the
  // second counts as a repeat.
  tap()
  tap()
  expect(taps).toEqual(['clock'])
  // Well past the 1000 ms within which an equal tap is dropped.
  vi.advanceTimersByTime(60_000)
  tap()
  expect(taps).toHaveLength(2)
  stop()
  vi.useRealTimers()
})

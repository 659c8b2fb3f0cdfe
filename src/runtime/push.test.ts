import { LocalNotifications } from '@capacitor/local-notifications'
import { expect, it, vi } from 'vitest'
import { permissions } from './permissions'
import { push } from './push'

vi.mock('@capacitor/local-notifications', () => ({
  LocalNotifications: { addListener: vi.fn(), schedule: vi.fn(async () => ({})) },
}))

it('asks for no exact notification, for which Android would open its alarm settings', async () => {
  vi.spyOn(permissions, 'state').mockReturnValue('granted')
  await push.notify({ title: '林晓琳', content: '收到' })
  expect(LocalNotifications.schedule).toHaveBeenCalledWith({
    notifications: [expect.objectContaining({ body: '收到', isExactNotification: false })],
  })
})

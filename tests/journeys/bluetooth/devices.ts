import { devicesScript } from '../../../service/devices/index.ts'
import type { Phone } from '../phone.ts'

/**
 * Adds a simulated heart-rate strap and treadmill. Call it before the app opens; `devices` in the page controls them.
 */
export async function bringDevices(phone: Phone) {
  await phone.page.addInitScript(await devicesScript())
}

import { devicesScript } from '../../../service/devices/index.ts'
import type { Phone } from '../phone.ts'

/** Puts the simulated strap and treadmill in range. Call it before the app opens; `devices` in the page acts on them. */
export async function bringDevices(phone: Phone) {
  await phone.page.addInitScript(await devicesScript())
}

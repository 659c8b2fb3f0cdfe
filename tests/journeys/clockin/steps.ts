import { dateText, moment } from '../../../service/core/index.ts'
import type { SchoolService } from '../../../service/core/service.ts'
import { gcj02Offset } from '../../../src/lib/gcj02.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'

const CLOCK = '/pages_work/clock/index'

/** Sets the school's clock to 7:50 today. */
export function beforeWork({ school }: SchoolService) {
  school.clock.set(moment(`${dateText(school.clock.now())} 07:50`))
}

/** Opens the app on a phone at that position, with its clock set to the school's time. */
export async function arrive(
  phone: Phone,
  { school }: SchoolService,
  account: string,
  at: { lng: number; lat: number },
  route = CLOCK,
) {
  const context = phone.page.context()
  const [east, north] = gcj02Offset(at.lng, at.lat)
  await context.grantPermissions(['geolocation', 'notifications'])
  await context.setGeolocation({ longitude: at.lng - east, latitude: at.lat - north })
  await context.clock.setSystemTime(school.clock.now() * 1000)
  await comeBackAs(phone, account, route)
}

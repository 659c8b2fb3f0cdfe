import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'
import { Walker } from './walker.ts'

const SCREENS = [
  '/pages/lesson/lesson',
  '/pages_index/homework/homework',
  '/pages_study/outclass/outclass',
  '/pages_study/space/space',
  '/pages_study/testpaper/testpaper',
  '/pages_study/timetable/timetable',
  '/pages_teach/classes/add',
  '/pages_teach/classes/index',
  '/pages_teach/prepare/add',
  '/pages_teach/stat',
  '/pages_teach/task/index',
  '/pages_tool/sharepwd',
  '/pages_work/clock/index',
  '/pages_work/score/score',
  '/pages_work/stat',
  '/pages_work/supervision/projectList?type=1',
]

/** Replaces every list in the service's replies by `substitute`. */
async function replaceLists({ page }: Phone, substitute: unknown) {
  const replace = (_: string, value: unknown) => (Array.isArray(value) ? substitute : value)
  await page.route('**/api/**', async (route) => {
    const response = await route.fetch()
    const body = JSON.parse(JSON.stringify(await response.json(), replace))
    await route.fulfill({ response, json: body })
  })
}

for (const substitute of [null, { 1: { id: 1 } }]) {
  journey(
    `screens open when the service sends ${JSON.stringify(substitute)} for a list`,
    async ({ phone }) => {
      const walker = new Walker(phone)
      await comeBackAs(phone, 'teacher', '')
      await walker.restart()
      await replaceLists(phone, substitute)
      const faults: string[] = []
      for (const address of SCREENS) {
        faults.push(...(await walker.visit(address)))
        if (await walker.hasDialog()) await walker.restart()
      }
      expect(faults).toEqual([])
    },
  )
}

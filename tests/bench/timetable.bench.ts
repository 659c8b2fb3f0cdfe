import { comeBackAs, onPhone, signIn } from './app.ts'
import type { Figure } from './figure.ts'

const PERIODS = 20

/** How much a tap on a period changes in the largest possible timetable. */
export default function timetable(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    const user = await signIn(address, 'admin')
    const headers = { authorization: user.token }
    const { data } = await (await fetch(`${address}api/Course.Timetable/view?id=1`, { headers })).json()
    const timelist = Array.from({ length: PERIODS }, (_, hour) => `${hour + 1}:00-${hour + 1}:45`).join('|')
    const body = JSON.stringify({ ...data, nums: PERIODS, timelist })
    await fetch(`${address}api/Course.Timetable/update`, { method: 'POST', headers, body })

    await comeBackAs(page, address, 'admin')
    await page.goto(`${address}#/pages_study/timetable/timetable`)
    await page.getByText('【七年级1班】').waitFor()
    const changed = await page
      .getByRole('button', { name: `第二周星期日第${PERIODS}节` })
      .evaluate(async (period: HTMLElement) => {
        const places = new Set<Node>()
        const observer = new MutationObserver((changes) =>
          changes.forEach(({ target }) => places.add(target)),
        )
        observer.observe(period.closest('.qor-page')!, {
          subtree: true,
          attributes: true,
          childList: true,
          characterData: true,
        })
        period.click()
        await new Promise(requestAnimationFrame)
        return places.size
      })
    return [
      { what: 'Places that a tap changes in a timetable of 14 × 20', value: changed, unit: '×', budget: 2 },
    ]
  })
}

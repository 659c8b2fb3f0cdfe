import { comeBackAs, onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const TASKS = 300
const PAGE_SIZE = 15

function taskAt(place: number) {
  const id = (TASKS - place) * 10
  const children = [1, 2, 3, 4, 5].map((n) => ({ id: id + n, pid: id, taskman: `负责人${n}`, pushtask: 1 }))
  return { id, title: `第${place + 1}项任务`, tasktype: 1, status: 1, taskmore: children.length, children }
}

/** How many cards of a long task board are in the document. */
export default function tasks(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await comeBackAs(page, address, 'admin')
    await page.route('**/Electronic.Task/index*', (route) => {
      const first = (Number(new URL(route.request().url()).searchParams.get('page')) - 1) * PAGE_SIZE
      const rows = Array.from({ length: PAGE_SIZE }, (_, n) => taskAt(first + n))
      return route.fulfill({ json: { status: 200, data: { rows, total: TASKS } } })
    })
    await page.goto(`${address}#/pages_teach/task/index`)
    await page.getByText('第1项任务').click()
    let most = 0
    while (!(await page.getByText(`第${TASKS}项任务`).count())) {
      await page.mouse.wheel(0, 1500)
      most = Math.max(most, await page.locator('.qor-card, .assignment').count())
    }
    return [{ what: 'Rows in the document of a board with 300 tasks', value: most, unit: '×', budget: 99 }]
  })
}

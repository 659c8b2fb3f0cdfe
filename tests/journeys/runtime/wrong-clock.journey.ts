/*
 * Puts the clock of a phone wrong, while the school's stays right, and checks that times and days
 * follow the school. `setClock` acts through an init script, so it has to come before the page is
 * loaded. The results are then read from the school's own data or from a second phone.
 */
import { expect } from 'vitest'
import { calendar, dateText, DAY, HOUR, MINUTE, mondayOf } from '../../../service/core/index.ts'
import { moveClock } from '../../clock.ts'
import { confirmed, nameOf, openMenu, say } from '../chat/steps.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { agree, HOME, openForm } from '../pay/steps.ts'
import type { Phone } from '../phone.ts'
import { write } from '../steps.ts'

const CHATS = '/pages_index/message/message'

/**
 * A negative number makes the phone slow. The script gets milliseconds.
 */
const setClock = ({ page }: Phone, seconds: number) => page.context().addInitScript(moveClock, seconds * 1000)

journey('a fee that is raised on a phone two hours slow is still open', async ({ phone, school }) => {
  await setClock(phone, -2 * HOUR)
  await comeBackAs(phone, 'teacher', HOME)
  await openForm(phone)
  await phone.type('请输入标题', '作业本费')
  await phone.type('请输入金额', '12')
  await phone.tap('七年级1班')
  await phone.tap('可选择结束时间')
  await agree(phone)
  await phone.tap('提交')
  await phone.sees('作业本费')
  const [fee] = school.school.pay.collections
  // An end time counted from the phone's own clock would lie two hours earlier.
  expect(fee.endtime - school.school.clock.now()).toBeGreaterThan(30 * MINUTE)
})

journey(
  'a phone a day slow writes the work log for the day that it is at school',
  async ({ phone, school }) => {
    await setClock(phone, -DAY)
    // Listens before the page loads, as the first answer could otherwise be missed.
    const answered = phone.page.waitForResponse(/\/api\//)
    await comeBackAs(phone, 'teacher', '/pages/workbench/workbench')
    await answered
    await phone.tap('工作日志')
    await phone.tap('日')
    await write(phone, '带学生去图书馆上阅读课。')
    await phone.tap('提交')
    await phone.sees('保存成功')
    const now = school.school.clock.now()
    const week = school.school.office.jobs.find(({ datestart }) => datestart === dateText(mondayOf(now)))
    // Days are numbered up to 7 here, so a weekday of 0 is looked up as 7.
    const today = week?.sub.find((day) => day.week === (calendar(now).weekday || 7))
    expect(today?.content).toContain('图书馆')
  },
)

journey(
  'on a phone four minutes fast, private messages can be recalled, also by others during an outage',
  async ({ phone, anotherPhone, school }) => {
    phone.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
    const father = await anotherPhone()
    // The father's phone keeps the right time.
    await setClock(phone, 4 * MINUTE)
    await Promise.all([comeBackAs(phone, 'teacher', CHATS), comeBackAs(father, 'parent', CHATS)])
    await phone.tap(nameOf(school, 'parent'))
    await phone.sees('我会提醒他')
    await father.tap(nameOf(school, 'teacher'))
    await father.sees('我会提醒他')
    await say(father, '他今天不来')
    await phone.sees('他今天不来')
    await say(phone, '好的，祝早日康复')
    await confirmed(phone)
    await openMenu(phone, '好的，祝早日康复')
    await phone.tap('撤回')
    await father.seesNo('好的，祝早日康复')

    // While the teacher's phone is offline, it can't rejoin the dropped socket. The recall thus
    // happens without it, and it has to catch up once it is online again.
    await phone.page.context().setOffline(true)
    school.live.drop()
    await openMenu(father, '他今天不来')
    await father.tap('撤回')
    await father.sees('撤回成功')
    await phone.page.context().setOffline(false)
    await phone.seesNo('他今天不来')
  },
)

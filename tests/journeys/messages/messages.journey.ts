/*
 * Plays through the message list in a browser: reading, marking, deleting, losing the line and
 * receiving a message while the list is open. Each journey signs in on the message page and opens
 * the pending tab, whose name carries the count. That count is the main gauge: an action has
 * arrived once the tab with the new number can be found. The network helpers must be set up before
 * the tap whose request they are to catch.
 */
import { notify } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { loseReply } from '../network.ts'
import type { Phone } from '../phone.ts'
import { isOnTab } from '../steps.ts'

/**
 * Matched exactly, since a name otherwise fits as a substring and 待处理 1 would also find 待处理 16.
 */
const pendingTab = (phone: Phone, count: number) =>
  phone.page.getByRole('tab', { name: `待处理 ${count}`, exact: true })

const messageAbout = (phone: Phone, text: string) =>
  phone.page.getByRole('article').filter({ hasText: text, visible: true })

journey('a message that was read leaves the pending ones', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_mine/message')
  await pendingTab(phone, 3).click()
  await messageAbout(phone, '任务提醒').getByRole('button', { name: '查看详情' }).click()
  await phone.seesNo('消息列表')
  await phone.page.goBack()
  await phone.seesNo('任务提醒')
  await phone.sees('请假待审批')
  await pendingTab(phone, 2).waitFor()

  await phone.tap('已处理')
  await phone.sees('任务提醒')
  await phone.seesNo('请假待审批')
  // A reload drops what the page held in memory, so the count of 2 and the moved message now have
  // to come from the service.
  await phone.page.reload()
  await isOnTab(phone, '待处理 2')
  await phone.sees('请假待审批')
  await phone.seesNo('任务提醒')
})

journey(
  'a message that is still being marked counts right in the other tab too',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'teacher', '/pages_mine/message')
    await pendingTab(phone, 3).click()
    await messageAbout(phone, '任务提醒').getByRole('button', { name: '更多' }).click()
    // Set only once the menu is open, so that the delay falls on the marking and not on the steps
    // before it. The count must read 2 in the other tab nevertheless.
    school.delay = 1000
    await phone.tap('标记已读')
    await phone.tap('已处理')
    await pendingTab(phone, 2).waitFor()
  },
)

journey('a message whose deletion got no answer goes all the same', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_mine/message')
  await pendingTab(phone, 3).click()
  await loseReply(phone, '/Message/delete')
  await messageAbout(phone, '任务提醒').getByRole('button', { name: '更多' }).click()
  await phone.tap('删除消息')
  // The service has deleted the message although the app reports a network failure, so the count
  // still has to go from 3 to 2.
  await phone.sees('请检查网络是否正常')
  await pendingTab(phone, 2).waitFor()
  await phone.seesNo('任务提醒')
})

journey(
  'sixteen messages: one goes, those in sight are read at once, the rest follows',
  async ({ phone }) => {
    const { page } = phone
    await comeBackAs(phone, 'admin', '/pages_mine/message')
    await pendingTab(phone, 16).click()
    await messageAbout(phone, '商谈家委会工作').getByRole('button', { name: '更多' }).click()
    await phone.tap('删除消息')
    await phone.sees('删除成功')
    await pendingTab(phone, 15).waitFor()
    await phone.seesNo('商谈家委会工作')

    await phone.tap('全部标记为已读')
    await phone.tap('确定')
    // A leave still needs a decision.
    await pendingTab(phone, 2).waitFor()
    await phone.sees('参加全市语文教学观摩')
    await phone.sees('“消防器材月检”已到期')
    // The index starts at 0, so this waits until there is no third article left, which fits the
    // count of 2.
    await page.getByRole('article').nth(2).waitFor({ state: 'detached' })
  },
)

journey('a list that a dead spot kept away comes when the line is back', async ({ phone }) => {
  const { page } = phone
  phone.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
  await comeBackAs(phone, 'teacher', '/pages_mine/message')
  await pendingTab(phone, 3).click()
  await phone.sees('任务提醒')
  await page.context().setOffline(true)
  await phone.tap('已处理')
  await phone.sees('加载失败')
  // Going back to a tab that had loaded before shows the failure too while the line is down.
  await pendingTab(phone, 3).click()
  await phone.sees('加载失败')
  await page.context().setOffline(false)
  // Nothing is tapped after the line is back: the list has to load by itself.
  await phone.sees('任务提醒')
})

journey('a message from the office reaches an open list', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', '/pages_mine/message')
  await pendingTab(phone, 3).click()
  const [teacher, office] = ['teacher', 'office'].map((name) =>
    school.school.members.find(({ nick }) => nick === name),
  )
  const letter = { send: office!.uniquecode, title: '', content: '请到教务处领取试卷' }
  // Called straight on the service, without a second browser. The open list must go from 3 to 4
  // without a reload.
  notify(school, [teacher!], letter)
  await pendingTab(phone, 4).waitFor()
  await phone.page.getByRole('article').filter({ hasText: letter.content }).waitFor()
  await phone.sees('新消息提醒')
})

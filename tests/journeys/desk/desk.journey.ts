import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import type { Phone } from '../phone.ts'
import { picture } from '../steps.ts'

interface Hand {
  press(name: string): Promise<void>
  write(field: string, text: string): Promise<void>
}

const mouse = (desk: Phone): Hand => ({
  press: (name) => desk.tap(name),
  write: (field, text) => desk.type(field, text),
})

/** How often Tab is pressed at most to reach a control. */
const MOST_TABS = 80

function keyboard({ page }: Phone): Hand {
  const isReached = (name: string) =>
    page.evaluate((name) => {
      const reached = document.activeElement as HTMLInputElement | null
      if (!reached?.matches('button, a, input, textarea, [tabindex="0"]')) return false
      const { ariaLabel, placeholder, labels, textContent } = reached
      return [ariaLabel, placeholder, labels?.[0]?.textContent, textContent].some((said) =>
        said?.includes(name),
      )
    }, name)
  const reach = async (name: string) => {
    const written = page.getByText(name).or(page.getByLabel(name)).or(page.getByPlaceholder(name))
    await written.filter({ visible: true }).first().waitFor()
    for (let tabs = 0; tabs < MOST_TABS; tabs++) {
      if (await isReached(name)) return
      await page.keyboard.press('Tab')
    }
    throw new Error(`no Tab leads to "${name}"`)
  }
  return {
    async press(name) {
      await reach(name)
      await page.keyboard.press('Enter')
    },
    async write(field, text) {
      await reach(field)
      await page.keyboard.type(text)
    },
  }
}

for (const [tool, handOf] of Object.entries({ mouse, keyboard })) {
  journey(`a teacher does the day's work at a desk, with the ${tool} alone`, async ({ anotherPhone }) => {
    const desk = await anotherPhone({ atDesk: true })
    const { press, write } = handOf(desk)
    await desk.open('/pages/login/login')
    await press('我已阅读并同意')
    await write('账号或手机号', 'teacher')
    await write('请输入密码', PASSWORD)
    await press('登录')

    await press('通讯录')
    await press('进入七年级1班')
    await press('查看图片')
    await press('关闭')
    // While the picture fades, Tab stays in its viewer.
    await desk.page.getByRole('dialog', { name: '图片预览' }).waitFor({ state: 'hidden' })
    await write('输入消息', '明天请带美术工具')
    await press('发送')
    await desk.page.getByRole('log').getByText('明天请带美术工具').waitFor()
    await press('返回')

    await press('主页')
    await press('请假销假')
    await press('审批')
    await press('同意')
    await desk.sees('需要添加审批人或抄送人')
    await press('取消')
    await press('同意')
    await desk.sees('同意请假吗?')
    await press('确定')
    await desk.sees('审批成功')
    // The list is empty now. The focus moves to its message rather than to the top of the page.
    await desk.page.locator('[role="status"]:focus', { hasText: '没有请假申请' }).waitFor()
    await press('返回')
    await desk.page.waitForURL(/leave\/index/)
    await press('返回')

    await press('Keldor训练')
    await press('已提交')
    await press('点评')
    await press('优秀')
    await press('确定')
    await desk.sees('批改完成!')
  })
}

journey('the focus stays nearby when its control is gone or switched off', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  const { press } = keyboard(desk)
  const focused = (name: string) => desk.page.getByRole('button', { name }).and(desk.page.locator(':focus'))
  await comeBackAs(desk, 'student', '/pages_index/homework/homework')
  await press('去提交')
  await desk.pickFile('上传', [picture('一.svg'), picture('二.svg', 'red')])
  for (const [name, next] of [
    ['一', '打开二.svg'],
    ['二', '上传'],
  ]) {
    await press(`删除${name}.svg`)
    await desk.sees('确定删除')
    await press('确定')
    await focused(next).waitFor()
  }

  const release = await holdRequests(desk.page, '/Message/index')
  await comeBackAs(desk, 'teacher', '/pages_mine/message')
  // The number on the tab is loaded before the list.
  await desk.page.getByRole('tab', { name: /待处理 \d/ }).waitFor()
  await desk.page.getByRole('button', { name: '全部标记为已读', disabled: true }).waitFor()
  release()
  await desk.page.getByRole('article').first().waitFor()
  await press('全部标记为已读')
  await desk.sees('重置所有消息为已读')
  await press('确定')
  await desk.page.getByRole('tab', { name: '已处理' }).and(desk.page.locator(':focus')).waitFor()
})

journey('arrow keys turn the short lessons, and the focus comes along', async ({ anotherPhone }) => {
  const desk = await anotherPhone({ atDesk: true })
  await comeBackAs(desk, 'teacher', '/pages/lesson/lesson')
  const shown = desk.page.locator('.swiper-slide-active').filter({ visible: true })
  for (const [key, lesson] of [
    ['ArrowDown', '三角形内角和'],
    ['ArrowUp', '次北固山下'],
  ]) {
    await desk.page.getByText('全屏观看').filter({ visible: true }).waitFor()
    await desk.page.keyboard.press(key)
    await shown.filter({ hasText: lesson }).locator('button:focus').waitFor()
  }
  // The film only starts a moment later, and until then the button would start it.
  const focused = (name: string) => shown.getByRole('button', { name }).and(desk.page.locator(':focus'))
  await focused('暂停').waitFor()
  await desk.page.keyboard.press('Enter')
  await focused('播放').waitFor()
})

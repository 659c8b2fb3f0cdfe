/*
 * Follows parents, teachers and a guest through picture books, lessons and papers, from the
 * workbench to a single entry and back. The signed-in journeys start with `openFromWorkbench`,
 * while the guest enters through the login page. Lists that `requestsTo` returns fill up while the
 * page works, so they are set up before the steps whose requests count, and read afterwards.
 */
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { openFromWorkbench, requestsTo } from './workbench.ts'

journey('a picture book reads itself aloud until it is stopped', async ({ phone }) => {
  const { page } = phone
  const clips = requestsTo(phone, '/uploads/audio/book')
  const reports = requestsTo(phone, '/addPlay')
  const reaches = (entry: string) => page.locator('.current', { hasText: entry }).waitFor()
  // Has to come before the page opens, so that the page's timers belong to the clock that `runFor`
  // moves forward below.
  await page.clock.install()
  await openFromWorkbench(phone, 'parent', '共享资源')
  await phone.tap('校园绘本')
  await phone.tap('我们的合唱团')
  await reaches('1.第一次排练')
  await phone.tap('循环播放')
  await phone.tap('开始')
  await reaches('2.上台啦')
  // The numbering starts again at 1 with another title, so the reading has gone on to the next
  // book.
  await reaches('1.挖个小树坑')

  // Clicks the stop button from within the page when the next clip ends: on a busy machine, a tap from here would miss
  // the pause between two clips.
  await page.getByRole('button', { name: '停止' }).evaluate(
    (stop: HTMLElement) =>
      new Promise<void>((resolve) => {
        // Players created from now on click the stop button when their clip ends. The `setTimeout`
        // lets the other handlers of `ended` run first, so the click falls into the pause that
        // follows.
        window.Audio = class extends Audio {
          constructor() {
            super()
            this.addEventListener('ended', () => setTimeout(() => resolve(stop.click())), { once: true })
          }
        }
      }),
  )
  // A set, because the loop may request the same clip again.
  const heard = new Set(clips).size
  expect(heard).toBeGreaterThan(3)
  await page.clock.runFor(3000)
  await page.getByRole('button', { name: '开始', exact: true }).waitFor()
  // Three seconds on, no further clip may have been requested, and a reading that was stopped
  // mustn't have been reported as a play.
  expect([new Set(clips).size, reports.length]).toEqual([heard, 0])

  await phone.back()
  await phone.tap('诗配画')
  await phone.tap('诗里的春天')
  await phone.tap('2.春晓')
  await page.locator('.stage img[src$="campus.jpg"]').click()
  await phone.sees('音频路径不能为空')
})

journey('a parent keeps a lesson and finds it in the personal space', async ({ phone }) => {
  const filledHeart = phone.page.getByRole('button', { name: '收藏', pressed: true })
  await openFromWorkbench(phone, 'parent', '优质课堂')
  await phone.tap('数学')
  await phone.sees('集合 运算')
  // The title contains `&` and `#`, which would cut it short in an address if they weren't
  // escaped.
  await phone.tap('集合 A&B #1')
  await phone.sees('预习“A&B #1”')
  await phone.tap('收藏')
  await filledHeart.waitFor()
  await phone.back()
  await phone.back()
  await phone.tap('个人空间')
  await phone.sees('高一·数学·青禾版')
  await phone.seesNo('个人资源')
  await phone.tap('集合 A&B #1')
  await phone.page.getByRole('heading', { name: 'A&B #1', exact: true }).waitFor()
  await filledHeart.waitFor()
  phone.expectTrouble(/DISCONNECTED/)
  await phone.page.context().setOffline(true)
  // Offline the change can't be saved, so the heart has to stay filled.
  await phone.tap('收藏')
  await phone.sees(/网络/)
  expect(await filledHeart.count()).toBe(1)
})

journey('a teacher finds a paper, a featured lesson and an old plan', async ({ phone }) => {
  await openFromWorkbench(phone, 'teacher', '推荐试卷')
  await phone.sees('类型·全国·年份·七年级')
  // The order matters. Once the subject is confirmed, the label ends in 年级 instead of 七年级:
  // changing the subject has cleared the grade, and the next tap relies on that text.
  for (const name of ['学科', '语文', '确定', '类型·全国·年份·年级', '黑龙江']) await phone.tap(name)
  await phone.tap('确定')
  await phone.sees('类型·黑龙江·年份·年级')
  await phone.tap('黑龙江省七年级语文期中试卷')
  for (const [name, file] of [
    ['七年级语文期中试题', 'paper'],
    ['参考答案', 'answers'],
  ]) {
    // Listens before the tap, or a quick response could be missed.
    await Promise.all([phone.page.waitForResponse(`**/uploads/file/${file}*`), phone.tap(name)])
    await phone.page.getByLabel('第1页').locator('canvas').waitFor()
    await phone.tap('关闭')
  }
  await phone.back()

  const requests = requestsTo(phone, '/goodList')
  await phone.tap('优质课堂')
  await phone.sees('四季美景 春')
  // One request, already with the subject: loading the list first without it and then again would
  // fail here.
  expect(requests).toEqual([expect.stringContaining('subject_id=1')])
  const lastYear = await phone.page.getByText('收藏时间').innerText()
  // Takes the year from the page instead of fixing it here: of a text `A·B`, the part before the
  // first dot, A, remains.
  const year = lastYear.split('·')[0]
  await phone.tap('全部学年')
  await phone.tap(year)
  await phone.seesNo('四季美景 春')
  await phone.sees('人间真情 背影')
  // The year can also stand in a lesson's line, so the menu is found by its `aria-haspopup`.
  await phone.page.locator('[aria-haspopup]', { hasText: year }).click()
  await phone.tap('全部学年')
  await phone.sees('四季美景 春')
  await phone.back()

  await phone.tap('个人空间')
  await phone.sees('暑期阅读指导')
  for (const name of ['类型', '期中', '年份·年级·学科', '七年级', '确定']) await phone.tap(name)
  await phone.seesNo('暑期阅读指导')
  await phone.tap('收藏资源')
  await phone.tap('人间真情 背影')
  await phone.sees('课堂资源')
  await phone.tap('收藏')
  await phone.back()
  // The second tap on 收藏 took the lesson out of the favourites, so the list has to have dropped it
  // on return.
  await phone.seesNo('人间真情 背影')
  await phone.tap('个人资源')
  await phone.tap('期中试卷讲评')
  await phone.page.waitForURL(/prepare\/index/)
})

journey('lists, lessons and a picture book recover from a dead spot', async ({ phone }) => {
  // Fails only the next matching request, so the retry gets through. It has to be set right before
  // the step that sends the request, or an earlier one would use it up.
  const cut = (path: string) =>
    phone.page.route(`**/${path}*`, (route) => route.abort('internetdisconnected'), { times: 1 })
  phone.expectTrouble(/DISCONNECTED/)
  await openFromWorkbench(phone, 'teacher', '优质课堂')
  await phone.sees('四季美景 春')
  await cut('goodList')
  await phone.tap('数学')
  await phone.tap('重试')
  await cut('schoolInView')
  await phone.tap('集合 运算')
  await phone.tap('重试')
  await phone.sees('预习“集合与集合运算”')
  await phone.back()
  await phone.back()

  await cut('schoolOutList')
  await phone.tap('共享资源')
  await phone.tap('重试')
  await phone.tap('校园绘本')
  await phone.tap('我们的合唱团')
  await phone.sees('1.第一次排练')
  await cut('audio/book')
  await phone.tap('开始')
  await phone.sees(/^音频.+/)
  await phone.tap('开始')
  await phone.page.locator('.current', { hasText: '2.上台啦' }).waitFor()
})

journey('a guest finds a paper, and searches for its title with a long press', async ({ phone }) => {
  await phone.open('/pages/login/login')
  await phone.tap('游客登录')
  await phone.page.getByRole('tab', { name: '工作台' }).click()
  await phone.page.getByRole('button', { name: '英语' }).nth(1).click()
  await phone.sees('七年级英语期末试卷')
  await phone.seesNo('语文')
  await phone.page.getByRole('searchbox').click()
  await phone.longPress('内蒙古自治区七年级英语期中试卷')
  await phone.sees('搜索本标题吗？')
  await phone.tap('确定')
  await phone.seesNo('搜索本标题吗？')
  // Nothing is typed here: Enter sends the title that the long press has put into the search bar.
  await phone.page.getByRole('searchbox').press('Enter')
  await phone.seesNo('七年级英语期末试卷')
  await phone.sees('内蒙古自治区七年级英语期中试卷')
  await phone.tap('取消')
  await phone.sees('七年级英语期末试卷')
})

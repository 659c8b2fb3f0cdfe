import { expect, vi } from 'vitest'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { askAgain, holdRequests } from '../network.ts'
import { PATIENCE, type Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'

const FEED = '/pages/lesson/lesson'
const MINE = '/pages_index/lesson/mine'
const CLIP = 'service/seed/films/sun.mp4'
const FIRST = '次北固山下'
/** In ms: longer than a slide needs on a busy machine. */
const SWIPE_TIME = 8000

const slide = ({ page }: Phone) => page.locator('.swiper-slide-active').filter({ visible: true })
const star = (phone: Phone, pressed: boolean) => slide(phone).getByRole('button', { name: '收藏', pressed })
const tiles = ({ page }: Phone) => page.locator('.lesson-tile').filter({ visible: true })
const counter = ({ page }: Phone, value: number) =>
  page.getByRole('button', { name: new RegExp(`^(${value} ?关注|关注 ?${value})$`) })

async function swipeTo(phone: Phone, description: string) {
  await phone.page.locator('.swiper-slide-next').getByText(description).waitFor()
  const reached = slide(phone).getByText(description)
  const isReached = () =>
    reached.waitFor({ timeout: SWIPE_TIME }).then(
      () => true,
      () => false,
    )
  // If new slides arrive during a swipe, it has no effect, so it is repeated.
  do {
    // Waits until the slide has stopped moving.
    await slide(phone).locator('.author').click({ trial: true })
    await phone.drag(await slide(phone).locator('p').innerText(), { y: -400 })
  } while (!(await isReached()))
}

const playsPast = ({ page }: Phone, seconds: number) =>
  page.waitForFunction(
    (seconds) =>
      [...document.querySelectorAll('video')].some((video) => !video.paused && video.currentTime > seconds),
    seconds,
  )

journey('a teacher publishes a lesson once, and it goes live after its review', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', MINE)
  await phone.sees('草稿')
  await phone.tap('立即发布')
  await phone.tap('发布视频')
  await phone.sees('未上传视频')
  await phone.tap('选择视频')
  await phone.pickFile('相册中选择', CLIP)
  await phone.type('添加作品描述...', '日出的成因')
  await phone.page.getByText('语文', { exact: true }).filter({ visible: true }).click()
  await phone.tap('地理')
  await phone.tap('视频标签')
  await phone.tap('易错题')
  await phone.type('输入个性标签', '天文')
  await phone.tap('确定')
  await phone.tap('视频合集')
  await phone.tap('写作小课堂')
  await phone.type('输入合集名称', '没有确认的合集')
  await phone.tap('确定')

  school.answer('POST /Base/upload', { httpStatus: 500, body: '', times: 1 })
  phone.expectTrouble(/500/)
  await phone.tap('发布视频')
  await phone.sees('上传失败')
  await phone.doubleTap(phone.page.getByRole('button', { name: '发布视频' }))
  await phone.sees('已提交审核')
  await phone.tap('审核')
  await phone.page.locator('.qor-card', { hasText: '日出的成因' }).getByText('审核中...').waitFor()
  expect(
    school.school.lessons.lessons.filter(({ description }) => description === '日出的成因'),
  ).toMatchObject([
    {
      subject_id: 10,
      label: '天文,易错题',
      groupname: '写作小课堂',
      poster: expect.stringContaining('/screenshot/'),
    },
  ])

  await phone.tap('申诉')
  await phone.tap('确定')
  await phone.sees('申诉理由：已更改，请审核')
  school.school.clock.advance(60)
  await phone.tap('作品')
  const published = tiles(phone).filter({ hasText: '日出的成因' })
  expect(await published.innerText()).not.toContain('审核中')

  await published.click()
  await phone.tap('编辑视频')
  await phone.sees('天文')
  await phone.type('添加作品描述...', '日出与日落')
  await phone.tap('存草稿')
  await answerDialog(phone, '视频将下线', '取消')
  expect(school.school.lessons.lessons.some(({ description }) => description === '日出与日落')).toBe(false)
  await phone.tap('发布视频')
  await tiles(phone).filter({ hasText: '日出与日落' }).click()
  await phone.tap('置顶视频')
  await phone.tap('确定')
  await tiles(phone).filter({ hasText: '日出与日落' }).getByText('置顶').waitFor()
})

journey('a student keeps a lesson, finds it again and lets it go', async ({ phone }) => {
  await comeBackAs(phone, 'student', FEED)
  await star(phone, false).getByText('8').click()
  await star(phone, true).getByText('9').waitFor()
  await phone.tap('我的微课')
  await tiles(phone).filter({ hasText: FIRST }).click()
  await star(phone, true).click()
  await star(phone, false).click()
  await star(phone, true).getByText('9').waitFor()
  await phone.tap('返回')
  await phone.longPress(tiles(phone).filter({ hasText: FIRST }))
  await phone.sees('取消收藏吗?')
  await phone.tap('确定')
  await phone.seesNo(FIRST)
  await phone.tap('返回')
  await star(phone, false).getByText('8').waitFor()

  await phone.tap('菜单')
  await phone.tap('物理')
  await slide(phone).getByText('单摆').waitFor()
  const row = await phone.page.locator('.channels button').allInnerTexts()
  expect(row).toEqual(['推荐', '关注', '物理', '语文', '数学'])
  await phone.tap('菜单')
  await playsPast(phone, 0)

  phone.expectTrouble(/ERR_INTERNET_DISCONNECTED|WebSocket/)
  await phone.page.context().setOffline(true)
  await phone.page.waitForFunction(() => !navigator.onLine)
  await phone.tap('数学')
  await phone.sees('网络连接不可用')
  const former = await slide(phone).locator('p').innerText()
  await swipeTo(phone, '光的折射')
  await phone.page.keyboard.press('ArrowUp')
  await slide(phone).getByText(former).waitFor()
})

journey('a follow in the player shows on the own page, and so does its end', async ({ phone }) => {
  await comeBackAs(phone, 'leader', FEED)
  await slide(phone).locator('.author').click()
  await tiles(phone).filter({ hasText: '观沧海' }).waitFor()
  let release = () => {}
  const released = new Promise<void>((resolve) => (release = resolve))
  await phone.page.route('**/uploads/video/*', (route) => released.then(() => route.continue()))
  await tiles(phone).filter({ hasText: '观沧海' }).click()
  const starting = slide(phone).getByText('加载中...')
  await starting.waitFor()
  release()
  await starting.waitFor({ state: 'hidden' })
  await phone.tap('+ 关注')
  await slide(phone).getByText('已关注').waitFor()
  await phone.tap('返回')
  await phone.sees('被关注')
  await phone.tap('返回')
  await phone.tap('我的微课')
  await counter(phone, 1).waitFor()
  await counter(phone, 1).click()
  await phone.page.locator('.qor-cell').filter({ visible: true }).click()
  await tiles(phone).filter({ hasText: '观沧海' }).click()
  await slide(phone).getByText('已关注').click()
  await phone.sees('不再关注吗?')
  await phone.tap('确定')
  await phone.sees('+ 关注')
  await phone.back()
  await phone.sees('被关注')
  await phone.back()
  await phone.sees('还没有关注的人')
  await phone.back()
  await counter(phone, 0).waitFor()
})

journey('saving the profile waits for its picture', async ({ phone, school }) => {
  await comeBackAs(phone, 'leader', MINE)
  await phone.sees('简介：')
  await phone.tap('编辑资料')
  await phone.tap('简介')
  await phone.type('介绍一下自己', '每天一道几何题')
  await phone.tap('保存')
  await phone.sees('点击头像即可更换')
  const release = await holdRequests(phone.page, '/Base/upload')
  const uploading = phone.page.waitForRequest(/Base\/upload/)
  await phone.pickFile('点击头像即可更换', 'public/static/images/logo.png')
  await uploading
  await phone.tap('保存')
  release()
  await phone.sees('简介：每天一道几何题')
  expect(school.school.lessons.authors[1].avatar).toMatch(/^\/uploads\/\d+\//)
})

journey('a parent searches, and swipes on past the first ten results', async ({ phone }) => {
  await comeBackAs(phone, 'parent', '/pages_index/lesson/search')
  await phone.sees('勾股定理')
  await phone.type('请输入', '方法')
  // Keeps the list from loading its second page, so that the player has to ask for it.
  const release = await holdRequests(phone.page, '/Course.Lesson/index*page=2')
  const answered = phone.page.waitForResponse(/Lesson\/index/)
  await phone.page.keyboard.press('Enter')
  const { rows } = (await askAgain(phone, await answered)).data
  await phone.page
    .locator('.paging .scroller')
    .filter({ visible: true })
    .evaluate((list) => list.scrollTo(0, list.scrollHeight))
  await phone.tap(rows[8].description)
  await slide(phone).getByText(rows[8].description).waitFor()
  const further = phone.page.waitForResponse(/Lesson\/index.*total=/)
  release()
  const [eleventh] = (await askAgain(phone, await further)).data.rows
  await swipeTo(phone, rows[9].description)
  await swipeTo(phone, eleventh.description)
  await playsPast(phone, 0)
})

journey(
  'a lesson left during its first report has one record, and a broken video holds nothing up',
  async ({ phone, school }) => {
    phone.expectTrouble(/404/)
    await phone.page.route('**/triangle.webm', (route) => route.fulfill({ status: 404 }))
    const release = await holdRequests(phone.page, '/Course.LessonLook/add')
    await comeBackAs(phone, 'office', FEED)
    await phone.tap('推荐')
    await playsPast(phone, 4.5)
    await swipeTo(phone, '三角形内角和')
    await phone.sees('视频无法播放')
    release()
    const looks = () => school.school.lessons.looks.filter(({ lesson_id }) => lesson_id === 1)
    await vi.waitFor(() => expect(looks()[0]?.looktime).toBeGreaterThan(4), PATIENCE)
    expect(looks()).toHaveLength(1)
    await swipeTo(phone, '一般过去时')
    await playsPast(phone, 0)
  },
)

journey(
  'a new video sends a live lesson back to review, with the text typed during the upload',
  async ({ phone, school }) => {
    await comeBackAs(phone, 'teacher', MINE)
    const remove = async () => {
      await tiles(phone).filter({ hasText: '陋室铭' }).click()
      for (const button of ['删除视频', '确定']) await phone.tap(button)
    }
    school.answer('POST /Course.Lesson/delete', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
    await remove()
    await phone.sees('请稍后再试')
    await remove()
    await phone.seesNo('陋室铭')

    await tiles(phone).filter({ hasText: FIRST }).click()
    await phone.tap('编辑视频')
    await phone.tap('重新选择')
    await phone.sees('更换视频将重新审核')
    await phone.tap('确定')
    await phone.pickFile('相册中选择', CLIP)
    await phone.page.locator('video[src^="blob:"]').waitFor()
    // The warning is only shown the first time.
    await phone.tap('重新选择')
    await phone.pickFile('相册中选择', CLIP)
    const release = await holdRequests(phone.page, '/Base/upload')
    await phone.tap('发布视频')
    await phone.tap('视频标签')
    await phone.sees('请等待上传完成')
    await phone.type('添加作品描述...', '重新录制的一课')
    release()
    await tiles(phone).filter({ hasText: '重新录制的一课' }).getByText('审核中').waitFor()
    expect(school.school.lessons.lessons.find(({ id }) => id === 1)).toMatchObject({
      status: 0,
      description: '重新录制的一课',
    })
  },
)

journey(
  'a lesson waits for a tap where sound is refused, fills the screen and is reported',
  async ({ phone }) => {
    await phone.page.addInitScript(() => {
      const { play } = HTMLMediaElement.prototype
      HTMLMediaElement.prototype.play = () =>
        Promise.reject(new DOMException('No tap yet', 'NotAllowedError'))
      addEventListener('pointerdown', () => (HTMLMediaElement.prototype.play = play), true)
    })
    await comeBackAs(phone, 'student', FEED)
    await slide(phone).getByText(FIRST).waitFor()
    await phone.tap('播放')
    await playsPast(phone, 0)
    await phone.tap('全屏观看')
    await phone.page.waitForFunction(() => document.querySelector('video:fullscreen[controls]'))
    await phone.back()
    await phone.page.waitForFunction(() => !document.fullscreenElement)

    await phone.tap('更多')
    await phone.tap('举报')
    await phone.type('请描述您要举报的内容', '讲解有错误')
    const sent = phone.page.waitForRequest((request) => !!request.postData()?.includes('whereinfo'))
    await phone.tap('提交')
    expect((await sent).postDataJSON()).toMatchObject({
      category: 'lesson',
      whereinfo: 'table|course_lecturer#id|1',
    })
  },
)

journey('the feed forgets a member who leaves, and the next one appeals', async ({ phone }) => {
  await comeBackAs(phone, 'student', FEED)
  await star(phone, false).click()
  await star(phone, true).waitFor()
  await phone.tap('我的')
  await phone.tap('陆子墨')
  await phone.tap('退出当前账号')
  await phone.tap('确定')
  await phone.tap('未登录')
  await phone.type('账号或手机号', 'office')
  await phone.type('请输入密码', PASSWORD)
  await phone.tap('我已阅读并同意')
  await phone.page.getByRole('button', { name: '登录', exact: true }).last().click()
  await phone.page.getByPlaceholder('请输入密码').waitFor({ state: 'detached' })
  await phone.page.getByRole('tab', { name: '微课' }).click()
  await star(phone, false).getByText('9').waitFor()
  await phone.page.getByRole('tab', { name: '数学' }).waitFor()
  await phone.tap('我的微课')
  await phone.tap('因多次上传重复视频被禁闭')
  await phone.tap('确定')
  await phone.sees('申诉已提交')
  await phone.sees('审核中')
  await phone.tap('收藏')
  await phone.sees('还没有收藏')
})

journey('a student tidies the search history', async ({ phone, school }) => {
  await comeBackAs(phone, 'student', '/pages_index/lesson/search')
  await phone.sees('一般过去时')
  await phone.type('请输入', '折射')
  await phone.page.keyboard.press('Enter')
  await tiles(phone).filter({ hasText: '光的折射' }).waitFor()
  await phone.tap('清空')
  await phone.tap('展开')
  await phone.tap('删除')
  for (const name of ['折射', '古诗']) {
    await phone.tap(name)
    await phone.page.getByRole('button', { name, exact: true }).waitFor({ state: 'detached' })
  }
  expect(school.school.lessons.searches).toHaveLength(17)
  await phone.tap('清空')
  await phone.sees('没有最近在搜内容')
})

journey('the feed and an author’s page that failed to load can be tried again', async ({ phone }) => {
  const { page } = phone
  const cut = (path: string) => page.route(`**/${path}*`, (route) => route.abort('internetdisconnected'))
  const restore = () => page.unrouteAll()
  phone.expectTrouble(/DISCONNECTED/)
  await cut('Course.Lesson/index')
  await comeBackAs(phone, 'student', FEED)
  // While it starts, the app may try again by itself.
  await phone.sees('重试')
  await restore()
  await phone.tap('重试')
  await slide(phone).getByText(FIRST).waitFor()
  await page.getByRole('tab', { name: '语文' }).waitFor()
  await cut('Course.Lecturer/view')
  await slide(phone).locator('.author').click()
  await phone.sees('重试')
  await restore()
  await phone.tap('重试')
  await tiles(phone).filter({ hasText: FIRST }).waitFor()
  await phone.sees('被关注')
})

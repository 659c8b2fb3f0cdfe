import { writeFileSync } from 'node:fs'
import type { Page } from 'playwright-core'
import { seedSchool } from '../../../service/school.ts'
import { journey } from '../journey.ts'
import type { Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'

// Run by `npm run picture`, not by `npm test`.
const FILE = 'docs/screens.webp'
const SCHOOL_DAY = '2026-11-17 16:20'
const SCREEN = { width: 375, height: 760 }
const QUALITY = 80
/** A font as wide as on phones, as `system-ui` is wider on Linux. */
const FONT = ":root:root { --font: 'PingFang SC', 'Noto Sans CJK SC', sans-serif }"

const SHEET = `<!doctype html><meta name="viewport" content="width=device-width"><style>
  body { display: flex; gap: 20px; width: max-content; margin: 0; padding: 28px; background: #e4ebfe }
  img { width: 300px; border: 5px solid #1f2430; border-radius: 26px }
</style>`

/** The screens in the picture: the taps that lead there from the home page, and a text that appears with the data. */
const SCREENS = [
  { taps: [], shows: '七年级1班' },
  { taps: ['工作台'], shows: '成绩查询' },
  { taps: ['通讯录', '进入七年级1班'], shows: '今天的作文写得很认真' },
  { route: '/pages_index/leave/approval', shows: '请假原因' },
  { route: '/pages_work/score/score', taps: ['期末模拟考试'], shows: '校平均分' },
]

/** Takes pictures until two are identical, as charts and photos appear after the text. */
async function stillPicture({ page }: Phone): Promise<Buffer> {
  let former: Buffer | undefined
  for (;;) {
    const picture = await page.screenshot({ animations: 'disabled' })
    if (former?.equals(picture)) return picture
    former = picture
    await page.waitForTimeout(500)
  }
}

async function sideBySide(page: Page, pictures: Buffer[]): Promise<Buffer> {
  const images = pictures.map((picture) => `<img src="data:image/png;base64,${picture.toString('base64')}">`)
  await page.setContent(SHEET + images.join(''))
  const { width, height } = (await page.locator('body').boundingBox())!
  await page.setViewportSize({ width: Math.round(width), height: Math.floor(height) })
  const session = await page.context().newCDPSession(page)
  const { data } = await session.send('Page.captureScreenshot', { format: 'webp', quality: QUALITY })
  return Buffer.from(data, 'base64')
}

journey('a teacher’s afternoon in five screens', async ({ phone, anotherPhone, school }) => {
  const { page } = phone
  school.school = seedSchool(SCHOOL_DAY)
  await page.clock.setSystemTime(school.school.clock.now() * 1000)
  await page.setViewportSize(SCREEN)
  await signIn(phone, 'teacher')

  const pictures: Buffer[] = []
  for (const { route, taps = [], shows } of SCREENS) {
    await page.goto('about:blank')
    await phone.open(route)
    await page.addStyleTag({ content: FONT })
    for (const name of taps) await phone.tap(name)
    await phone.sees(shows)
    pictures.push(await stillPicture(phone))
  }
  writeFileSync(FILE, await sideBySide((await anotherPhone()).page, pictures))
})

/*
 * Measures the pages in a real browser instead of only looking for their texts. The first journey
 * takes a small screen with a very long school name, and compares the edges and heights of boxes.
 * The second doubles the size of the letters and has `collisions` list the texts that get in each
 * other's way. The conditions, such as the name, the screen and the scaling, have to be set before
 * the page opens.
 */
import type { Locator } from 'playwright-core'
import { expect } from 'vitest'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { signIn } from '../sign-in.ts'

const SMALL_PHONE = { width: 320, height: 568 }
const LONG_NAME = '青禾市第一实验学校教育集团滨江新区分校小学部'

/**
 * Playwright gives null for an element that isn't visible. Throwing here names the element, where
 * a comparison would fail on a missing box.
 */
async function boxOf(target: Locator) {
  const box = await target.boundingBox()
  if (!box) throw new Error(`${target} is not shown`)
  return box
}

journey(
  'on a small phone nothing is hidden or too small, and the look survives other screens',
  async ({ phone, school }) => {
    const { page } = phone
    const button = (name: string | RegExp) => page.getByRole('button', { name })
    // Every school gets the long name, so it doesn't matter which one the account belongs to.
    for (const unit of school.school.schools) unit.name = LONG_NAME
    await page.setViewportSize(SMALL_PHONE)

    await phone.open('/pages/login/login')
    const consent = await boxOf(page.getByRole('checkbox'))
    expect(consent.y + consent.height).toBeLessThanOrEqual(SMALL_PHONE.height)
    expect((await boxOf(button('教体版'))).height).toBeGreaterThanOrEqual(44)

    await signIn(phone, 'teacher')
    const name = await boxOf(page.getByRole('heading', { name: LONG_NAME }))
    // The name has to end before the scan button begins: with the button at x = 270, a name from
    // 16 to 260 passes and one to 280 fails.
    expect(name.x + name.width).toBeLessThanOrEqual((await boxOf(button('扫一扫'))).x)
    expect((await boxOf(page.locator('.tools .chip', { hasText: '班' }))).height).toBeGreaterThanOrEqual(44)

    // The message centre loads Vant's base styles, which must not change the app's font.
    const font = () => page.evaluate(() => getComputedStyle(document.body).fontFamily)
    const before = await font()
    await phone.tap('消息通知')
    await phone.sees('请假待审批')
    expect(await font()).toBe(before)
    // Focus that comes by the keyboard gets the browser's visible focus state, which a tap on a
    // button needn't bring about.
    await page.keyboard.press('Tab')
    expect(
      await page.locator('button:focus').evaluate((focused) => getComputedStyle(focused).outlineStyle),
    ).toBe('solid')
  },
)

/** Runs in the page: the texts that run into each other or off the page's sides. */
function collisions(): string[] {
  // Only the source of this function is sent to the page, so it can't use imports or constants of
  // this module.
  const walker = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
  const texts: { text: string; box: DOMRect }[] = []
  while (walker.nextNode()) {
    const node = walker.currentNode
    const owner = node.parentElement!
    // A text that is cut off ends with its element.
    if (!node.textContent?.trim() || !owner.checkVisibility() || owner.closest('[aria-hidden], nav[role]'))
      continue
    // A range gives one rectangle for each line of the text. The element's own box would also
    // cover its padding and the empty rest of a line.
    const range = document.createRange()
    range.selectNodeContents(node)
    const bounds = owner.getBoundingClientRect()
    // Text that overflows is measured in full even where it can't be seen. In an element from 20
    // to 120, a text from 20 to 200 is taken to end at 120.
    const isCut = getComputedStyle(owner).overflow === 'hidden'
    for (const { left, top, right, height } of range.getClientRects()) {
      const [start, end] = isCut
        ? [Math.max(left, bounds.left), Math.min(right, bounds.right)]
        : [left, right]
      texts.push({ text: node.textContent.trim(), box: new DOMRect(start, top, end - start, height) })
    }
  }
  // Lines are higher than their letters.
  const meet = (a: DOMRect, b: DOMRect) =>
    Math.min(a.right, b.right) - Math.max(a.left, b.left) > 4 &&
    Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > 14
  return texts.flatMap(({ text, box }, index) => [
    ...(box.left < 0 || box.right > innerWidth ? [`${text} |`] : []),
    ...texts
      .slice(index + 1)
      .flatMap((other) => (other.text !== text && meet(box, other.box) ? [`${text} × ${other.text}`] : [])),
  ])
}

journey('with letters twice as large, texts keep clear of each other', async ({ phone }) => {
  const { page } = phone
  // So high that nothing lies behind a bar.
  await page.setViewportSize({ width: 390, height: 2400 })
  // Scales texts alone, as the phone's own setting does.
  await page.addInitScript(() =>
    document.addEventListener('readystatechange', () => {
      // The script runs before the page's own, when there may be no root element to style yet. The
      // ready state changes later, and again after each load.
      document.documentElement.style.setProperty('text-size-adjust', '200%')
    }),
  )
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  await phone.sees('关于期末复习与考试安排的通知')
  // Shows that the scaling works, 15px having become 30px. Without this, an empty list of
  // collisions could come from letters of the usual size.
  expect(await page.locator('.messages b').evaluate((title) => getComputedStyle(title).fontSize)).toBe('30px')
  expect(await page.evaluate(collisions)).toEqual([])
  await phone.tap('工作台')
  await phone.sees('班级管理')
  expect(await page.evaluate(collisions)).toEqual([])

  await comeBackAs(phone, 'teacher', '/pages_index/leave/askleave')
  await phone.sees('不计请假时间')
  expect(await page.evaluate(collisions)).toEqual([])
  await phone.tap('请选择开始时间')
  const minutes = await boxOf(page.locator('.van-picker-column').last())
  expect(minutes.x + minutes.width).toBeLessThanOrEqual(page.viewportSize()!.width)
})

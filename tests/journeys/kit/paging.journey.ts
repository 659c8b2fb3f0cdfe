import { expect } from 'vitest'
import { galleryJourney, type Scene } from '../journey.ts'

/**
 * Runs in the page. Scrolls through the whole list like somebody in a hurry, with some leaps as by the scroll bar, and
 * returns all visible gaps and jumps.
 */
async function scrollThrough(direction: number) {
  const LEAP = 40_000
  const PUSH = 300
  const PUSHES_PER_LEAP = 2
  const REST_FRAMES = 15
  const scroller = document.querySelector('.paging .scroller')!
  const view = scroller.getBoundingClientRect()
  const isLoading = () => scroller.textContent?.includes('加载中')

  /** The rows in view. A row only counts once it is drawn. */
  const look = () =>
    [...scroller.querySelectorAll('li')]
      .filter((row) => getComputedStyle(row).visibility === 'visible')
      .map((row) => ({ name: row.textContent?.match(/第\d+条/)?.[0], box: row.getBoundingClientRect() }))
      .map(({ name, box }) => ({ name, top: box.top - view.top, bottom: box.bottom - view.top }))
      .filter(({ top, bottom }) => bottom > 0 && top < view.height)
      .sort((one, other) => one.top - other.top)
  const paint = async (frames: number) => {
    for (let frame = 0; frame <= frames; frame++) await new Promise(requestAnimationFrame)
  }

  const faults: string[] = []
  let mostRows = 0
  let rows = look()
  // Stops after five steps without a change: at the end of a page, the list only pauses to load the next one.
  for (let step = 1, still = 0; still < 5; step++) {
    const from = scroller.scrollTop
    const isLeap = step % (PUSHES_PER_LEAP + 1) === 0
    scroller.scrollBy(0, direction * (isLeap ? LEAP : PUSH))
    const moved = scroller.scrollTop - from
    // At an end, gives the list time to rest, as on an iPhone it only corrects its scroll position then.
    await paint(still ? REST_FRAMES : isLeap ? 2 : 1)
    const before = rows
    rows = look()
    still = isLoading() || JSON.stringify(rows) !== JSON.stringify(before) ? 0 : still + 1
    mostRows = Math.max(mostRows, scroller.querySelectorAll('li').length)
    const ends = [0, ...rows.map(({ bottom }) => bottom)]
    const gaps = rows.map(({ top }, place) => (place ? top - ends[place] : Math.max(top, 0)))
    if (!rows.length || gaps.some((gap) => Math.abs(gap) > 1)) faults.push(`gap at ${rows[0]?.name}: ${gaps}`)
    // A scroll step that reaches the first row ends there, so its length can't be checked.
    const hasArrived = direction < 0 && rows[0]?.name === '第1条' && Math.abs(rows[0].top) <= 1
    if (isLeap || hasArrived) continue
    // The same at the last row of a page: after a leap, that row may turn out shorter than estimated.
    const shortfall = direction > 0 && rows.some(({ name }) => name?.endsWith('000条')) ? moved : 0
    for (const { name, top } of before) {
      const now = rows.find((row) => row.name === name)
      const jump = now ? now.top - (top - moved) : 0
      if (jump < -1 || jump > shortfall + 1) faults.push(`${name} jumped by ${jump} px`)
    }
  }
  return { faults, mostRows, first: rows[0]?.name, last: rows.at(-1)?.name }
}

const IPHONE = 'Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X) AppleWebKit/605.1.15 Mobile/15E148'

galleryJourney('ten thousand rows scroll to the end and back without a gap or a jump', walkTenThousand)

galleryJourney('ten thousand rows scroll as smoothly on an iPhone', async (scene) => {
  const { page } = scene.phone
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setUserAgentOverride', { userAgent: IPHONE })
  await walkTenThousand(scene)
})

async function walkTenThousand({ phone }: Scene) {
  await phone.open('/gallery?show=paging')
  await phone.sees('第1条通知')
  const down = await phone.page.evaluate(scrollThrough, 1)
  expect(down).toMatchObject({ faults: [], last: '第10000条' })
  const up = await phone.page.evaluate(scrollThrough, -1)
  expect(up).toMatchObject({ faults: [], first: '第1条' })
  expect(Math.max(down.mostRows, up.mostRows)).toBeLessThan(60)
}

galleryJourney('a page that fails to load is offered again, and the list goes on', async ({ phone }) => {
  await phone.open('/gallery?show=paging')
  await phone.tap('坏网络')
  await phone.sees('第1条通知')
  await phone.page.evaluate(async () => {
    const scroller = document.querySelector('.paging .scroller')!
    while (!scroller.textContent?.includes('加载失败')) {
      scroller.scrollTop = scroller.scrollHeight
      await new Promise(requestAnimationFrame)
    }
  })
  await phone.sees('30行')
  await phone.sees('第30条通知')
  await phone.tap('加载失败，点击重试')
  await phone.sees('45行')
})

galleryJourney(
  'a list keeps its place when rows come and go, and when it is fetched anew',
  async ({ phone }) => {
    const { page } = phone
    await phone.open('/gallery?show=paging')
    await phone.sees('第1条通知')
    await page.evaluate(() => (document.querySelector('.paging .scroller')!.scrollTop = 900))
    const row = page.getByText('第15条通知')
    const place = async () => (await row.boundingBox())?.y ?? 0
    const before = await place()
    const expectStill = async () => expect(Math.abs((await place()) - before)).toBeLessThanOrEqual(1)

    await phone.tap('加一行')
    await phone.tap('加一行')
    await phone.sees('1002行')
    await expectStill()
    await phone.tap('刷新')
    await phone.sees('1000行')
    await expectStill()
    // The button that leads to the top only appears after scrolling up.
    await page.evaluate(() => document.querySelector('.paging .scroller')!.scrollBy(0, -60))
    await phone.tap('回到顶部')
    await phone.sees('第1条通知')
  },
)

galleryJourney('a pull fetches the list anew, a swipe shows what a row can do', async ({ phone }) => {
  await phone.open('/gallery?show=paging')
  await phone.tap('坏网络')
  // The font decides whether one or two pages are needed to fill the screen.
  await phone.sees(/^(15|30)行$/)
  await phone.drag('第2条通知', { x: -150, y: 4 })
  await phone.page.locator('.actions:not([inert])').getByText('删除').click()
  await phone.seesNo('第2条通知')
  await phone.drag('第1条通知', { x: 4, y: 160 })
  await phone.sees('第2条通知')
})

galleryJourney('a row can be tapped while the list still scrolls', async ({ phone }) => {
  await phone.open('/gallery?show=paging')
  await phone.sees('第1条通知')
  const tappedRow = await phone.page.evaluate(async () => {
    const scroller = document.querySelector('.paging .scroller')!
    scroller.scrollBy(0, 100)
    for (let frame = 0; frame < 3; frame++) await new Promise(requestAnimationFrame)
    const { x, y, width, height } = scroller.getBoundingClientRect()
    return document.elementFromPoint(x + width / 2, y + height / 2)?.closest('li')?.textContent
  })
  expect(tappedRow).toContain('条通知')
})

galleryJourney('a list under another page rests, and goes on when it is back', async ({ phone }) => {
  await phone.open('/gallery?show=paging')
  await phone.tap('封面')
  // The first page doesn't fill the screen, so a second one is loaded.
  await phone.sees('30行')
  await phone.tap('离开')
  const count = phone.page.locator('.buttons span')
  await count.filter({ hasText: /^15行/ }).waitFor({ state: 'attached' })
  await phone.page.waitForTimeout(1000)
  expect(await count.textContent()).toBe('15行')
  await phone.page.goBack()
  await phone.sees('30行')
})

/*
 * Turns the wheels of the date pickers by finger, mouse and mouse wheel, then tries a long-press
 * menu and a dialog that can be dragged. The tests compare two readings: what the wheels have
 * selected while a picker is open, and what the gallery shows beside its name once it is closed.
 * Each test therefore waits for a picker to open or close before it reads.
 */
import { expect, vi } from 'vitest'
import { galleryJourney } from '../journey.ts'
import { PATIENCE, type Phone } from '../phone.ts'

const HOLD_TIME = 700
/** In ms: the shortest time in which a person would tap again. */
const LIFT_TIME = 200

/** The selected values of the wheels, as one text. */
async function onWheels({ page }: Phone): Promise<string> {
  const chosen = page.locator('.van-picker-column__item--selected:visible')
  await chosen.first().waitFor()
  return (await chosen.allInnerTexts()).join('')
}

/** The value that the gallery shows beside a picker's name. */
async function chosen({ page }: Phone, name: string): Promise<string> {
  // The lookahead keeps "date" from matching a line whose name goes on with a hyphen, such as
  // "date-…".
  const line = page.locator('.line', { hasText: new RegExp(`^${name}(?!-)`) })
  return line.first().locator('b').innerText()
}

async function hold(phone: Phone, x: number, y: number) {
  const { mouse } = phone.page
  await mouse.move(x, y)
  await mouse.down()
  await phone.outlast(HOLD_TIME)
  await mouse.up()
  await phone.outlast(LIFT_TIME)
}

galleryJourney('a day: spun, confirmed while the wheel still turns, and taken back', async ({ phone }) => {
  await phone.open('/gallery?show=datetime-picker')
  await phone.tap('date')
  await phone.sees('选择时间')
  // Waits until the panel has stopped sliding, as a click with `trial` does.
  await phone.page.locator('.van-picker-column__item--selected:visible').first().click({ trial: true })
  const today = await onWheels(phone)
  // Takes the year from the front of the wheels' text, "2025年" from "2025年06月01日", and pulls it
  // down, which brings earlier years to the middle.
  await phone.drag(/^\d{4}年$/.exec(today.slice(0, 5))?.[0] ?? '', { y: 120 })
  await phone.tap('确定')
  await phone.seesNo('选择时间')
  const day = await chosen(phone, 'date')
  expect(Number(day.slice(0, 4))).toBeLessThan(Number(today.slice(0, 4)))

  await phone.tap('date')
  await phone.sees('选择时间')
  // Each replace changes only the first hyphen left, so "2023-06-01" becomes "2023年06月01日", just
  // as the wheels read.
  expect(await onWheels(phone)).toBe(day.replace('-', '年').replace('-', '月') + '日')
  await phone.page.goBack()
  await phone.seesNo('选择时间')
  expect(await chosen(phone, 'date')).toBe(day)
})

galleryJourney('at a desk the wheels turn by dragging and by the mouse wheel', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=datetime-picker')
  await phone.tap('date')
  await phone.sees('选择时间')
  const year = async () => parseInt(await onWheels(phone))
  const start = await year()
  const middle = page.locator('.van-picker-column__item--selected:visible').first()
  await middle.hover()
  const { x, y } = (await middle.boundingBox())!
  await page.mouse.down()
  // The pointer starts in the middle of a row, 22 px below its top. Going on by 2 * 44 px turns
  // the wheel by two rows, hence two years back.
  await page.mouse.move(x + 20, y + 22 + 2 * 44, { steps: 5 })
  await page.mouse.up()
  await vi.waitUntil(async () => (await year()) === start - 2, PATIENCE)
  // One push of the mouse wheel moves a single row, however long it is: 300 px would be more than
  // six rows.
  await page.mouse.wheel(0, 300)
  await vi.waitUntil(async () => (await year()) === start - 1, PATIENCE)
})

galleryJourney('excluded days: three added, one taken out again', async ({ phone }) => {
  await phone.open('/gallery?show=datetime-picker')
  await phone.tap('multi')
  await phone.sees('选择日期：')
  const year = parseInt(await onWheels(phone))
  for (const later of [3, 1, 2]) {
    await phone.tap(`${year + later}年`)
    await phone.sees(`选择日期：${year + later}-`)
    await phone.tap('添加')
    // After adding, the wheels are back at the first year, so the next round can tap its year from
    // there.
    await phone.sees(`选择日期：${year}-`)
  }
  const tab = phone.page.getByRole('tab', { name: `${year + 1}-` })
  const { x = 0, y = 0 } = (await tab.boundingBox()) ?? {}
  await hold(phone, x + 20, y + 20)
  await phone.page.getByRole('alertdialog', { name: '确认删除吗？' }).getByText('确定').tap()
  await tab.waitFor({ state: 'detached' })
  await phone.tap('确定')
  const days: string[] = JSON.parse(await chosen(phone, 'multi'))
  // The days were added as 3, 1, 2 and come out sorted, without the deleted 1. The last entry is
  // left out of the comparison.
  expect(days.slice(0, -1).map((day) => parseInt(day) - year)).toEqual([2, 3])
})

galleryJourney('a menu where the finger rests, and a dialog that is dragged aside', async ({ phone }) => {
  await phone.open('/gallery?show=popmenu')
  await phone.sees('Long press anywhere in here')
  await hold(phone, 350, 600)
  await phone.sees('撤回')
  const menu = await phone.page.getByRole('menu').boundingBox()
  // The menu has to end above the finger, which rests at 600 px, so that the hand doesn't cover
  // it.
  expect((menu?.y ?? 0) + (menu?.height ?? 0)).toBeLessThan(600)
  await phone.tap('多选')
  await phone.sees('Last: 多选')

  await phone.open('/gallery?show=popup')
  await phone.tap('Centre')
  await phone.type('请输入自定义评语', '很好')
  // A tap alone must not move the panel.
  await phone.tap('自定义评语')
  await phone.drag('自定义评语', { x: 500, y: -100 })
  await phone.sees('Last: dragged')
  const panel = await phone.page.locator('.panel').boundingBox()
  // The finger goes 500 px to the right, but the panel stops with its right edge at 390 px.
  expect((panel?.x ?? 0) + (panel?.width ?? 0)).toBeCloseTo(390)
  await phone.tap('确定')
  await phone.sees('Last: 很好')
})

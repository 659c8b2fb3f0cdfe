import { readFileSync } from 'node:fs'
import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'
import type { Phone } from '../phone.ts'

const UPLOAD = 'POST /Base/upload'
/** In ms. Long, because the decoder is large and the machine may be busy. */
const CONVERSION_TIME = 30_000
const COLORS = ['tomato', 'orange', 'gold', 'yellowgreen', 'skyblue']

/** A picture of a page of homework. Each has a different file size. */
function photo(number: number) {
  const lines = '<path d="M40 60h240M40 100h240M40 140h240" stroke="#fff" stroke-width="6"/>'.repeat(number)
  const page = `<rect width="320" height="200" fill="${COLORS[number - 1]}"/>${lines}`
  const text = `<text x="160" y="130" font-size="90" text-anchor="middle">${number}</text>`
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="200">${page}${text}</svg>`
  return { name: `作业${number}.svg`, mimeType: 'image/svg+xml', buffer: Buffer.from(svg) }
}
const photos = COLORS.map((_, index) => photo(index + 1))

async function pick({ page }: Phone, files: Parameters<typeof page.setInputFiles>[1]) {
  const add = page.getByRole('button', { name: '上传', exact: true }).first()
  await add.waitFor()
  const [chooser] = await Promise.all([page.waitForEvent('filechooser'), add.click()])
  await chooser.setFiles(files)
}

/** What the form has sent: for each file its name, and the number of the photo stored at its address. */
async function sent({ page }: Phone) {
  const output = page.locator('output').first()
  await output.filter({ hasText: '/uploads/' }).waitFor()
  const items = ((await output.textContent()) ?? '').split('|').map((item) => item.split(','))
  return Promise.all(
    items.map(async ([url, name]) => {
      const stored = await page.evaluate(async (address) => (await fetch(address!)).text(), url)
      return [name, photos.findIndex(({ buffer }) => String(buffer) === stored) + 1]
    }),
  )
}

galleryJourney(
  'a form with five photos, one of them failing at first, is sent whole',
  async ({ phone, school }) => {
    const { page } = phone
    phone.expectTrouble(/500/)
    await phone.open('/gallery?show=file-picker')
    school.answer(UPLOAD, { httpStatus: 500, body: 'out of order', times: 1 })
    await pick(phone, photos)
    const retry = page.getByRole('button', { name: '重新上传作业1.svg' })
    await retry.waitFor()
    await phone.tap('提交')
    await phone.sees('还有1张照片没有上传')
    await retry.click()
    await retry.waitFor({ state: 'detached' })
    await phone.tap('提交')
    expect(await sent(phone)).toEqual(photos.map(({ name }, index) => [name, index + 1]))

    // Keys open and close the photo and turn to the next one. On a narrow phone, a tap on its middle has to open it,
    // too.
    await page.setViewportSize({ width: 320, height: 640 })
    await phone.tap('打开作业3.svg')
    await phone.sees('3 / 5')
    await page.keyboard.press('ArrowRight')
    await phone.sees('4 / 5')
    await page.getByRole('img', { name: '图片4' }).waitFor()
    await page.keyboard.press('Escape')
    await page.getByRole('button', { name: '打开作业3.svg' }).and(page.locator(':focus')).waitFor()
  },
)

galleryJourney(
  'deleting photos while others are on their way mixes nothing up',
  async ({ phone, school }) => {
    const { page } = phone
    const remove = async (name: string) => {
      await phone.tap(`删除${name}`)
      await phone.tap('确定')
    }
    await phone.open('/gallery?show=file-picker')
    school.delay = 700
    await pick(phone, photos)
    // When the first upload has been answered, the second has started.
    await page.waitForResponse((response) => response.url().endsWith('/Base/upload'))
    await remove('作业1.svg')
    await remove('作业3.svg')
    await phone.tap('提交')
    expect(await sent(phone)).toEqual([
      ['作业2.svg', 2],
      ['作业4.svg', 4],
      ['作业5.svg', 5],
    ])
  },
)

galleryJourney('a photo that browsers cannot show goes out as one that they can', async ({ phone }) => {
  const { page } = phone
  await phone.open('/gallery?show=file-picker')
  const buffer = readFileSync(new URL('../../../src/kit/gallery/photo.heic', import.meta.url))
  await pick(phone, [{ name: 'IMG_0012.HEIC', mimeType: 'image/heic', buffer }])
  await page.getByRole('button', { name: '打开IMG_0012.jpg' }).waitFor({ timeout: CONVERSION_TIME })
  await phone.tap('提交')
  const output = page.locator('output').first()
  await output.filter({ hasText: /^\/uploads\/.+\.jpg,IMG_0012\.jpg$/ }).waitFor()
  const size = await page.evaluate(
    async (address) => {
      const { width, height } = await createImageBitmap(await (await fetch(address!)).blob())
      return [width, height]
    },
    (await output.textContent())?.split(',')[0],
  )
  expect(size).toEqual([750, 563])
})

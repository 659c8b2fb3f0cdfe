/*
 * Takes newer JavaScript features away from the engine, or makes it claim to be too old, and
 * checks what the user then gets. `makeOld` works through an init script and a route, so it has to
 * run before the phone loads its first page. `standInsOf` reads afterwards what the page has
 * fetched. The last journey ages nothing, but replaces a database method in the same way, before
 * the app's own code can use it.
 */
import { expect } from 'vitest'
import { SAMPLES } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'

const UPDATE = '系统版本过低，请更新手机系统或浏览器后再打开。'

/** Runs in the page and its workers. Removes the features that iOS 15.0 or Chromium 92 lack. */
function ageEngine() {
  // Pairs an owner with the names to delete from it, separated by spaces. Workers have no
  // `HTMLElement`, so `?.` leaves the last owner undefined there instead of throwing.
  const lacking: [object | undefined, string][] = [
    [Array.prototype, 'at findLast findLastIndex with toSpliced toSorted toReversed'],
    [Object.getPrototypeOf(Uint8Array.prototype), 'at findLast findLastIndex with toSorted toReversed'],
    [String.prototype, 'at'],
    [Object, 'hasOwn groupBy'],
    [Promise, 'withResolvers try'],
    [AbortSignal, 'timeout any'],
    [AbortSignal.prototype, 'throwIfAborted'],
    [globalThis, 'structuredClone'],
    [globalThis.HTMLElement?.prototype, 'inert'],
  ]
  // An undefined owner becomes an empty object, from which nothing can be deleted.
  // `Reflect.deleteProperty` returns false for a missing or fixed property, where `delete` could
  // throw.
  for (const [owner = {}, names] of lacking) {
    for (const name of names.split(' ')) Reflect.deleteProperty(owner, name)
  }
}

/**
 * Init scripts don't reach workers, so the source text of `ageEngine` is also put in front of
 * their script. It therefore has to stay self-contained: a variable or an import from outside its
 * body would be undefined there.
 */
async function makeOld({ page }: Phone) {
  await page.addInitScript(ageEngine)
  await page.route(/-worker-.*\.js/, async (route) => {
    const response = await route.fetch()
    await route.fulfill({ response, body: `(${ageEngine})();${await response.text()}` })
  })
}

/**
 * The browser keeps this list per document, so a reload starts the count afresh.
 */
const standInsOf = ({ page }: Phone) =>
  page.evaluate(
    () => performance.getEntriesByType('resource').filter(({ name }) => name.includes('stand-ins')).length,
  )

journey(
  'an old phone signs in and reports a fault, with stand-ins that a new one never loads',
  async ({ phone, anotherPhone }) => {
    await makeOld(phone)
    await signIn(phone, 'student')
    await phone.open('/pages_work/repair/repair')
    await phone.tap('我要报修')
    await phone.tap('教学设备')
    // The list below the form can't be reached with the keyboard or a screen reader.
    const covered = phone.page.locator('.page[inert][aria-hidden=true] button', { hasText: '我要报修' })
    // `getAttribute` waits for a match, so this also proves that the covered page carries both
    // attributes. As the `inert` property is deleted, merely assigning it would leave no
    // attribute.
    expect(await covered.getAttribute('tabindex')).toBe('-1')
    await phone.type('请输入报修地点', '实验楼201')
    await phone.type('内容', '讲台的插座没电')
    await phone.tap('提交')
    await phone.sees('报修地点:实验楼201')
    // A search by role skips what is hidden from screen readers, so this passes once the list is
    // exposed again.
    await phone.page.getByRole('button', { name: '我要报修' }).waitFor()

    const modern = await anotherPhone()
    await comeBackAs(modern, 'teacher', '')
    await modern.sees('主页')
    expect([await standInsOf(phone), await standInsOf(modern)]).toEqual([1, 0])
  },
)

journey('an old phone draws a PDF, which a worker reads', async ({ phone }) => {
  await makeOld(phone)
  await comeBackAs(phone, 'teacher', `/pages_study/incourse/pdfviewer?url=${SAMPLES.pdf}`)
  // Four entries make a pixel: red, green, blue, alpha. The third pixel has its red at index 8 and
  // its alpha at 11. An untouched canvas is all zeros, which looks dark, so the alpha has to be
  // 255 too. Without a canvas or a width the array is empty, and the check is repeated.
  await phone.page.waitForFunction(() => {
    const sheet = document.querySelector('canvas')
    const pixels = sheet?.width
      ? sheet.getContext('2d')?.getImageData(0, 0, sheet.width, sheet.height).data
      : []
    return pixels?.some((red, index) => index % 4 === 0 && red < 128 && pixels[index + 3] === 255)
  })
})

journey('an old phone that loses its stand-ins is offered another try', async ({ phone }) => {
  await makeOld(phone)
  // Without the stand-ins for missing features, the app fails to start.
  phone.expectTrouble(/ERR_FAILED|is not a function/)
  // Aborts a single request, so the file arrives when the app tries again.
  await phone.page.route(/assets\/stand-ins-/, (route) => route.abort(), { times: 1 })
  await phone.open()
  await phone.page.waitForLoadState('networkidle')
  await phone.tap('重试')
  await phone.page.getByRole('tab', { name: '主页', selected: true }).waitFor()
})

journey('a phone that is too old is asked for an update', async ({ anotherPhone }) => {
  const engines = [
    `Object.defineProperty(navigator, 'userAgent', { value: 'Android 9; wv Chrome/91.0.4472.114' })`,
    `Object.defineProperty(navigator, 'userAgent', { value: 'iPhone OS 14_8' }); CSS.supports = () => false`,
  ]
  for (const engine of engines) {
    const phone = await anotherPhone()
    await phone.page.addInitScript(engine)
    // Returns once the server has answered, without waiting for the page to finish loading.
    await phone.page.goto(await phone.address(), { waitUntil: 'commit' })
    await phone.sees(UPDATE)
    expect(await phone.page.locator('#app, script[src]').count()).toBe(0)
  }
})

journey(
  'a private session, whose database takes no blob, keeps files through a reload',
  async ({ phone }) => {
    const { page } = phone
    await page.addInitScript(() => {
      const { put } = IDBObjectStore.prototype
      // Lets the write succeed and then aborts its transaction, which rolls the record back.
      // Values without a blob in `blob` are stored as usual.
      IDBObjectStore.prototype.put = function (value, key) {
        const request = put.call(this, value, key)
        if (value.blob instanceof Blob) request.onsuccess = () => this.transaction.abort()
        return request
      }
    })
    await phone.open()
    await page.waitForFunction(() => '$fn' in globalThis)
    const path = await page.evaluate(async () => {
      // A blob URL ends with its document, so after the reload the file can only come from what
      // was saved.
      const temporary = $fn.file.blobToBlobURL(new Blob(['第三单元']))
      return (await $fn.uniapi.saveFile(temporary, '/uploads/plan.txt', true)).savedFilePath
    })
    await page.reload()
    await page.waitForFunction(() => '$fn' in globalThis)
    const facts = await page.evaluate((path) => $fn.uniapi.getFileInfo(path), path)
    // Four Chinese characters take three bytes each in UTF-8, which makes 12.
    expect(facts).toMatchObject({ name: 'plan.txt', size: 12 })
  },
)

import { onPhone } from './app.ts'
import type { Figure } from './figure.ts'

const FILES = 2000

/** How many rows of a long file list are in the document, at the start of the list and at its end. */
export default function fileList(): Promise<Figure[]> {
  return onPhone(async (page, address) => {
    await page.goto(address)
    await page.getByRole('tab', { name: '主页' }).waitFor()
    await page.evaluate(storeFiles, FILES)
    await page.reload()
    await page.getByRole('tab', { name: '主页' }).waitFor()
    // Opens the page without the check for a sign-in. Passed as text, because the module has to be imported in the
    // page.
    await page.evaluate(
      `import('/src/lib/uniapi.ts').then(({ go }) => go('/pages_tool/filelist', 'navigateTo', {}, 0, false))`,
    )
    const rows = page.locator('[data-index] .qor-cell')
    await rows.first().waitFor()
    const atStart = await rows.count()
    await page
      .locator('.paging .scroller', { has: rows })
      .evaluate((box) => (box.scrollTop = box.scrollHeight))
    await page.locator(`[data-index="${FILES - 1}"]`).waitFor({ state: 'attached' })
    const value = Math.max(atStart, await rows.count())
    return [{ what: 'Rows in the document for 2,000 files', value, unit: '×', budget: 99 }]
  })
}

/** Runs in the page. Writes all files in one transaction: the app would read its whole database for each of them. */
function storeFiles(count: number): Promise<unknown> {
  return new Promise((resolve) => {
    const opening = indexedDB.open('files', 1)
    opening.onupgradeneeded = () => opening.result.createObjectStore('files')
    opening.onsuccess = () => {
      const table = opening.result.transaction('files', 'readwrite').objectStore('files')
      const file = { blob: new Blob(['x']), time: Date.now() }
      table.put({ time: file.time }, '_downloads/download')
      for (let n = 0; n < count; n++) table.put(file, `_downloads/download/讲义${n}.txt`)
      table.transaction.oncomplete = () => resolve(count)
    }
  })
}

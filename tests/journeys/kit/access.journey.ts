import { readdirSync } from 'node:fs'
import { expect } from 'vitest'
import { accessFaults } from '../axe.ts'
import { galleryJourney } from '../journey.ts'

const DEMOS = readdirSync('src/kit/gallery')
  .filter((file) => /^[a-z].*\.vue$/.test(file) && file !== 'index.vue')
  .map((file) => file.replace('.vue', ''))

/** Runs in the page. Finds buttons that can't be reached with the Tab key. */
function findUnreachable() {
  const unreachable = [...document.querySelectorAll('[role="button"]:not(button, [tabindex])')]
  return unreachable.map(({ outerHTML }) => `no tabindex: ${outerHTML}`)
}

galleryJourney('no control of the gallery shuts out a screen reader or a keyboard', async ({ phone }) => {
  const { page } = phone
  // Some demos try to load files that don't exist, to show how that looks.
  phone.expectTrouble(/404|failed|Failed to load/)
  await phone.open('/gallery')
  // Waits for the start of the app, as it would miss an earlier change of the address.
  await page.locator('.gallery').waitFor()
  const faults: string[] = []
  for (const demo of DEMOS) {
    await phone.open(`/gallery?show=${demo}`)
    await page.getByRole('heading', { name: demo, exact: true, level: 1 }).waitFor()
    await page.locator('.gallery:not([inert] *) > *').first().waitFor({ state: 'attached' })
    const found = [...(await accessFaults(page, ['critical'])), ...(await page.evaluate(findUnreachable))]
    faults.push(...found.map((fault) => `${demo}: ${fault}`))
  }
  expect(faults.join('\n')).toBe('')
})

galleryJourney('a chooser is large enough for a finger, and opens by Enter', async ({ phone }) => {
  await phone.open('/gallery?show=action-sheet')
  const chooser = phone.page.locator('.chooser').first()
  expect((await chooser.boundingBox())?.height).toBeGreaterThanOrEqual(44)
  await chooser.press('Enter')
  await phone.sees('取消')
})

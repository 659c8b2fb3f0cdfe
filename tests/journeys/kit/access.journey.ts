import { readdirSync } from 'node:fs'
import axe from 'axe-core'
import { expect } from 'vitest'
import { galleryJourney } from '../journey.ts'

declare global {
  interface Window {
    axe: typeof axe
  }
}

const DEMOS = readdirSync('src/kit/gallery')
  .filter((file) => /^[a-z].*\.vue$/.test(file) && file !== 'index.vue')
  .map((file) => file.replace('.vue', ''))

/** Runs in the page: axe's critical faults, and the buttons that Tab doesn't reach. */
async function findFaults() {
  const { violations } = await window.axe.run({
    resultTypes: ['violations'],
    rules: { 'color-contrast': { enabled: false } },
  })
  const critical = violations
    .filter(({ impact }) => impact === 'critical')
    .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
  const unreachable = [...document.querySelectorAll('[role="button"]:not(button, [tabindex])')]
  return [...critical, ...unreachable.map(({ outerHTML }) => `no tabindex: ${outerHTML}`)]
}

galleryJourney('no control of the gallery shuts out a screen reader or a keyboard', async ({ phone }) => {
  const { page } = phone
  // Some demos show on purpose what a missing file looks like.
  phone.expectTrouble(/404|failed|Failed to load/)
  await phone.open('/gallery')
  // The app must have started before its address changes.
  await page.locator('.gallery').waitFor()
  await page.evaluate(axe.source)
  const faults: string[] = []
  for (const demo of DEMOS) {
    await phone.open(`/gallery?show=${demo}`)
    await page.getByRole('heading', { name: demo, exact: true, level: 1 }).waitFor()
    await page.locator('.gallery:not([inert] *) > *').first().waitFor({ state: 'attached' })
    faults.push(...(await page.evaluate(findFaults)).map((fault) => `${demo}: ${fault}`))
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

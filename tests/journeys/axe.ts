import axe, { type RunOptions } from 'axe-core'
import type { Page } from 'playwright-core'

declare global {
  interface Window {
    axe?: typeof axe
  }
}

/** Many colours are given, and a name may say more than what is written on the control. */
const LEFT_OUT = ['color-contrast', 'label-content-name-mismatch']

/** What shuts out a screen reader or a keyboard on the page that is shown: axe's faults of that weight. */
export async function accessFaults(page: Page, weights: string[]): Promise<string[]> {
  if (!(await page.evaluate(() => Boolean(window.axe)))) await page.evaluate(axe.source)
  const rules = Object.fromEntries(LEFT_OUT.map((rule) => [rule, { enabled: false }]))
  const run = async ([rules, weights]: [RunOptions['rules'], string[]]) => {
    const { violations } = await window.axe!.run({ resultTypes: ['violations'], rules })
    return violations
      .filter(({ impact }) => impact && weights.includes(impact))
      .flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`))
  }
  return page.evaluate(run, [rules, weights] as [RunOptions['rules'], string[]])
}

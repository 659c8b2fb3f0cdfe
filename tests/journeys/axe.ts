import axe, { type RunOptions } from 'axe-core'
import type { Page } from 'playwright-core'

declare global {
  interface Window {
    axe?: typeof axe
  }
}

/** Rules that aren't checked: many colours are prescribed, and a control's name may say more than its visible text. */
const LEFT_OUT = ['color-contrast', 'label-content-name-mismatch']

/**
 * Checks the page for faults that shut out people with a screen reader or only a keyboard. `weights` are axe's impacts,
 * such as "critical".
 */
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

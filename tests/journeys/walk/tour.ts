import type { Locator } from 'playwright-core'
import type { SchoolService } from '../../../service/core/service.ts'
import type { Phone } from '../phone.ts'
import { Walker } from './walker.ts'

const { PICTURES } = process.env
const CLOSING_TIME = 3000

/** Follows taps to the screens behind them and comes back; `faults` tells what was wrong there. */
export class Tour {
  readonly faults: string[] = []
  /** The page on top. */
  readonly top: Locator
  readonly walker: Walker
  private place = '主页'
  private pictures = 0

  constructor(
    readonly phone: Phone,
    private readonly account: string,
    school: SchoolService,
  ) {
    this.top = phone.page.locator('.host > .page:not([inert])')
    this.walker = new Walker(phone)
    // Asked there, since a refusal comes with HTTP 200, and the browser doesn't keep every answer's body.
    school.onRefusal = (path, { msg }) => this.faults.push(`${this.place}: ${path} answered "${msg}"`)
  }

  /** `tap` must open a page over the present one; `explore` goes on from there. */
  async follow(name: string, tap: () => Promise<void>, explore?: () => Promise<void>) {
    const { page } = this.phone
    const origin = await this.top.elementHandle()
    const isCovered = () => origin!.evaluate((element) => element.hasAttribute('inert'))
    this.place = name
    const faults = await this.walker.reach(name, async () => {
      await tap()
      await page.waitForFunction((element) => element!.hasAttribute('inert'), origin)
    })
    this.faults.push(...faults)
    if (PICTURES) await this.takePicture(name)
    if (!(await isCovered())) return void this.faults.push(`${name}: no screen stays open`)
    await explore?.()
    while (await isCovered()) {
      const cover = await this.top.elementHandle()
      await this.phone.back()
      // A slow machine closes the page late, and one back key more would leave the app. An open dialog takes its own.
      await cover?.waitForElementState('hidden', { timeout: CLOSING_TIME }).catch(() => {})
      await this.walker.settle()
    }
    // The closed page stays in the document while it slides out.
    await this.top.nth(1).waitFor({ state: 'detached' })
  }

  /** Follows each of these controls; `choose` answers what a tap asks before the page opens. */
  async followAll(controls: Locator, choose?: () => Promise<void>) {
    for (const control of await controls.all()) {
      const name = (await control.getAttribute('aria-label')) ?? (await control.innerText())
      await this.follow(name.replaceAll(/\s+/g, ' ').trim(), async () => {
        await control.click()
        await choose?.()
      })
    }
  }

  private async takePicture(name: string) {
    const file = `${this.account}.${++this.pictures + 100}.${name.replaceAll(/[^\p{L}-]+/gu, '').slice(0, 12)}`
    await this.phone.page.screenshot({
      path: `${PICTURES}/${file}.png`,
      animations: 'disabled',
      scale: 'css',
    })
  }
}

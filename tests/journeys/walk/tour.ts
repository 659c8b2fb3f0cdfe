import type { Locator } from 'playwright-core'
import type { SchoolService } from '../../../service/core/service.ts'
import type { Phone } from '../phone.ts'
import { Walker } from './walker.ts'

const { PICTURES } = process.env
const CLOSING_TIME = 3000

/** Taps controls, checks the screens they open, and comes back. `faults` collects what was wrong. */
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
    // Collected at the service, as refusals have the HTTP status 200, and the browser doesn't keep every reply.
    school.onRefusal = (path, { msg }) => this.faults.push(`${this.place}: ${path} answered "${msg}"`)
  }

  /**
   * Checks the page that `tap` opens, runs `explore` on it, and goes back. `tap` has to open it on top of the present
   * page.
   */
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
      // Waits until the page has closed, as pressing back once more would leave the app. If a dialog was open, only
      // that has closed.
      await cover?.waitForElementState('hidden', { timeout: CLOSING_TIME }).catch(() => {})
      await this.walker.settle()
    }
    // While the closed page slides out, it is still in the document.
    await this.top.nth(1).waitFor({ state: 'detached' })
  }

  /** Follows each of these controls. `choose` answers questions that come before the page opens. */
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

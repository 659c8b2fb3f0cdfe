import { errors, type FileChooser, type Locator, type Page, type Request } from 'playwright-core'
import { vi } from 'vitest'
import { NEVER_EMPTY, REQUEST_FIELDS } from '../../service/request-fields.ts'
import type { Edition } from './builds.ts'
import type { Site } from './site.ts'

/** In ms. Long, as the machine may be slow or busy. */
export const PATIENCE = 30_000
/** A drag sends several touch events, as a real finger does. */
const DRAG_STEPS = 10
const PRESS_TIME = 600
/** In ms. How long a control that was found may take until it can be tapped. */
const TAP_TIME = 10_000
/** In ms. After a long press, the app ignores clicks for a shorter time than this. */
const LIFT_TIME = 150
const CONTROLS = ['button', 'tab', 'link', 'menuitem', 'option', 'checkbox', 'radio', 'switch'] as const

/** A phone in a person's hand. Controls are found by their visible text, as people find them. */
export class Phone {
  /** what the console said and which requests failed */
  readonly diary: string[] = []
  private readonly troubles: string[] = []
  private readonly expected: RegExp[] = []

  constructor(
    readonly page: Page,
    private readonly site: Site,
    /** the edition of the app that `open` starts */
    public edition: Edition,
  ) {
    page.setDefaultTimeout(PATIENCE)
    // Like people, every step but `sees` waits until a page has opened or closed: before, both are in the document.
    void page.addLocatorHandler(this.turning, async () => {})
    // If the app is just going back, a reload would lose the pages below: the browser drops what their entry holds.
    const reload = page.reload.bind(page)
    page.reload = async (options) => {
      await page.waitForFunction(() => !('isMoving' in history && history.isMoving))
      return reload(options)
    }
    page.on('console', (message) => {
      const line = `${message.type()}: ${message.text()} (${withoutQuery(message.location().url)})`
      if (message.type() === 'error') this.note(line)
      else this.diary.push(line)
    })
    page.on('pageerror', (error) => this.note(`error: ${error.stack ?? error.message}`))
    page.on('requestfailed', (request) => {
      const reason = request.failure()?.errorText ?? ''
      // Requests that are cancelled because their page closes are no fault.
      if (reason !== 'net::ERR_ABORTED') this.note(`failed: ${withoutQuery(request.url())} ${reason}`)
    })
    page.on('request', (request) => {
      for (const lack of lacksOf(request)) this.note(lack)
    })
    page.on('response', (response) => {
      if (response.status() >= 400) this.note(`${response.status()}: ${withoutQuery(response.url())}`)
    })
  }

  /** Visible while the app opens or closes a page. */
  get turning() {
    return this.page.locator('.host.moving, .host > .progress').first()
  }

  /** Opens the app at its start page or at a route such as "/pages/mine/mine". */
  async open(route = '') {
    const address = await this.address()
    await this.page.goto(route ? `${address}#${route}` : address)
  }

  /** The address at which this edition of the app and the school's service are served. */
  address(): Promise<string> {
    return this.site.addressOf(this.edition)
  }

  /** Opens a second tab in the same browser. */
  async anotherTab(): Promise<Phone> {
    return new Phone(await this.page.context().newPage(), this.site, this.edition)
  }

  /** Presses the phone's back key. */
  async back() {
    await this.turning.waitFor({ state: 'hidden' })
    await this.page.goBack()
  }

  async tap(name: string) {
    const deadline = Date.now() + PATIENCE
    for (;;) {
      const control = await this.find(name)
      try {
        return await tapOn(control, TAP_TIME)
      } catch (error) {
        // It may have been found on a page that was just being left, so it looks again.
        if (!(error instanceof errors.TimeoutError) || Date.now() > deadline) throw error
      }
    }
  }

  /** Presses long on a control, a text or an element. */
  async longPress(target: string | Locator) {
    const element = typeof target === 'string' ? await this.find(target) : target
    // Waits until the element is in view, has stopped moving and isn't covered.
    await element.click({ trial: true })
    const { start, touch } = await this.finger(element)
    await touch('touchStart', start)
    await this.outlast(PRESS_TIME)
    await touch('touchEnd')
    await this.outlast(LIFT_TIME)
  }

  /** Waits for that many ms by the page's own timers: even on a busy machine, the app's shorter ones then end first. */
  async outlast(ms: number) {
    await this.page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), ms)
  }

  /** Taps the control that opens the file chooser, and selects files: paths, or names with contents. */
  async pickFile(control: string, files: Parameters<FileChooser['setFiles']>[0]) {
    const [chooser] = await Promise.all([this.page.waitForEvent('filechooser'), this.tap(control)])
    await chooser.setFiles(files)
  }

  /** Drags from a text or an element by that many px. */
  async drag(target: string | Locator, { x = 0, y = 0 }) {
    const element = typeof target === 'string' ? visible(this.page.getByText(target)).first() : target
    const { start, touch } = await this.finger(element)
    await touch('touchStart', start)
    for (let step = 1; step <= DRAG_STEPS; step++) {
      const part = step / DRAG_STEPS
      await touch('touchMove', { x: start.x + x * part, y: start.y + y * part })
    }
    await touch('touchEnd')
  }

  /** Taps twice. The events are sent together, as on a busy machine they could otherwise count as two single taps. */
  async doubleTap(target: Locator) {
    await target.click({ trial: true })
    const { start, touch } = await this.finger(target)
    const tap = () => [touch('touchStart', start), touch('touchEnd')]
    await Promise.all([...tap(), ...tap()])
  }

  /** Types into the field with that label or placeholder. */
  async type(field: string, text: string) {
    // Only fields, as a button in an editor's toolbar may have the same name.
    const fields = this.page.locator('input, textarea, [contenteditable=true]').and(this.inReach)
    await visible(this.page.getByLabel(field).or(this.page.getByPlaceholder(field)).and(fields))
      .first()
      .fill(text)
  }

  /** Doesn't wait for a page that opens or closes, as `waitFor` would: a toast could be gone by then. */
  async sees(text: string | RegExp) {
    const sought = visible(this.page.getByText(text)).first()
    await vi.waitFor(async () => {
      if (!(await sought.isVisible())) throw new Error(`There is no "${text}" to be seen`)
    }, PATIENCE)
  }

  async seesNo(text: string | RegExp) {
    await visible(this.page.getByText(text)).first().waitFor({ state: 'hidden' })
  }

  /** Declares an error as expected, such as a request that fails offline. All others fail the journey. */
  expectTrouble(pattern: RegExp) {
    this.expected.push(pattern)
  }

  unexpectedTroubles(): string[] {
    return this.troubles.filter((trouble) => !this.expected.some((pattern) => pattern.test(trouble)))
  }

  /**
   * Leaves out a page that is being covered, buttons behind a row, which only appear after a swipe, and busy ones, which
   * ignore taps.
   */
  private get inReach(): Locator {
    return this.page.locator(':not([inert], [inert] *, [aria-busy=true])')
  }

  /** Prepares touch events at the centre of an element. */
  private async finger(target: Locator) {
    const box = await target.boundingBox()
    if (!box) throw new Error(`${target} is nowhere to be touched`)
    const start = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    const session = await this.page.context().newCDPSession(this.page)
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: (typeof start)[]) =>
      session.send('Input.dispatchTouchEvent', { type, touchPoints })
    return { start, touch }
  }

  /**
   * Finds a control with exactly that name, otherwise that text, otherwise a control whose name contains it, for
   * example with a badge.
   */
  private async find(name: string): Promise<Locator> {
    const controls = (exact: boolean) =>
      CONTROLS.map((role) => this.page.getByRole(role, { name, exact })).reduce((all, some) => all.or(some))
    const choices = [controls(true), this.page.getByText(name, { exact: true }), controls(false)].map(
      (some) => visible(some).and(this.inReach),
    )
    const any = choices.reduce((all, some) => all.or(some)).first()
    for (;;) {
      await any.waitFor()
      for (const choice of choices) if (await choice.count()) return choice.first()
      // The element was replaced between the two checks, so it looks again.
    }
  }

  private note(trouble: string) {
    this.diary.push(trouble)
    this.troubles.push(trouble)
  }
}

/**
 * Taps a control that may be in a long list. Rows still move a little after scrolling, so a click that scrolls by itself
 * can begin on the button and end beside it.
 */
export async function tapOn(control: Locator, timeout = PATIENCE) {
  // If the element is just being replaced, only the click waits for the new one.
  await control.scrollIntoViewIfNeeded({ timeout }).catch(() => undefined)
  await control.click({ timeout })
}

/** What a school's service needs, but doesn't find in a request. */
function lacksOf(request: Request): string[] {
  const operation = `${request.method()} ${new URL(request.url()).pathname.replace(/^\/api/, '')}`
  const fields = REQUEST_FIELDS[operation]
  if (!fields) return []
  const sent = request.postDataJSON() ?? {}
  const needsValue = NEVER_EMPTY.split(' ')
  return fields
    .trim()
    .split(/\s+/)
    .filter((name) => sent[name] === undefined || (needsValue.includes(name) && !sent[name]))
    .map((name) => `${operation} was sent without ${name}`)
}

/** Leaves out the pages below the open one, which stay in the document. */
function visible(locator: Locator): Locator {
  return locator.filter({ visible: true })
}

function withoutQuery(url: string): string {
  return url.split('?')[0] ?? url
}

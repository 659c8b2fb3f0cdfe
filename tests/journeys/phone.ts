import type { FileChooser, Locator, Page } from 'playwright-core'
import type { Edition } from './builds.ts'
import type { Site } from './site.ts'

/** Far more than a person has: the machine may be small, or busy. */
export const PATIENCE = 30_000
/** A finger draws a line, it doesn't leap. */
const DRAG_STEPS = 10
const PRESS_TIME = 600
/** Longer than the app swallows clicks after a long press; no person taps again sooner. */
const LIFT_TIME = 150
const CONTROLS = ['button', 'tab', 'link', 'menuitem', 'option', 'checkbox', 'radio', 'switch'] as const

/** A phone in somebody's hand: it finds things as a person does, by what is written on them. */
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
    page.on('console', (message) => {
      const line = `${message.type()}: ${message.text()} (${withoutQuery(message.location().url)})`
      if (message.type() === 'error') this.note(line)
      else this.diary.push(line)
    })
    page.on('pageerror', (error) => this.note(`error: ${error.stack ?? error.message}`))
    page.on('requestfailed', (request) => {
      const reason = request.failure()?.errorText ?? ''
      // A page that closes takes its requests along.
      if (reason !== 'net::ERR_ABORTED') this.note(`failed: ${withoutQuery(request.url())} ${reason}`)
    })
    page.on('response', (response) => {
      if (response.status() >= 400) this.note(`${response.status()}: ${withoutQuery(response.url())}`)
    })
  }

  /** Opens the app, at its entry or at a route such as "/pages/mine/mine". */
  async open(route = '') {
    const address = await this.address()
    await this.page.goto(route ? `${address}#${route}` : address)
  }

  /** Where the phone's edition and the school's service are served. */
  address(): Promise<string> {
    return this.site.addressOf(this.edition)
  }

  /** A second tab of the same browser. */
  async anotherTab(): Promise<Phone> {
    return new Phone(await this.page.context().newPage(), this.site, this.edition)
  }

  /** The phone's back key. */
  async back() {
    await this.page.goBack()
  }

  async tap(name: string) {
    await (await this.find(name)).click()
  }

  /** Rests a finger on a control, on some words or on an element. */
  async longPress(target: string | Locator) {
    const element = typeof target === 'string' ? await this.find(target) : target
    // Waits until it is in view, still and not covered.
    await element.click({ trial: true })
    const { start, touch } = await this.finger(element)
    await touch('touchStart', start)
    // Timed in the page, so that the app's own shorter timer fires first on a busy machine too.
    await this.page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), PRESS_TIME)
    await touch('touchEnd')
    await this.page.evaluate((ms) => new Promise((resolve) => setTimeout(resolve, ms)), LIFT_TIME)
  }

  /** Taps the control that opens the system's file chooser, and picks these files: paths, or contents with a name. */
  async pickFile(control: string, files: Parameters<FileChooser['setFiles']>[0]) {
    const [chooser] = await Promise.all([this.page.waitForEvent('filechooser'), this.tap(control)])
    await chooser.setFiles(files)
  }

  /** Draws a finger from some words or an element by so many px. */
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

  /** Both taps go out at once: a busy machine would make two single ones of them. */
  async doubleTap(target: Locator) {
    await target.scrollIntoViewIfNeeded()
    const { start, touch } = await this.finger(target)
    const tap = () => [touch('touchStart', start), touch('touchEnd')]
    await Promise.all([...tap(), ...tap()])
  }

  /** Types into the field with that label or placeholder. */
  async type(field: string, text: string) {
    const fields = this.page.locator('input, textarea, [contenteditable=true]')
    // An editor's toolbar may hold the word, too.
    await visible(this.page.getByLabel(field).or(this.page.getByPlaceholder(field)).and(fields))
      .first()
      .fill(text)
  }

  async sees(text: string | RegExp) {
    await visible(this.page.getByText(text)).first().waitFor()
  }

  async seesNo(text: string | RegExp) {
    await visible(this.page.getByText(text)).first().waitFor({ state: 'hidden' })
  }

  /** An error that the journey expects, such as a request that fails offline. */
  expectTrouble(pattern: RegExp) {
    this.expected.push(pattern)
  }

  unexpectedTroubles(): string[] {
    return this.troubles.filter((trouble) => !this.expected.some((pattern) => pattern.test(trouble)))
  }

  /** A finger over the middle of something. */
  private async finger(target: Locator) {
    const box = await target.boundingBox()
    if (!box) throw new Error(`${target} is nowhere to be touched`)
    const start = { x: box.x + box.width / 2, y: box.y + box.height / 2 }
    const session = await this.page.context().newCDPSession(this.page)
    const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', ...touchPoints: (typeof start)[]) =>
      session.send('Input.dispatchTouchEvent', { type, touchPoints })
    return { start, touch }
  }

  /** A control of that name, else the words themselves, else a control that also says more, such as a badge. */
  private async find(name: string): Promise<Locator> {
    const controls = (exact: boolean) =>
      CONTROLS.map((role) => this.page.getByRole(role, { name, exact })).reduce((all, some) => all.or(some))
    // Behind a row's edge lie buttons that only a swipe brings within reach.
    const inReach = this.page.locator(':not([inert], [inert] *)')
    const choices = [controls(true), this.page.getByText(name, { exact: true }), controls(false)].map(
      (some) => visible(some).and(inReach),
    )
    const any = choices.reduce((all, some) => all.or(some)).first()
    for (;;) {
      await any.waitFor()
      for (const choice of choices) if (await choice.count()) return choice.first()
      // It was replaced between the two looks.
    }
  }

  private note(trouble: string) {
    this.diary.push(trouble)
    this.troubles.push(trouble)
  }
}

/** Pages below the open one stay in the document. */
function visible(locator: Locator): Locator {
  return locator.filter({ visible: true })
}

function withoutQuery(url: string): string {
  return url.split('?')[0] ?? url
}

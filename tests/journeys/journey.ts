import { mkdirSync, writeFileSync } from 'node:fs'
import type { Browser } from 'playwright-core'
import { afterAll, beforeAll, test } from 'vitest'
import { SchoolService } from '../../service/core/service.ts'
import { launchBrowser, phonePage } from '../browser.ts'
import { AHEAD, moveClock } from '../clock.ts'
import { buildOf, type Edition } from './builds.ts'
import { Phone } from './phone.ts'
import { Site } from './site.ts'

const CHINA = { locale: 'zh-CN', timezoneId: 'Asia/Shanghai' }
const PHONE = { isMobile: true, hasTouch: true, ...CHINA }
/** An office computer, without a touch screen. */
const DESK = { viewport: { width: 1280, height: 800 }, ...CHINA }
const RESULTS = 'test-results'

export interface Scene {
  phone: Phone
  /** the service behind the app, fresh for this journey: its data can be read, its answers replaced */
  school: SchoolService
  /** somebody else's phone at the same school, or with `atDesk` a computer without a touch screen; `signIn` and `comeBackAs` choose the edition for a parent */
  anotherPhone: (options?: { edition?: Edition; atDesk?: boolean }) => Promise<Phone>
}

let browser: Promise<Browser> | undefined
afterAll(async () => (await browser)?.close())

type Walk = (scene: Scene) => Promise<void>

const prepared = new Set<Edition>()

/** Waits for the build without a time limit. On a busy machine, it would use up that of the first journeys. */
function prepare(edition: Edition) {
  if (!prepared.has(edition)) beforeAll(() => buildOf(edition), 0)
  prepared.add(edition)
}

/** Tests what people do with the built app. Each journey has its own browser storage and its own school. */
export function journey(name: string, walk: Walk) {
  prepare('main')
  test(name, () => play('main', name, walk))
}

/** Tests a control in the gallery, such as `phone.open('/gallery?show=paging')`. */
export function galleryJourney(name: string, walk: Walk) {
  prepare('gallery')
  test(name, () => play('gallery', name, walk))
}

async function play(ownEdition: Edition, name: string, walk: Walk) {
  browser ??= launchBrowser()
  const school = new SchoolService()
  const site = new Site(school)
  const phones: Phone[] = []
  const anotherPhone = async ({ edition = ownEdition, atDesk = false } = {}) => {
    const page = await phonePage(await browser!, atDesk ? DESK : PHONE)
    await page.context().addInitScript(moveClock, AHEAD)
    const phone = new Phone(page, site, edition)
    phones.push(phone)
    return phone
  }
  const start = async () => walk({ phone: await anotherPhone(), school, anotherPhone })
  try {
    const stop: unknown = await start().catch((error: unknown) => error)
    const troubles = phones.flatMap((phone) => phone.unexpectedTroubles())
    // If the journey got stuck, they often say why.
    if (troubles.length)
      throw new Error(`The app had trouble on the way:\n${troubles.join('\n')}`, { cause: stop })
    if (stop) throw stop
  } catch (error) {
    await keepEvidence(name, phones)
    throw error
  } finally {
    await Promise.all(phones.map((phone) => phone.page.context().close()))
    await site.close()
  }
}

async function keepEvidence(name: string, phones: Phone[]) {
  mkdirSync(RESULTS, { recursive: true })
  for (const [index, phone] of phones.entries()) {
    const file = `${RESULTS}/${name.replaceAll(/[^\p{L}\p{N}]+/gu, '-')}${index ? `-${index + 1}` : ''}`
    writeFileSync(`${file}.txt`, phone.diary.join('\n'))
    await phone.page.screenshot({ path: `${file}.png` }).catch(() => undefined)
  }
}

import { version } from '../../package.json'
import editions from '../../src/config/editions.json'

export interface Shell {
  platform: 'android' | 'ios'
  /** The edition, which is also the app's name on the phone. */
  name: string
  appId: string
  scheme: string
  /** The ground of its icon. */
  colour: string
  version: string
  /** The number by which a store tells the newer of two builds. */
  build: number
  /** Holds the built app and the projects of both platforms. */
  folder: string
  /** What the app has to be built with. */
  settings: Record<string, string>
}

const USAGE = `Usage: npm run shell -- android|ios [${Object.keys(editions).join('|')}]`
/** What both Android and iOS accept. */
const PACKAGE = /^[a-z][a-z\d]*(\.[a-z][a-z\d]*)+$/i

const schemeOf = (address: string) => address.replace('://', '')
const isEdition = (name: string): name is keyof typeof editions => Object.hasOwn(editions, name)

/** The apps that a shell may look for: the editions, and the messenger that people sign in with. */
export const neighbours = [...Object.values(editions), { android: 'com.tencent.mm', ios: 'weixin://' }].map(
  ({ android, ios }) => ({ android, scheme: schemeOf(ios) }),
)

/** 2.3.5 gives 20305, so that 3.0.0 still comes after 2.10.0. */
const buildOf = (name: string) => name.split('.', 3).reduce((sum, part) => sum * 100 + parseInt(part), 0)

/** Throws a sentence for the terminal where the result would be an app that can't work. */
export function planShell([platform, edition]: string[], env: Record<string, string | undefined>): Shell {
  const name = edition || env.VITE_SOFTNAME || 'Torvane'
  if ((platform !== 'android' && platform !== 'ios') || !isEdition(name)) throw new Error(USAGE)
  if (!/^https:\/\/[^/]/.test(env.VITE_SERVICE_URL ?? '')) {
    throw new Error("Set VITE_SERVICE_URL to the https:// address of the school's service: see .env.example.")
  }
  const { android, ios, colour } = editions[name]
  const [ownId, ownStoreId] = (env.VITE_PACKAGE ?? '').split(',')
  const appId = ownId || android
  if (!PACKAGE.test(appId)) throw new Error(`VITE_PACKAGE: "${appId}" is no package id like org.example.app.`)
  const storeId = ownStoreId || env[`VITE_${name.toUpperCase()}_IDS`]?.split(',')[1] || ''
  return {
    platform,
    name,
    appId,
    scheme: schemeOf(ios),
    colour,
    version,
    build: buildOf(version),
    folder: `shells/${name}`,
    settings: { VITE_SOFTNAME: name, VITE_PACKAGE: `${appId},${storeId}` },
  }
}

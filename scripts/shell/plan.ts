import { version } from '../../package.json'
import editions from '../../src/config/editions.json'

export interface Shell {
  platform: 'android' | 'ios'
  /** The name of the edition, which is also the name of the app on the phone. */
  name: string
  appId: string
  scheme: string
  /** The background colour of the app icon. */
  colour: string
  version: string
  /** The build number, by which stores tell which build is newer. */
  build: number
  /** The folder for the built app and the native projects of both platforms. */
  folder: string
  /** The environment variables to build the web app with. */
  settings: Record<string, string>
}

const USAGE = `Usage: npm run shell -- android|ios [${Object.keys(editions).join('|')}]`
/** A package id that both Android and iOS accept. */
const PACKAGE = /^[a-z][a-z\d]*(\.[a-z][a-z\d]*)+$/i

const schemeOf = (address: string) => address.replace('://', '')
const isEdition = (name: string): name is keyof typeof editions => Object.hasOwn(editions, name)

/**
 * The apps that the native app may check for and open: the other editions, and WeChat, with which people can sign in.
 */
export const neighbours = [...Object.values(editions), { android: 'com.tencent.mm', ios: 'weixin://' }].map(
  ({ android, ios }) => ({ android, scheme: schemeOf(ios) }),
)

/** Turns a version into a build number: 2.3.5 becomes 20305, so that 3.0.0 is more than 2.10.0. */
const buildOf = (name: string) => name.split('.', 3).reduce((sum, part) => sum * 100 + parseInt(part), 0)

/** Works out the settings of the native app. Throws a message for the terminal if the app couldn't work with them. */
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

import { $base } from '@/config/base'
import apps from '@/config/editions.json'
import type { MarketTarget } from '@/lib/updater'
import type { Neighbour } from '@/runtime/neighbours'

interface Edition extends Neighbour {
  /** The text of the dialog for accounts that belong to this edition. */
  hint: string
  /** Its ids at the market service and in the App Store. */
  ids: string
}

const ids = $base.editionIds
const own: Edition = { ...apps.Torvane, hint: '', ids: ids.Torvane }

const editions = {
  Pellaby: {
    ...apps.Pellaby,
    hint: '请跳转应用商店安装Pellaby登录',
    ids: ids.Pellaby,
  },
  Dorrimel: {
    ...apps.Dorrimel,
    hint: '请跳转应用商店安装Dorrimel登录',
    ids: ids.Dorrimel,
  },
  // Both names stand for the same app.
  Torvane: own,
  Quistral: own,
}

export type EditionKey = keyof typeof editions

export const editionOf = (key: EditionKey): Edition => editions[key]

export interface MarketQuery {
  appid: string
  type: number
}

/** The query for the market service, and the data to use if it doesn't answer. */
export function marketOf(key: EditionKey): { query: MarketQuery; info: MarketTarget } {
  const { android, ids } = editions[key]
  const [appid = '', ios = ''] = ids.split(',')
  return { query: { appid, type: $base.softtype }, info: { android, ios, key } }
}

export interface MarketEntry {
  platform: string
  package: string
  name?: string
}

/** Updates the built-in market data with the market service's reply. */
export function withEntries(info: MarketTarget, entries: MarketEntry[]): MarketTarget {
  const known = { ...info }
  for (const { platform, package: place, name } of entries) {
    if (!place || (platform !== 'android' && platform !== 'ios')) continue
    known[platform] = place
    if (name) known.key = name
  }
  return known
}

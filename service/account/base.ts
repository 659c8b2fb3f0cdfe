import { text } from '../core/index.ts'
import type { Family } from '../core/index.ts'

const MARKET_PAGES: Record<string, { platform: string; package: string; name: string }[]> = {
  Pellaby: [{ platform: 'android', package: 'cn.vellmortech.pellaby', name: 'Pellaby' }],
  Dorrimel: [{ platform: 'android', package: 'cn.vellmortech.dorrimel', name: 'Dorrimel' }],
}

export const base: Family = {
  // The app asks this one to find out whether the service can be reached; data would hide two of its tabs.
  'GET /Base/index': { anyone: () => null },

  'GET /Base/getMarket': { anyone: ({ params }) => MARKET_PAGES[text(params.appid)] ?? [] },

  // No newer version than the one in use.
  'GET /Base/getSoftUpdate': { anyone: () => null },
}

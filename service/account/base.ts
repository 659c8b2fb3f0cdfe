import { text } from '../core/index.ts'
import type { Family } from '../core/index.ts'

const MARKET_PAGES: Record<string, { platform: string; package: string; name: string }[]> = {
  Pellaby: [{ platform: 'android', package: 'cn.vellmortech.pellaby', name: 'Pellaby' }],
  Dorrimel: [{ platform: 'android', package: 'cn.vellmortech.dorrimel', name: 'Dorrimel' }],
}

export const base: Family = {
  // The app calls this to check whether the service can be reached. If it returned data, two tabs would be hidden.
  'GET /Base/index': { anyone: () => null },

  'GET /Base/getMarket': { anyone: ({ params }) => MARKET_PAGES[text(params.appid)] ?? [] },

  // There is never a newer version.
  'GET /Base/getSoftUpdate': { anyone: () => null },
}

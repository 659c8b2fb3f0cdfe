import type { Family } from './operation.ts'

export const base: Family = {
  // The app asks this one to find out whether the service can be reached; data would hide two of its tabs.
  'GET /Base/index': { anyone: () => null },

  // No newer version than the one in use.
  'GET /Base/getSoftUpdate': { anyone: () => null },
}

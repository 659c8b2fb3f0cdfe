import { isRecord, parse } from '@/lib/utils'
import { $uStore, state, type Open } from '@/store'

/** Each level of the settings may have travelled as JSON text. */
function recordOf(value: unknown): Open {
  const decoded = parse<unknown>(value, {})
  return isRecord(decoded) ? decoded : {}
}

/** What a screen keeps for the member, on the server beside the chat settings: the workbench's layout, for one. */
export function keptConfig(name: string): unknown {
  return recordOf(recordOf(state.vuex_user.config).config)[name]
}

/** Leaves alone what other screens keep. Gives the whole settings record, as `chatConfig` sends it. */
export function keepConfig(name: string, value: unknown): Open {
  const settings = recordOf(state.vuex_user.config)
  const whole = { ...settings, config: { ...recordOf(settings.config), [name]: value } }
  $uStore('vuex_user.config', whole)
  return whole
}

/** What is needed of a player to pause it when another one starts. */
interface SoloPlayer {
  readonly paused: boolean
  pause(): void
}

/**
 * Players by their `uuid`. A page can keep its own players separate by providing these to its components: `provide: ()
 * => ({ AudioContainer: new Map(), VideoContainer: new Map() })`.
 */
export type Players<T extends SoloPlayer = SoloPlayer> = Map<string, T>

/** All players of the app. Each is registered here and in its page's map. */
export const audioRegistry: Players = new Map()
export const videoRegistry: Players = new Map()

/** Pauses all other players when one starts. */
export function playAlone(uuid: string, players: Players): void {
  for (const [other, player] of players) if (other !== uuid && !player.paused) player.pause()
}

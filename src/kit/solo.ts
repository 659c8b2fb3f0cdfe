/** What playing alone needs to know of a player. */
interface SoloPlayer {
  readonly paused: boolean
  pause(): void
}

/**
 * Players by their `uuid`. A page keeps its own together when it provides one to its components:
 * `provide: () => ({ AudioContainer: new Map(), VideoContainer: new Map() })`.
 */
export type Players<T extends SoloPlayer = SoloPlayer> = Map<string, T>

/** Those of the whole app. A player enters here and in its page's container, and leaves both. */
export const audioRegistry: Players = new Map()
export const videoRegistry: Players = new Map()

/** Who starts silences the others. */
export function playAlone(uuid: string, players: Players): void {
  for (const [other, player] of players) if (other !== uuid && !player.paused) player.pause()
}

import { audioInfo, imageInfo, videoInfo } from './media/facts'
import { play, Player } from './media/player'

export type { ImageFacts, SoundFacts, VideoFacts } from './media/facts'
export type { Player, PlayerError, PlayerEvent } from './media/player'

export const media = {
  imageInfo,
  videoInfo,
  audioInfo,
  /** A player without a sound yet. */
  player: () => new Player(),
  play,
}

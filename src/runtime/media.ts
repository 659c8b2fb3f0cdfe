import { audioInfo, imageInfo, videoInfo } from './media/facts'
import { compressImage, exportCanvas } from './media/pictures'
import { pick } from './media/pick'
import { play, Player } from './media/player'
import { Recorder } from './media/recorder'
import { scanCode } from './media/scan'
import { compressVideo } from './media/videos'

export type { ImageFacts, SoundFacts, VideoFacts } from './media/facts'
export type { CanvasExport, CompressOptions } from './media/pictures'
export type { PickOptions } from './media/pick'
export type { Player, PlayerError, PlayerEvent } from './media/player'
export type { Recording, RecordOptions } from './media/recorder'
export type { ScanResult } from './media/scan'
export type { VideoQuality } from './media/videos'

export const media = {
  pick,
  imageInfo,
  videoInfo,
  audioInfo,
  compressImage,
  compressVideo,
  exportCanvas,
  /** A player without a sound yet. */
  player: () => new Player(),
  play,
  /** The one microphone: `start`, `pause`, `resume`, `stop`; what comes of it is told by `on`. */
  record: new Recorder(),
  scanCode,
}

/*
 * Gathers the media functions in one object. Players are imported directly, because `player` and
 * `play` return one at once. The others return promises, so `late` can put off fetching their
 * code.
 */
import { late } from './late'
import { play, Player } from './media/player'

export type { ImageFacts, VideoFacts } from './media/facts'
export type { CanvasExport } from './media/pictures'
export type { Player, PlayerError } from './media/player'
export type { Recording } from './media/recorder'
export type { ScanResult } from './media/scan'
export type { VideoQuality } from './media/videos'

/**
 * Taking the names out fetches nothing yet: each is a caller that imports the module when first
 * called, and names from one `late` share that import.
 */
const { pick } = late(() => import('./media/pick'))
const { imageInfo, videoInfo, audioInfo } = late(() => import('./media/facts'))
const { compressImage, exportCanvas } = late(() => import('./media/pictures'))
const { compressVideo } = late(() => import('./media/videos'))
const { captureFrame } = late(() => import('./media/frame'))
const { scanCode } = late(() => import('./media/scan'))

/** The microphone is `record` of `media/recorder.ts`, which stays out of the first screen. */
export const media = {
  pick,
  imageInfo,
  videoInfo,
  audioInfo,
  compressImage,
  compressVideo,
  exportCanvas,
  captureFrame,
  /** A player without a sound yet. */
  player: () => new Player(),
  play,
  scanCode,
}

import { files } from '../files'
import { videoInfo } from './facts'
import { failure } from './failure'

export type VideoQuality = 'low' | 'medium' | 'high'

/** The longer side in pixels, and the bit rate. */
const LOOKS: Record<VideoQuality, { side: number; bitrate: number }> = {
  low: { side: 640, bitrate: 800_000 },
  medium: { side: 960, bitrate: 1_600_000 },
  high: { side: 1280, bitrate: 3_000_000 },
}

export interface VideoOptions {
  quality?: VideoQuality
  /** 0 to 100 */
  onProgress?(progress: number): void
}

/** Converts a video to MP4 with H.264, which every phone, browser and school computer plays. */
async function convert(source: Blob, { quality = 'medium', onProgress }: VideoOptions): Promise<Blob> {
  const { ALL_FORMATS, BlobSource, BufferTarget, Conversion, Input, Mp4OutputFormat, Output } =
    await import('mediabunny')
  const { side, bitrate } = LOOKS[quality]
  const target = new BufferTarget()
  const conversion = await Conversion.init({
    input: new Input({ source: new BlobSource(source), formats: ALL_FORMATS }),
    output: new Output({ format: new Mp4OutputFormat(), target }),
    tracks: 'primary',
    showWarnings: false,
    async video(track) {
      const [width, height] = [await track.getDisplayWidth(), await track.getDisplayHeight()]
      const longer = width > height ? 'width' : 'height'
      return { codec: 'avc', bitrate, [longer]: Math.min(side, Math.max(width, height)) }
    },
  })
  // Without an encoder for both, the video would lose its sound or its picture.
  if (!conversion.isValid || conversion.discardedTracks.length) throw new Error('no encoder for this video')
  conversion.onProgress = (part) => onProgress?.(Math.floor(part * 100))
  await conversion.execute()
  if (!target.buffer) throw new Error('nothing came out')
  return new Blob([target.buffer], { type: 'video/mp4' })
}

/** In seconds. The lengths of a video and its converted copy may differ by this much. */
const TOLERANCE = 0.5

/** Throws if the converted video is shorter than the original: an encoder may stop half-way without an error. */
async function mustBeWhole(address: string, source: string): Promise<void> {
  const [made, given] = await Promise.all([videoInfo(address), videoInfo(files.localUrl(source) || source)])
  if (made.duration < given.duration - TOLERANCE) throw new Error('the end is missing')
}

/** Compresses a video. Returns its address, or the original one if it can't be made smaller. */
export async function compressVideo(
  address: string,
  options: VideoOptions = {},
): Promise<{ errMsg: string; tempFilePath: string; size: number }> {
  const errMsg = 'compressVideo:ok'
  try {
    const source = await files.blobOf(address)
    const result = await convert(source, options)
    if (result.size >= source.size) return { errMsg, tempFilePath: address, size: source.size }
    const tempFilePath = files.address(result, 'video.mp4')
    await mustBeWhole(tempFilePath, address)
    return { errMsg, tempFilePath, size: result.size }
  } catch (error) {
    throw failure('compressVideo', error)
  }
}

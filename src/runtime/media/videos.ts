import { files } from '../files'
import { videoInfo } from './facts'
import { failure } from './failure'

export type VideoQuality = 'low' | 'medium' | 'high'

/** The longer side of the picture, and bits a second. */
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

/** The one form that every phone, browser and school computer plays. */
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
  // A phone without the encoder would give a film without its sound, or a sound without its film.
  if (!conversion.isValid || conversion.discardedTracks.length) throw new Error('no encoder for this video')
  conversion.onProgress = (part) => onProgress?.(Math.floor(part * 100))
  await conversion.execute()
  if (!target.buffer) throw new Error('nothing came out')
  return new Blob([target.buffer], { type: 'video/mp4' })
}

/** Seconds by which two counts of the same film may differ. */
const TOLERANCE = 0.5

/** An encoder may give up halfway and say nothing: what it left must not take the film's place. */
async function mustBeWhole(address: string, source: string): Promise<void> {
  const [made, given] = await Promise.all([videoInfo(address), videoInfo(files.localUrl(source) || source)])
  if (made.duration < given.duration - TOLERANCE) throw new Error('the end is missing')
}

/** Gives the address of the smaller video, or the same one when it can't be made any smaller. */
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

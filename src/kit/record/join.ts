/*
 * Makes one file out of the parts of a recording. `joinTakes` fetches the sound behind each
 * address, has `join` write the packets one after another into a new container, and gives the
 * result an address of its own.
 */
import { files } from '@/runtime/files'
import type { VoiceTake } from './take'

/** Joins sounds by copying the encoded data, which is fast whatever their length. */
async function join(sounds: Blob[]): Promise<Blob> {
  const bunny = await import('mediabunny')
  const inputs = sounds.map(
    (sound) => new bunny.Input({ source: new bunny.BlobSource(sound), formats: bunny.ALL_FORMATS }),
  )
  const tracks = await Promise.all(inputs.map((input) => input.getPrimaryAudioTrack()))
  // The first part sets the codec for the whole file; a part with another one is rejected below.
  const codec = await tracks[0]?.getCodec()
  if (!codec) throw new Error('no sound in it')
  const source = new bunny.EncodedAudioPacketSource(codec)
  const target = new bunny.BufferTarget()
  const isMp4 = sounds[0].type === 'audio/mp4'
  const format = isMp4 ? new bunny.Mp4OutputFormat() : new bunny.WebMOutputFormat()
  const output = new bunny.Output({ format, target })
  output.addAudioTrack(source)
  // The track has to be added before the output starts, and packets can only follow after that.
  await output.start()
  let end = 0
  for (const track of tracks) {
    const decoderConfig = await track?.getDecoderConfig()
    if (!track || !decoderConfig || (await track.getCodec()) !== codec)
      throw new Error('sounds of different kinds')
    // Moves a part to the end of the previous one. If that ended at 5 s and this part's first
    // packet is at 0.02 s, `start` is 4.98 and the packet lands at 5 s.
    const start = end - (await track.getFirstTimestamp())
    for await (const packet of new bunny.EncodedPacketSink(track).packets()) {
      const timestamp = start + packet.timestamp
      await source.add(packet.clone({ timestamp }), { decoderConfig })
      end = timestamp + packet.duration
    }
  }
  await output.finalize()
  // The buffer stays null until the output is finalized.
  if (!target.buffer) throw new Error('nothing came out')
  return new Blob([target.buffer], { type: sounds[0].type })
}

/**
 * Joins all parts of a recording into one file, for records that store a single sound. Rejects if that isn't possible;
 * the parts then remain as they are.
 */
export async function joinTakes(takes: VoiceTake[]): Promise<VoiceTake> {
  // A single part is returned as the same object, without loading the library.
  if (takes.length === 1) return takes[0]
  try {
    const sounds = await Promise.all(takes.map(({ tempFilePath }) => files.blobOf(tempFilePath)))
    const whole = await join(sounds)
    const duration = takes.reduce((sum, take) => sum + take.duration, 0)
    const name = takes[0].tempFilePath.split('/').pop() ?? 'record.m4a'
    return { tempFilePath: files.address(whole, name), duration, fileSize: whole.size, del: false }
  } catch (error) {
    // Callers get an object with `errMsg`, not an `Error`.
    throw { errMsg: `joinTakes:fail ${error instanceof Error ? error.message : ''}` }
  }
}

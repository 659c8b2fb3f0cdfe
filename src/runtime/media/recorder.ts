import { clock, type Timer } from '../clock'
import { EventBus } from '../events'
import { files } from '../files'
import { failure } from './failure'

export interface RecordOptions {
  /** In ms. The recording stops by itself after this time. */
  duration?: number
  sampleRate?: number
  numberOfChannels?: number
  /** In bits per second. */
  encodeBitRate?: number
}

export interface Recording {
  tempFilePath: string
  /** In ms. */
  duration: number
  fileSize: number
}

interface RecorderEvents {
  start: []
  pause: []
  resume: []
  stop: [recording: Recording]
  error: [error: { errMsg: string }]
}

const LONGEST_TAKE = 60000
/** Recording formats. The first one that the browser supports is used; the one at the top plays everywhere. */
const FORMATS = [
  { type: 'audio/mp4;codecs=mp4a.40.2', extension: 'm4a' },
  { type: 'audio/mp4', extension: 'm4a' },
  { type: 'audio/webm', extension: 'webm' },
  { type: 'audio/ogg', extension: 'ogg' },
]

interface Take {
  recorder: MediaRecorder
  parts: Blob[]
  /** The time recorded before the last pause. */
  elapsed: number
  since: number
  timer?: Timer
}

/** Records sound. There is one microphone, so the whole app shares one recorder. */
export class Recorder {
  private readonly events = new EventBus()
  private take?: Take
  /** Counts starts and stops, so that a stop also cancels a start that is still waiting for the permission. */
  private turn = 0

  /** Adds a listener. Returns the function that removes it. */
  on<E extends keyof RecorderEvents>(event: E, fn: (...values: RecorderEvents[E]) => void): () => void {
    return this.events.on(event, fn)
  }

  async start(options: RecordOptions = {}): Promise<void> {
    if (this.take) return this.fail('already recording')
    const turn = ++this.turn
    let stream: MediaStream | undefined
    try {
      stream = await navigator.mediaDevices.getUserMedia({
        audio: { sampleRate: options.sampleRate, channelCount: options.numberOfChannels },
      })
      if (turn === this.turn) this.begin(stream, options)
      else release(stream)
    } catch (error) {
      if (stream) release(stream)
      if (turn === this.turn) this.fail(error)
    }
  }

  pause(): void {
    this.take?.recorder.pause()
  }

  resume(): void {
    this.take?.recorder.resume()
  }

  /** Stops the recording, which is then passed to the event "stop". */
  stop(): void {
    this.turn++
    this.take?.recorder.stop()
  }

  private begin(stream: MediaStream, { encodeBitRate, duration = LONGEST_TAKE }: RecordOptions): void {
    const format = FORMATS.find(({ type }) => MediaRecorder.isTypeSupported(type))
    const recorder = new MediaRecorder(stream, { mimeType: format?.type, audioBitsPerSecond: encodeBitRate })
    const take: Take = { recorder, parts: [], elapsed: 0, since: 0 }
    const run = () => {
      take.since = clock.now()
      take.timer = clock.setTimeout(() => this.stop(), duration - take.elapsed)
    }
    const rest = () => {
      clock.clearTimeout(take.timer)
      if (take.since) take.elapsed += clock.now() - take.since
      take.since = 0
    }
    recorder.ondataavailable = ({ data }) => take.parts.push(data)
    recorder.onstart = () => {
      run()
      this.events.emit('start')
    }
    recorder.onresume = () => {
      run()
      this.events.emit('resume')
    }
    recorder.onpause = () => {
      rest()
      this.events.emit('pause')
    }
    // Also called when the system takes the microphone away, as for a phone call.
    recorder.onstop = () => {
      rest()
      release(stream)
      this.take = undefined
      this.finish(take, format?.extension ?? 'webm')
    }
    this.take = take
    recorder.start()
  }

  private finish({ parts, recorder, elapsed }: Take, extension: string): void {
    const blob = new Blob(parts, { type: recorder.mimeType.split(';')[0] })
    if (!blob.size) return this.fail('nothing recorded')
    const tempFilePath = files.address(blob, `record-${clock.now()}.${extension}`)
    this.events.emit('stop', { tempFilePath, duration: elapsed, fileSize: blob.size })
  }

  private fail(error: unknown): void {
    this.events.emit('error', failure('record', error))
  }
}

function release(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** The one microphone: `start`, `pause`, `resume`, `stop`; `on` reports the results. */
export const record = new Recorder()

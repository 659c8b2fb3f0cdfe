import { clock, type Timer } from '../clock'
import { EventBus } from '../events'
import { files } from '../files'
import { failure } from './failure'

export interface RecordOptions {
  /** Longest take in ms; then the recorder stops by itself. */
  duration?: number
  sampleRate?: number
  numberOfChannels?: number
  /** Bits per second. */
  encodeBitRate?: number
}

export interface Recording {
  tempFilePath: string
  /** ms */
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
/** The first that the browser can write; the first of all plays everywhere. */
const FORMATS = [
  { type: 'audio/mp4;codecs=mp4a.40.2', extension: 'm4a' },
  { type: 'audio/mp4', extension: 'm4a' },
  { type: 'audio/webm', extension: 'webm' },
  { type: 'audio/ogg', extension: 'ogg' },
]

interface Take {
  recorder: MediaRecorder
  parts: Blob[]
  /** Recorded before the last pause. */
  elapsed: number
  since: number
  timer?: Timer
}

/** The phone has one microphone, so the whole app shares one recorder. */
export class Recorder {
  private readonly events = new EventBus()
  private take?: Take
  /** Counts the starts and stops: a stop also ends a start that still waits for the permission. */
  private turn = 0

  /** Gives the function that ends this listening. */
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

  /** The take comes with the event "stop". */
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
    // Also when the system takes the microphone away, for a call.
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

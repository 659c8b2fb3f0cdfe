import { record, type Recording, type RecordOptions } from '@/runtime/media/recorder'

/** The recorder's options: small files, good enough for speech. It stops by itself after `duration`. */
const OPTIONS: RecordOptions = {
  duration: 600_000,
  sampleRate: 8000,
  encodeBitRate: 16_000,
  numberOfChannels: 1,
}

/** A part of a voice message, recorded without a pause. */
export interface VoiceTake extends Recording {
  /** Whether it is marked as deleted. It can be restored. */
  del: boolean
}

interface Reports {
  started(): void
  /** Called at the end; without a recording if the recorder failed. */
  ended(recording?: Recording): void
}

/** Resolves when the recorder has delivered the previous part and can record the next. */
let isFree: Promise<void> = Promise.resolve()

/** Records one part with the recorder that the whole app shares, and ignores events of others. `drop` discards it. */
export class Take {
  isStopping = false
  private isBegun = false
  private isHeard = false
  private isDropped = false
  private listening: (() => void)[] = []
  private freeRecorder = () => {}
  private tellEnd = () => {}
  private readonly end: Promise<void>

  constructor(private readonly reports: Reports) {
    this.end = new Promise((resolve) => (this.tellEnd = resolve))
    const before = isFree
    isFree = new Promise((resolve) => (this.freeRecorder = resolve))
    void before.then(() => this.begin())
  }

  /** Stops recording. Resolves once the part was delivered; never if it was dropped. */
  stop(): Promise<void> {
    if (!this.isStopping && this.isBegun) record.stop()
    this.isStopping = true
    // If the recording never started, the recorder doesn't report its end.
    if (this.isBegun && !this.isHeard) this.finish()
    return this.end
  }

  drop(): void {
    this.isDropped = true
    void this.stop()
  }

  private begin(): void {
    if (this.isStopping) return this.finish()
    this.isBegun = true
    this.listening = [
      record.on('start', () => {
        this.isHeard = true
        if (!this.isDropped) this.reports.started()
      }),
      // If the system pauses the recording, as during a phone call, continue it.
      record.on('pause', () => record.resume()),
      record.on('stop', (recording) => this.finish(recording)),
      record.on('error', () => this.finish()),
    ]
    void record.start(OPTIONS)
  }

  private finish(recording?: Recording): void {
    for (const stop of this.listening.splice(0)) stop()
    this.freeRecorder()
    if (this.isDropped) return
    this.reports.ended(recording)
    this.tellEnd()
  }
}

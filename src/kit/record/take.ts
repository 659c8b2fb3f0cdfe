import { record, type Recording, type RecordOptions } from '@/runtime/media/recorder'

/** Small files, good enough for speech. The recorder ends a take by itself after `duration`. */
const OPTIONS: RecordOptions = {
  duration: 600_000,
  sampleRate: 8000,
  encodeBitRate: 16_000,
  numberOfChannels: 1,
}

/** One recording from start to stop. */
export interface VoiceTake extends Recording {
  /** Marked as deleted; can be restored. */
  del: boolean
}

interface Reports {
  started(): void
  /** Called without a recording if the recorder failed. */
  ended(recording?: Recording): void
}

/** Resolves when the recorder has reported the previous take and can start another. */
let isFree: Promise<void> = Promise.resolve()

/** One take on the recorder that the whole app shares. It ignores other takes; `drop` silences it. */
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

  /** Resolves once the take has been reported; never when it is dropped. */
  stop(): Promise<void> {
    if (!this.isStopping && this.isBegun) record.stop()
    this.isStopping = true
    // The recorder reports no stop for a take that never started.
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
      // Paused by the system, for example by a phone call.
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

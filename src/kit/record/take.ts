import { record, type Recording, type RecordOptions } from '@/runtime/media/recorder'

/** Enough for speech, and little to send. After its longest time the recorder ends a take by itself. */
const OPTIONS: RecordOptions = {
  duration: 600_000,
  sampleRate: 8000,
  encodeBitRate: 16_000,
  numberOfChannels: 1,
}

/** What was recorded from a start to the next stop. */
export interface VoiceTake extends Recording {
  /** Deleted by the person, who may still have it back. */
  del: boolean
}

interface Reports {
  started(): void
  /** Without a recording when the recorder failed. */
  ended(recording?: Recording): void
}

/** The recorder takes nothing new before it has reported the last take. */
let isFree: Promise<void> = Promise.resolve()

/** One take on the microphone that the whole app shares: it hears of no other's, and once dropped it tells nobody. */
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
    // Of a take that never began there is no report.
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
      // The system paused it, for a call say.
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

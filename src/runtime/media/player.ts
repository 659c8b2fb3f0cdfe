import { EventBus } from '../events'

type PlayerEvent =
  'canplay' | 'play' | 'pause' | 'stop' | 'ended' | 'timeupdate' | 'error' | 'waiting' | 'seeking' | 'seeked'

export interface PlayerError {
  errCode: number
  errMsg: string
}

const PASSED_ON = ['canplay', 'play', 'ended', 'timeupdate', 'waiting', 'seeking', 'seeked'] as const

/** Error codes by the browser's `MediaError.code`. */
const ERROR_CODES: Record<number, number> = {
  [1]: 10001, // ended by the system
  [2]: 10002, // network
  [3]: 10004, // format
  [4]: 10003, // no such file, or not a sound
}

/** Plays one sound. Call `destroy` when it is no longer needed. */
export class Player {
  /** Where a newly set source starts, in seconds. */
  startTime = 0
  private readonly element = new Audio()
  private readonly events = new EventBus()
  private stopping = false
  private measured = 0

  constructor() {
    for (const event of PASSED_ON) this.element.addEventListener(event, () => this.events.emit(event))
    this.element.addEventListener('pause', () => this.onPause())
    this.element.addEventListener('loadedmetadata', () => {
      if (this.startTime > 0) this.element.currentTime = this.startTime
      if (this.element.duration === Infinity) void this.measure()
      // Until it is played, an iPhone loads only this much.
      else this.events.emit('canplay')
    })
    this.element.addEventListener('error', () => {
      const { code = 0, message } = this.element.error ?? {}
      // Without a network, browsers report that there is no such file.
      const reason = code === 4 && !navigator.onLine ? 2 : code
      // Removing the source isn't an error.
      if (this.src) this.fail(ERROR_CODES[reason] ?? -1, message)
    })
  }

  get src(): string {
    return this.element.getAttribute('src') ?? ''
  }
  set src(address: string) {
    this.measured = 0
    this.element.src = address
  }

  get autoplay(): boolean {
    return this.element.autoplay
  }
  set autoplay(on: boolean) {
    this.element.autoplay = on
  }

  get loop(): boolean {
    return this.element.loop
  }
  set loop(on: boolean) {
    this.element.loop = on
  }

  /** 0 to 1 */
  get volume(): number {
    return this.element.volume
  }
  set volume(volume: number) {
    this.element.volume = Math.min(Math.max(volume, 0), 1)
    // On iPhones, only the buttons change the volume, but muting works.
    this.element.muted = volume <= 0
  }

  get playbackRate(): number {
    return this.element.playbackRate
  }
  set playbackRate(rate: number) {
    // Set the default, too, or the next source would start at normal speed again.
    this.element.defaultPlaybackRate = this.element.playbackRate = rate
  }

  /** In seconds; 0 while it isn't known. */
  get duration(): number {
    return Number.isFinite(this.element.duration) ? this.element.duration : this.measured
  }

  get currentTime(): number {
    return this.element.currentTime
  }

  get paused(): boolean {
    return this.element.paused
  }

  /** Adds a listener. Returns the function that removes it. */
  on(event: PlayerEvent, fn: (error: PlayerError) => void): () => void {
    return this.events.on(event, fn)
  }

  play(): void {
    this.element.play().catch((error: DOMException) => {
      // A file that can't be played reports its own error, and pausing right after the start isn't one.
      if (error.name === 'NotAllowedError') this.fail(10001, error.message)
    })
  }

  pause(): void {
    this.element.pause()
  }

  stop(): void {
    this.stopping = !this.paused
    this.element.pause()
    if (this.src) this.element.currentTime = 0
    if (!this.stopping) this.events.emit('stop')
  }

  seek(seconds: number): void {
    this.element.currentTime = seconds
  }

  destroy(): void {
    this.element.pause()
    this.element.removeAttribute('src')
    this.element.load()
    for (const event of [...PASSED_ON, 'pause', 'stop', 'error']) this.events.off(event)
  }

  /** Finds out the length of a recording that doesn't state it. "canplay" is then fired again. */
  private async measure(): Promise<void> {
    const { src } = this
    const { audioInfo } = await import('./facts')
    const { duration } = await audioInfo(src).catch(() => ({ duration: 0 }))
    if (!duration || src !== this.src) return
    this.measured = duration
    this.events.emit('canplay')
  }

  private onPause(): void {
    // Browsers also fire "pause" at the end of a sound.
    if (this.element.ended) return
    this.events.emit(this.stopping ? 'stop' : 'pause')
    this.stopping = false
  }

  private fail(errCode: number, reason = ''): void {
    const error: PlayerError = { errCode, errMsg: `play:fail ${reason}` }
    this.events.emit('error', error)
  }
}

/** Plays a sound as soon as it is loaded. */
export function play(source: string): Player {
  const player = new Player()
  player.src = source
  player.play()
  return player
}

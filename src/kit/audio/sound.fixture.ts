/*
 * Stands in for the `Audio` constructor once `install` has run, which also drops the players made
 * before. Nothing loads or ends by itself: the code under test sets fields and calls `play` or
 * `pause`, and the test moves the player along with `arrive`, `reach`, `end` or `fail`. These
 * change the fields before they dispatch events, so listeners read the new state.
 */
import { vi } from 'vitest'

/** Replaces the browser's own player, so that tests can control when a sound is loaded and its position. */
export class FakeAudio extends EventTarget {
  static made: FakeAudio[] = []

  /** The most recently created player. */
  static get last(): FakeAudio {
    return this.made[this.made.length - 1]
  }

  /** The players that have loaded something. */
  static get loaded(): FakeAudio[] {
    return this.made.filter(({ src }) => src)
  }

  src = ''
  duration = NaN
  currentTime = 0
  paused = true
  ended = false
  autoplay = false
  loop = false
  volume = 1
  muted = false
  playbackRate = 1
  defaultPlaybackRate = 1
  error: { code: number } | null = null

  constructor() {
    super()
    FakeAudio.made.push(this)
  }

  static install() {
    FakeAudio.made = []
    vi.stubGlobal('Audio', FakeAudio)
  }

  getAttribute = () => this.src
  removeAttribute = () => (this.src = '')
  load() {}

  /**
   * Tells `play` only when paused, so a second call is silent. The promise is fulfilled in both
   * cases.
   */
  play() {
    if (this.paused) {
      this.paused = this.ended = false
      this.tell('play')
    }
    return Promise.resolve()
  }

  pause() {
    if (this.paused) return
    this.paused = true
    this.tell('pause')
  }

  tell(event: string) {
    this.dispatchEvent(new Event(event))
  }

  arrive(seconds = 10) {
    this.duration = seconds
    this.tell('loadedmetadata')
    this.tell('canplay')
    if (this.autoplay) void this.play()
  }

  reach(seconds: number) {
    this.currentTime = seconds
    this.tell('timeupdate')
  }

  end() {
    this.ended = this.paused = true
    // Told directly, because `pause()` returns early once `paused` is true.
    this.tell('pause')
    this.tell('ended')
  }

  fail(code: number) {
    this.error = { code }
    this.tell('error')
  }
}

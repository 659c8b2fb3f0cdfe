import { defineComponent, markRaw, type CSSProperties, type PropType } from 'vue'
import { $base } from '@/config/base'
import { uuid } from '@/lib/text'
import { empty } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import { device } from '@/runtime/device'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { media, type Player, type PlayerError } from '@/runtime/media'
import { mediaAddress } from '../address'
import { audioRegistry, playAlone, videoRegistry, type Players } from '../solo'
import { whenInView } from '../viewport'
import { errorOf, LOADING, NO_FILE, nextRate, secondsOf, withoutVersion } from './sound'
import { volumeMixin, type SliderEvent } from './volume-mixin'

declare module '@/runtime/events' {
  interface GlobalEvents {
    [playerId: `qor-audio_${string}`]: []
    _canplay: []
  }
}

/** In ms. The players on a page start loading one after another, at this interval. */
const SETUP_STEP = 1000
/** In ms. A sound whose length isn't known by then counts as failed, though it may still load. */
const LOAD_TIMEOUT = 3000
const WAITING_TOAST_TIME = 15000
/** In ms. Shorter waits need no toast. */
const WAITING_TOAST_DELAY = 300
const NEARBY = { top: 50, right: 50, bottom: 50, left: 50 }

export const soundEvents = [
  'canplay',
  'play',
  'pause',
  'stop',
  'ended',
  'timeupdate',
  'error',
  'waiting',
  'seeking',
  'seeked',
  'volumechange',
] as const
type SoundEvent = (typeof soundEvents)[number]

interface SoundRecord {
  src: string
  /** In seconds; 0 until it is known. */
  duration: number
  currentTime?: number
  index: number
}

/**
 * Plays one sound and keeps its state. The component that uses it provides the address (`source`), decides what happens
 * at the end (`playMode`), and displays everything.
 */
export const audioMixin = defineComponent({
  mixins: [volumeMixin],
  inject: { AudioContainer: { default: undefined } },
  props: {
    /** The length in seconds, if it is known before the sound is loaded. */
    totaltime: { type: [Number, String], default: 0 },
    autoplay: Boolean,
    startTime: { type: Number, default: 0 },
    styles: { type: Object as PropType<CSSProperties>, default: () => ({}) },
    /** Whether other players may go on when this one starts. */
    nosolo: Boolean,
    margin: { type: [String, Number] as PropType<string | number | null>, default: '0' },
    border: { type: String, default: '' },
    domain: { type: String as PropType<string | null>, default: '' },
    cdn: { type: String as PropType<string | null>, default: '' },
    /** Loads the sound only when the player comes near the visible part of the page. */
    observerable: Boolean,
  },
  emits: [...soundEvents, 'click'],
  data() {
    const id = uuid()
    return {
      uuid: id,
      audioid: `qor-audio_${id}` as const,
      innerAudioContext: undefined as Player | undefined,
      /** The icon of the play button. It doesn't change during a seek. */
      btntype: 'play',
      /** The position to seek to, in seconds; -1 if there is none. */
      seektime: -1,
      seekplay: false,
      seeking: false,
      duration: 0,
      currentTime: 0,
      playing: false,
      playbackRate: 1,
      /** Why the sound can't be played; '' if it is ready. */
      audioerr: '',
      viewable: !this.observerable,
      durations: new Map<string, number>(),
      isReady: false,
      /** Whether to start playing as soon as the sound is loaded. */
      playWanted: false,
      hasToast: false,
      /** The address of a sound that should start by itself. */
      playSrc: '',
      startindex: 0,
      /** In ms. How long the first load waits, so that players load one after another. */
      timeout: 0,
      setupTimer: undefined as Timer | undefined,
      errTimer: undefined as Timer | undefined,
      toastTimer: undefined as Timer | undefined,
      stopWatching: () => {},
    }
  },
  computed: {
    soloable(): boolean {
      return !this.nosolo || device.facts().osName === 'ios'
    },
    realSrc(): string {
      return withoutVersion(this.getSrc(this.source()))
    },
    /** The other players: those on the same page if it groups them, otherwise all. */
    neighbours(): Players {
      return this.AudioContainer instanceof Map ? this.AudioContainer : audioRegistry
    },
  },
  watch: {
    playing(playing: boolean) {
      if (this.seektime < 0) this.btntype = playing ? 'pause' : 'play'
    },
  },
  mounted() {
    if (this.isSilent()) return
    this.timeout = SETUP_STEP * this.neighbours.size
    this.initAudio()
    this.register()
    const setUp = () => {
      this.setupTimer = clock.setTimeout(this.reveal, this.timeout)
    }
    if (this.viewable) setUp()
    else this.stopWatching = whenInView(this.$el, setUp, NEARBY)
  },
  beforeUnmount() {
    this.stopWatching()
    clock.clearTimeout(this.setupTimer)
    this.hideToast()
    this.destroyAudio()
    for (const players of [audioRegistry, this.neighbours]) players.delete(this.uuid)
  },
  methods: {
    /** Overridden by the component: the address of the sound. */
    source: (): string => '',
    /** Overridden by the component: whether it only displays a sound that is played elsewhere. */
    isSilent: () => false,
    /** Overridden by the component: called when the sound ends. */
    playMode() {},
    /** Overridden by the component: called when a sound that should play fails to load. */
    playFailed() {},

    getSrc(path: string): string {
      return mediaAddress(path, this.domain, this.cdn || $base.cdnUrl)
    },
    emit(name: SoundEvent, payload?: object) {
      if (empty(payload)) this.$emit(name)
      else this.$emit(name, { detail: payload })
    },
    /** The data that is sent with events. */
    record(withPosition = true): SoundRecord {
      const { duration = 0, currentTime = 0 } = this.innerAudioContext ?? {}
      const position = withPosition && currentTime ? { currentTime } : {}
      return { src: this.realSrc, duration, ...position, index: this.startindex }
    },

    initAudio() {
      const context = markRaw(media.player())
      context.on('canplay', this.onCanplay)
      context.on('play', this.onPlay)
      context.on('ended', this.onEnded)
      context.on('timeupdate', this.onTimeupdate)
      context.on('seeked', this.onSeeked)
      context.on('error', ({ errCode }: PlayerError) => this.fail(errCode))
      for (const name of ['pause', 'stop'] as const) {
        context.on(name, () => {
          this.playing = false
          this.emit(name, this.record())
        })
      }
      for (const name of ['waiting', 'seeking'] as const) {
        context.on(name, () => this.emit(name, this.record()))
      }
      this.innerAudioContext = context
    },
    destroyAudio() {
      clock.clearTimeout(this.errTimer)
      this.innerAudioContext?.destroy()
      this.innerAudioContext = undefined
    },
    register() {
      const isPaused = () => !this.startsWhenReady() && this.innerAudioContext?.paused !== false
      const player = {
        get paused() {
          return isPaused()
        },
        pause: this.pause,
      }
      for (const players of [audioRegistry, this.neighbours]) players.set(this.uuid, player)
    },
    silenceOthers() {
      if (!this.soloable) return
      for (const players of [audioRegistry, this.neighbours, videoRegistry]) playAlone(this.uuid, players)
    },

    /** Called when it is this player's turn to load. */
    reveal() {
      this.stopWatching()
      this.viewable = true
      events.emit(this.audioid)
      this.setAudio()
    },
    setAudio() {
      if (!this.innerAudioContext || !this.viewable) return
      clock.clearTimeout(this.setupTimer)
      clock.clearTimeout(this.errTimer)
      if (!this.realSrc) return this.emit('error', { code: NO_FILE, errMsg: errorOf(NO_FILE).errMsg })
      this.placeStart(this.innerAudioContext.src)
      Object.assign(this, {
        audioerr: LOADING,
        isReady: false,
        playing: false,
        seektime: -1,
        seekplay: false,
      })
      const context = this.innerAudioContext
      context.startTime = this.currentTime
      context.autoplay = this.mayAutoplay()
      context.playbackRate = this.playbackRate
      context.volume = this.volume / 100
      context.src = this.realSrc
      this.errTimer = clock.setTimeout(this.giveUp, LOAD_TIMEOUT)
    },
    /** Sets the start position and the length, if known. A different sound gets a new player. */
    placeStart(previous: string) {
      const start = secondsOf(this.startTime)
      const known = this.durations.get(this.realSrc)
      if (previous && previous !== this.realSrc) {
        this.duration = known ?? secondsOf(this.totaltime)
        this.currentTime = Math.min(start, this.duration)
        this.destroyAudio()
        this.initAudio()
      } else {
        this.duration = known ?? this.duration
        this.currentTime = start
      }
    },
    /** Whether the sound may start by itself: only if there is no other player on the page. */
    mayAutoplay(): boolean {
      const wanted = this.autoplay || this.realSrc === withoutVersion(this.playSrc)
      return wanted && this.neighbours.size <= 1
    },
    startsWhenReady(): boolean {
      return this.playWanted || (!this.isReady && this.innerAudioContext?.autoplay === true)
    },
    giveUp() {
      if (this.audioerr === LOADING) this.fail()
      if (this.startsWhenReady()) this.playFailed()
    },
    fail(code?: number) {
      const error = errorOf(code)
      this.audioerr = error.errMsg
      // Only report the error if somebody wanted to play the sound. Otherwise, the player may not even be visible.
      // One that starts by itself may only be slow, and still come.
      if (this.playWanted || (code && this.startsWhenReady())) this.toast(error.errMsg)
      this.emit('error', error)
    },
    /** Loads again after an error. */
    resetAudio() {
      if (this.isSilent() || this.audioerr === LOADING) return
      this.destroyAudio()
      this.initAudio()
      this.setAudio()
    },

    play(whenReady = true) {
      const context = this.innerAudioContext
      if (!context) return
      if (!this.duration) this.toast('等待音频加载', WAITING_TOAST_TIME)
      this.silenceOthers()
      context.volume = this.volume / 100
      if (whenReady) this._play()
      else context.play()
    },
    _play() {
      const context = this.innerAudioContext
      const isAsked = Boolean(context?.src)
      // After a tap, load immediately, without waiting for this player's turn.
      this.playWanted = this.realSrc !== '' && !isAsked
      if (this.playWanted) return this.reveal()
      this.playWanted = !this.checkAudio()
      if (!this.playWanted) context?.play()
      else if (isAsked) this.resetAudio()
    },
    pause() {
      this.playWanted = false
      this.innerAudioContext?.pause()
    },
    stop() {
      this.playWanted = false
      this.innerAudioContext?.stop()
    },
    seek(seconds: number) {
      this.innerAudioContext?.seek(seconds)
    },
    /** Whether the sound can be played. If not, a toast says why. */
    checkAudio(): boolean {
      const reason = this.realSrc ? this.audioerr : '无音频文件'
      if (reason) this.toast(reason)
      return !reason
    },
    toast(title: string, duration?: number) {
      clock.clearTimeout(this.toastTimer)
      const show = () => {
        this.hasToast = true
        feedback.toast({ title, icon: 'error', duration })
      }
      const isOnTheWay = this.realSrc && (!this.audioerr || this.audioerr === LOADING)
      if (isOnTheWay) this.toastTimer = clock.setTimeout(show, WAITING_TOAST_DELAY)
      else show()
    },
    /** Hides the toast if it is this player's own. */
    hideToast() {
      clock.clearTimeout(this.toastTimer)
      if (this.hasToast) feedback.hideToast()
      this.hasToast = false
    },

    onCanplay() {
      // This event also fires after each seek.
      if (this.isReady || !this.innerAudioContext?.duration) return
      this.isReady = true
      this.setDuration(this.innerAudioContext.duration)
      this.emit('canplay', this.record(false))
      events.emit('_canplay')
      if (this.playWanted) this._play()
    },
    setDuration(duration: number) {
      clock.clearTimeout(this.errTimer)
      this.hideToast()
      this.audioerr = ''
      this.duration = duration
      this.durations.set(this.realSrc, duration)
    },
    onPlay() {
      this.playWanted = false
      this.playing = true
      this.silenceOthers()
      this.emit('play', this.record())
    },
    onEnded() {
      this.playing = false
      this.emit('ended', this.record(false))
      this.playMode()
    },
    onTimeupdate() {
      if (!this.isReady || this.seektime >= 0) return
      this.currentTime = this.innerAudioContext?.currentTime ?? 0
      this.emit('timeupdate', this.record())
    },
    onSeeked() {
      // If the finger is still moving, this event belongs to an earlier seek.
      if (this.seektime >= 0 && !this.seeking) {
        if (this.seekplay) this.innerAudioContext?.play()
        this.seekplay = false
        this.seektime = -1
      }
      this.emit('seeked', this.record())
    },

    toggle() {
      if (this.innerAudioContext?.paused === false) this.pause()
      else this.play()
    },
    /** Called on a tap on the player. */
    closePopup() {
      this.closeVolume()
      this.$emit('click')
    },
    /** Called on a tap on the play button. */
    clickBtn() {
      if (this.popshow) return this.closePopup()
      this.$emit('click')
      this.toggle()
    },
    changeRate() {
      this.playbackRate = nextRate(this.playbackRate)
      if (this.innerAudioContext) this.innerAudioContext.playbackRate = this.playbackRate
    },
    setVolume() {
      const context = this.innerAudioContext
      if (!context?.src) return
      context.volume = this.volume / 100
      this.emit('volumechange', { ...this.record(), volume: context.volume })
    },
    /** Called while the finger moves the time slider. */
    changingTime({ detail }: SliderEvent) {
      if (this.popshow) return this.closePopup()
      if (!this.innerAudioContext || !this.checkAudio()) return
      this.holdForSeek(detail.value)
      this.seeking = true
    },
    changeTime({ detail }: SliderEvent) {
      if (this.popshow) return this.closePopup()
      if (!this.innerAudioContext || !this.checkAudio()) return
      this.holdForSeek(detail.value)
      this.seeking = false
      this.innerAudioContext.seek(detail.value)
    },
    holdForSeek(seconds: number) {
      this.seekplay ||= this.playing
      this.innerAudioContext?.pause()
      this.currentTime = seconds
      this.seektime = seconds
    },
  },
})

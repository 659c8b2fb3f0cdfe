import { defineComponent } from 'vue'
import { clock, type Timer } from '@/runtime/clock'

/** The data of the slider's events. */
export interface SliderEvent {
  detail: { value: number }
}

const LOUDEST = 100
const LOUD = 70
/** In ms. The controls close by themselves after this time. */
const POPUP_TIME = 10000

export const volumeMixin = defineComponent({
  data: () => ({
    volume: LOUDEST,
    /** The volume before muting. */
    oldvolume: 0,
    popshow: false,
    popuptimer: undefined as Timer | undefined,
  }),
  computed: {
    /** The name of the volume icon. */
    volumetype(): string {
      if (this.volume > LOUD) return 'volume'
      return this.volume > 0 ? 'volume1' : 'mute'
    },
  },
  beforeUnmount() {
    this.closeVolume()
  },
  methods: {
    clickVolume() {
      clock.clearTimeout(this.popuptimer)
      this.popshow = true
      this.popuptimer = clock.setTimeout(this.closeVolume, POPUP_TIME)
    },
    closeVolume() {
      clock.clearTimeout(this.popuptimer)
      this.popshow = false
    },
    changeVolume({ detail }: SliderEvent) {
      this.volume = detail.value
      this.setVolume()
    },
    /** Mutes the sound, or restores the previous volume. */
    clickVolume2() {
      if (this.volume > 0) {
        this.oldvolume = this.volume
        this.volume = 0
      } else {
        this.volume = this.oldvolume || LOUDEST
      }
      this.setVolume()
    },
    /** Overridden by the component: applies the new volume. */
    setVolume() {},
  },
})

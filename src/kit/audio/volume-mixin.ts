import { defineComponent } from 'vue'
import { clock, type Timer } from '@/runtime/clock'

/** The event of the kit's sliders. */
export interface SliderEvent {
  detail: { value: number }
}

const LOUDEST = 100
const LOUD = 70
/** The controls go by themselves after so long. */
const POPUP_TIME = 10000

export const volumeMixin = defineComponent({
  data: () => ({
    volume: LOUDEST,
    /** Before muting. */
    oldvolume: 0,
    popshow: false,
    popuptimer: undefined as Timer | undefined,
  }),
  computed: {
    /** The name of a glyph. */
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
    /** Mutes, or gives the old volume back. */
    clickVolume2() {
      if (this.volume > 0) {
        this.oldvolume = this.volume
        this.volume = 0
      } else {
        this.volume = this.oldvolume || LOUDEST
      }
      this.setVolume()
    },
    /** Brings a new volume to whatever plays. */
    setVolume() {},
  },
})

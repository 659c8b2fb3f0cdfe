import { defineComponent, markRaw } from 'vue'
import { modal, toast } from '@/lib/uniapi'
import { media } from '@/runtime/media'
import type { VoiceTake } from './take'

const NONE = -1

/** The recorded takes and what a person does with them: hear them, delete them and have them back. */
export const playingMixin = defineComponent({
  data: () => ({
    /** Of all saved batches, the oldest first. */
    recordArr: [] as VoiceTake[],
    /** The place of the selected one; -1: none. */
    playMsgid: NONE,
    /** How much of it has been heard. */
    percent: 0,
    player: markRaw(media.player()),
  }),
  created() {
    this.player.on('timeupdate', this.showProgress)
    this.player.on('ended', () => (this.percent = 100))
  },
  beforeUnmount() {
    this.player.destroy()
  },
  methods: {
    /** Without those that are marked as deleted. */
    keptTakes(): VoiceTake[] {
      return this.recordArr.filter(({ del }) => !del).map((take) => ({ ...take }))
    },
    clearList() {
      this.select(NONE)
      this.recordArr = []
    },
    playVoice(take: VoiceTake, index: number) {
      const { player } = this
      if (take.del) return toast('已经删除,可长按恢复')
      if (index !== this.playMsgid) this.select(index)
      else if (this.percent >= 100) this.percent = 0
      if (player.src !== take.tempFilePath) player.src = take.tempFilePath
      if (player.paused) player.play()
      else player.pause()
    },
    async delVoice(take: VoiceTake, index: number) {
      const { player } = this
      if (player.src === take.tempFilePath && !player.paused) return toast('正在播放，无法删除')
      this.select(index)
      if (take.del) {
        take.del = false
        return
      }
      const { confirm } = await modal('删除提醒', '是否删除当前录音')
      if (confirm) take.del = true
      this.select(NONE)
    },
    select(index: number) {
      this.player.stop()
      this.percent = 0
      this.playMsgid = index
    },
    showProgress() {
      const { duration, currentTime } = this.player
      const length = duration || (this.recordArr[this.playMsgid]?.duration ?? 0) / 1000
      if (length) this.percent = Math.min(100, (100 * currentTime) / length)
    },
  },
})

import { defineComponent, markRaw } from 'vue'
import { modal, toast } from '@/lib/uniapi'
import { media } from '@/runtime/media'
import type { VoiceTake } from './take'

const NONE = -1

/** The list of recorded parts, which can be played, deleted and restored. */
export const playingMixin = defineComponent({
  data: () => ({
    /** The recorded parts, oldest first, including those of earlier recordings. */
    recordArr: [] as VoiceTake[],
    /** The position of the selected part; -1 if there is none. */
    playMsgid: NONE,
    /** How far the selected part was played. */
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
    /** Copies of the parts that aren't marked as deleted. */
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

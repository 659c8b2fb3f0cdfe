import { defineComponent } from 'vue'
import { whole } from '@/app/conversations'
import type AudioPlayer from '@/kit/audio/qor-audio.vue'
import type { Players } from '@/kit/solo'
import { succeeded } from '@/lib/http'
import { record } from '@/runtime/media/recorder'
import { ownCode } from '../conversation'
import { getSrc, isNotice, chatMsgType, type ChatItem } from './item'
import { chatSendMixin } from './send-mixin'

const AudioContainer: Players = new Map()

/** Recording voice messages, and playing them through the page's one player. */
export const chatVoiceMixin = defineComponent({
  mixins: [chatSendMixin],

  provide: () => ({ AudioContainer }),

  data: () => ({
    recording: false,
    recordLength: 0,
    /** Set from the request for a take until its end; stops listening to the recorder. */
    endTake: undefined as (() => void) | undefined,
    audiosrc: '',
    playing: false,
    playitem: undefined as ChatItem | undefined,
  }),

  watch: {
    thread: 'silence',
  },

  onHide() {
    if (this.recording || this.audiosrc) this.silence()
  },

  onUnload() {
    if (!this.endTake) return
    this.endTake()
    record.stop()
  },

  methods: {
    silence() {
      if (this.recording) this.voiceEnd()
      this.audiosrc = ''
      this.playing = false
    },

    voiceBind() {
      if (this.recording) this.voiceEnd()
      else void this.voiceBegin()
    },

    /** The page listens to the App's one recorder only during its own take, so two open chats never share one. */
    async voiceBegin() {
      const { thread } = this
      const { code } = await this.$native.judgePermission('record')
      if (code !== 1 || this.endTake || this.$.isUnmounted) return
      const stops = [
        record.on('start', () => {
          this.recording = true
          this.recordLength = 0
          stops.push(this.$every(() => this.recordLength++, 1000))
        }),
        record.on('stop', ({ tempFilePath: path }) => {
          this.endTake?.()
          if (this.recordLength < 1) return
          this.sendMedia(thread, [
            { content: `voice(${path})[${this.recordLength}]`, msg: chatMsgType.voice, path },
          ])
        }),
        record.on('error', () => this.endTake?.()),
      ]
      this.endTake = () => {
        for (const stop of stops) stop()
        this.recording = false
        this.endTake = undefined
      }
      await record.start()
    },

    voiceEnd() {
      this.recording = false
      record.stop()
    },

    _play(item: ChatItem) {
      const src = getSrc(item)
      if (!src) return this.$fn.toast('没有音频文件')
      const isSame = this.playitem?.scrollid === item.scrollid
      this.playitem = item
      this.audioPlay(this.getLinkSrc(src), isSame)
      if (!item.read && item.cid) void this.markPlayed(item)
    },

    audioPlay(src: string, isSameMessage: boolean) {
      const player = this.$refs.player as InstanceType<typeof AudioPlayer> | null | undefined
      if (src !== this.audiosrc || !player) this.audiosrc = src
      else if (isSameMessage && this.playing) player.pause()
      else {
        // A forwarded voice shares its file with the original.
        if (!isSameMessage) player.seek(0)
        player.play()
      }
    },

    async markPlayed(item: ChatItem) {
      const { thread } = this
      // Hearing a spoken notice signs it.
      const key = isNotice(item) ? { key: 'notice' } : {}
      const reply = await this.$fn.api.setChatRead<number>({
        cid: item.cid,
        mid: ownCode(),
        sid: item.id,
        ...key,
      })
      if (succeeded(reply) && whole(reply.data) > 0) thread.setMsgListRead(item)
    },

    audioPlaying() {
      this.playing = true
    },

    audioStop() {
      this.playing = false
    },

    audioEnd() {
      this.audioStop()
      if (this.playitem?.msg === chatMsgType.voice) this.playNext(this.playitem)
    },

    playNext(ended: ChatItem) {
      const place = this.contentArr.findIndex(({ scrollid }) => scrollid === ended.scrollid)
      const next = this.contentArr
        .slice(place + 1)
        .find(({ msg, cid, read }) => msg === chatMsgType.voice && cid && !read)
      if (place >= 0 && next) this._play(next)
    },
  },
})

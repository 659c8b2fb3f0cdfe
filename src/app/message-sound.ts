import { $base } from '@/config/base'
import { getImagepath } from '@/lib/file'
import { split } from '@/lib/text'
import { toast, vibrate } from '@/lib/uniapi'
import { state } from '@/store'
import { appService } from './app'

interface MessageSound {
  /** Announces a new message by sound or vibration, depending on the settings. */
  sendAudio(src?: string): void
  /** Whether an option of the chat settings is on, such as "tixing" for sounds. */
  getLocalFlag(key?: string): boolean
}

declare module './app' {
  interface App extends MessageSound {}
}

const MESSAGE_SOUND = '/static/audio/tixing.mp3'

export default appService<MessageSound>({
  methods: {
    sendAudio(src = MESSAGE_SOUND) {
      const { ringtone, vibrate: vibrates } = state.vuex_setting
      if (ringtone) this.sendAudio2(getImagepath(src || MESSAGE_SOUND, $base.baseUrl))
      else if (vibrates) vibrate('heavy', true)
      else toast('铃声或震动提醒已关闭')
    },

    getLocalFlag(key = 'pwd') {
      const own = `${state.vuex_user.userInfo?.uniquecode}|`
      const entry = split(state.vuex_chat.local[key] || '1').find((item) => item.startsWith(own))
      return !entry || Number(entry.slice(own.length)) !== 0
    },
  },
})

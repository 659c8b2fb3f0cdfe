import { defineComponent } from 'vue'
import { closePage } from '@/common/sending'
import { succeeded } from '@/lib/http'

const LEAVE_DELAY = 1000

interface KeyReply {
  wxkey?: string
}

/** Identifies a visitor without an account: `getOpenidkey` fills `openid`, or closes the page when it is refused. */
export const openidMixin = defineComponent({
  data: () => ({ openid: '', isRefused: false }),
  computed: {
    /** Neither an account nor a key, and the platform gave none: `KeyMissing` says so before anything is filled in. */
    isKeyless(): boolean {
      return this.isRefused && !this.isLogin
    },
  },
  methods: {
    async getOpenidkey(callback?: (data: KeyReply) => unknown) {
      const code = await this.unilogin().catch(() => '')
      this.isRefused = !code
      if (!code) return
      const openid = this.openid || this.vuex_device.openid || this.vuex_user.openid
      const reply = await this.$fn.api.getOpenidkey<KeyReply>({
        ...this.$app.getSystem(),
        code,
        ...(openid && { openid }),
      })
      if (!succeeded(reply) || !reply.data) {
        this.$fn.toast('未登录需要授权')
        return void this.$later(() => closePage(this), LEAVE_DELAY)
      }
      this.openid = reply.data.wxkey ?? ''
      this.$fn.vuex('vuex_device.openid', this.openid)
      callback?.(reply.data)
    },
  },
})

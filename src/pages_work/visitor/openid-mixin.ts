import { defineComponent } from 'vue'
import { closePage } from '@/common/sending'
import { succeeded } from '@/lib/http'

const LEAVE_DELAY = 1000

interface KeyReply {
  wxkey?: string
}

/** Identifies visitors without an account. `getOpenidkey` sets `openid`, or closes the page if that is refused. */
export const openidMixin = defineComponent({
  data: () => ({ openid: '', isRefused: false }),
  computed: {
    /**
     * Whether the visitor has neither an account nor a key. `KeyMissing` then says so, before they fill in the form.
     * Guests can't send anything, even with a key.
     */
    isKeyless(): boolean {
      return this.isGuest || (this.isRefused && !this.isLogin)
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
      // The network failed. Pages that load with the key offer another try, and a form asks again when it is sent.
      if (reply.status === undefined) return void (this.isRefused = Boolean(callback))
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

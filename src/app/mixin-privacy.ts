import { feedback } from '@/runtime/feedback'
import { storage } from '@/runtime/storage'
import { appService } from './app'

interface PrivacyConsent {
  /** Whether the user has agreed to the privacy policy. With `show`, asks them if they haven't. */
  isPrivacy(show?: boolean): Promise<boolean>
}

declare module './app' {
  interface App extends PrivacyConsent {}
}

/** The storage key of the consent, which applies to the device rather than to a member. */
const CONSENT = 'privacy-consent'

export default appService<PrivacyConsent>({
  methods: {
    async isPrivacy(show = false) {
      const agreed = storage.get(CONSENT) === true
      if (agreed || !show) return agreed
      const { confirm } = await feedback.modal({
        title: '用户协议与隐私政策',
        // At the first start nobody is signed in, so say where to find the documents.
        content: '为向您推送消息，我们需要使用设备标识。详细内容见登录页下方的《服务协议》和《隐私政策》。',
        cancelText: '暂不同意',
        confirmText: '同意',
        ofApp: true,
      })
      if (confirm) storage.set(CONSENT, true)
      return confirm
    },
  },
})

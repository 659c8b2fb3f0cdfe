import { late } from '@/runtime/late'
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

const { askConsent } = late(() => import('./permission-reasons'))

export default appService<PrivacyConsent>({
  methods: {
    async isPrivacy(show = false) {
      const agreed = storage.get(CONSENT) === true
      if (agreed || !show) return agreed
      const agrees = await askConsent()
      if (agrees) storage.set(CONSENT, true)
      return agrees
    },
  },
})

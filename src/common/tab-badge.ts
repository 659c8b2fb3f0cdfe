/** The marks for unread messages, on the tab bar and on the app's icon. */
import { defineComponent } from 'vue'
import { $base } from '@/config/base'
import { CONTACT_TAB } from '@/config/routes'
import { empty, toNumber } from '@/lib/utils'
import { device } from '@/runtime/device'
import { pages } from '@/runtime/pages'
import { permissions } from '@/runtime/permissions'
import type { MsgListEntry } from '@/store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    'show-tabbar-dot': [tab?: number, total?: number]
    'hidden-tabbar-dot': [tab?: number]
  }
}

const count = (value: unknown) => Math.max(0, toNumber(value) || 0)

/** How many unread items a conversation adds to the badge. Groups also count emails and notices. */
function unread({ type, num, email, notice }: MsgListEntry): number {
  return count(num) + (type === 'group' ? count(email) + count(notice) : 0)
}

/** For tab pages: shows unread messages as a dot on the contacts tab and as a number on the app's icon. */
export const tabBadge = defineComponent({
  computed: {
    total(): number {
      return this.vuex_msglist.reduce((sum, conversation) => sum + unread(conversation), 0)
    },
    /** Whether this member has a contacts tab. */
    tabshow(): boolean {
      const { tabshow, userInfo } = this.vuex_user
      return !empty(tabshow) && this.isLogin && userInfo?.uniquecode !== $base.testnick
    },
  },

  events: {
    'hidden-tabbar-dot'(index?: number) {
      this.hideTabBarRedDot(index)
    },
    'show-tabbar-dot'(index?: number, total?: number) {
      this.showTabBarRedDot(index, total)
    },
  },

  async onShow() {
    await this.$nextTick()
    if (this.isLogin && this.total) this.showTabBarRedDot(CONTACT_TAB, this.total)
    else this.hideTabBarRedDot(CONTACT_TAB)
  },

  methods: {
    hideTabBarRedDot(index = CONTACT_TAB) {
      if (this.isOnTabPage()) pages.tabBar.hideRedDot({ index }).catch(() => undefined)
      this.setIconNumber(0)
    },

    showTabBarRedDot(index = CONTACT_TAB, total = 0) {
      if (!this.tabshow) return
      if (!total) return this.hideTabBarRedDot(index)
      if (this.isOnTabPage()) pages.tabBar.showRedDot({ index }).catch(() => undefined)
      this.setIconNumber(total)
    },

    /** Other pages have no tab bar to put the dot on. */
    isOnTabPage(): boolean {
      return this.vuex_device.route.includes('pages/')
    },

    setIconNumber(total: number) {
      // On iOS, setting the badge would ask for permission to show badges alone, and banners could never be asked for.
      if (device.facts().osName === 'ios' && permissions.state('notifications') !== 'granted') return
      device.setBadge(total).catch(() => undefined)
    },
  },
})

import { defineComponent, toRaw } from 'vue'
import { findGroup } from '@/app/chat-open'
import { chatTarget, type ChatTarget } from '@/app/chat-target'
import { isParent, isStaff } from '@/app/contact-book'
import { choose } from '@/common/dialogs'
import { callNumber } from '@/common/call'
import { empty, toText } from '@/lib/utils'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { $uStore, state } from '@/store'
import { withSchool } from '../conversation'
import { filtersFor, UNREAD, type History } from './history'
import type { ChatItem } from './item'
import { rolesIn } from './roles'
import { Thread } from './thread'

const PULL_PAUSE = 500
/** How long leaving waits for the read report; on a slow network the request goes on by itself. */
const REPORT_PATIENCE = 300

const NOBODY: ChatTarget = { id: '', type: 'friend', username: '', avatar: '' }

/** The conversations of a chat page: which one is shown, its history and filter, and the ways out. */
export const chatStateMixin = defineComponent({
  data() {
    const { options } = this.$page
    const { to = {} } = state.vuex_chat
    const partner = !options.id || options.id === to.id ? to : options
    return {
      thread: new Thread(this.$app, chatTarget(partner, state.vuex_group) || NOBODY),
      /** The private chat while its group is shown, or the group while the private chat is. */
      toArr: undefined as Thread | undefined,
      chattitle: '',
      groupFlag: false,
      isVisible: false,
      isLeaving: false,
      awaitsPresence: true,
      triggered: false,
      popShow: false,
      moreindex: 0,
      drawerflag: '' as '' | 'add' | 'emoji',
      popInput: false,
      popupFlag: '' as '' | 'notice' | 'msgnum' | 'relay',
    }
  },

  computed: {
    history(): History {
      return this.thread.history
    },
    contentArr(): ChatItem[] {
      return this.history.contentArr
    },
    threads(): Thread[] {
      return this.thread.to.id ? [this.thread, ...(this.toArr ? [this.toArr] : [])] : []
    },
    roles(): ReturnType<typeof rolesIn> {
      return rolesIn(this.vuex_user.userInfo ?? {}, this.thread.to, findGroup(this.thread.to.id))
    },
    getGroupPrivate(): boolean {
      return this.toArr?.to.type === 'group'
    },
    getnavtitle(): string {
      const { id, type, username } = this.thread.to
      // The group's record follows a renaming.
      const group = type === 'group' ? findGroup(id) : undefined
      const name = toText(group?.shortname || group?.username) || username || this.chattitle
      return withSchool(name, id) + (this.thread.offline ? '[离线]' : '')
    },
    moreArr(): ReturnType<typeof filtersFor> {
      return filtersFor(this.thread.to)
    },
    awaitsSigning(): boolean {
      return this.thread.unNotice > 0 && this.history.moreindex === UNREAD
    },
  },

  watch: {
    contentArr() {
      this.drawerflag = ''
    },
    'roles.locksNotice': {
      immediate: true,
      handler(isLocked: boolean) {
        if (isLocked) this.thread.setMode('notice', true)
      },
    },
    neterrMsg(problem: string) {
      if (!problem) this.catchUp()
    },
  },

  events: {
    'chat-message'(message) {
      for (const thread of this.threads) thread.receive(message)
    },
    'chat-notice'(notice) {
      for (const thread of this.threads) thread.chatNotice(notice)
    },
    'chat-cleared'(id) {
      for (const { to, lists } of this.threads) if (to.id === id) for (const list of lists) list.clear()
    },
    'online-message'(presence) {
      const { to } = this.thread
      // An answer that names only others is to somebody else's question.
      const isForOthers = Object.keys(presence).length > 0 && !(to.id in presence)
      if (!this.awaitsPresence || to.type !== 'friend' || isForOthers) return
      this.awaitsPresence = false
      this.thread.offline = empty(presence[to.id])
    },
    // The conversations were fetched again: the groups are rejoined after an outage, or a message was revoked.
    'contact-init'() {
      void this.$nextTick(this.catchUp)
    },
  },

  onLoad({ username = '', group }) {
    this.chattitle = username
    this.groupFlag = !empty(group)
    if (!this.thread.to.id || !this.isLogin) {
      this.$fn.toast('没有聊天对象')
      return this.go('back')
    }
    void this.$native.judgePermission('storage')
    this.thread.load()
  },

  onShow() {
    this.isVisible = true
    this.present()
  },

  onHide() {
    this.isVisible = false
    this.thread.isShown = false
  },

  onUnload() {
    this.thread.isShown = false
    for (const thread of this.threads) thread.keepDraft()
    if (this.isVisible) void this.thread.backSetRead()
    // Whoever opens the next chat has stored its target already.
    if (toRaw(state.vuex_chat.to) === toRaw(this.thread.to)) $uStore('vuex_chat.to', {})
  },

  onBackPress() {
    void this.bindBack()
    return true
  },

  methods: {
    /** Makes the shown conversation the App's open one, also after another chat page lay above this one. */
    present() {
      if (!this.thread.to.id) return
      this.thread.isShown = this.isVisible
      $uStore('vuex_chat.to', this.thread.to)
      void this.thread.backSetRead()
    },

    catchUp() {
      for (const thread of this.threads) thread.load()
    },

    bindMoreList() {
      if (this.triggered) return
      this.triggered = true
      this.$later(() => (this.triggered = false), PULL_PAUSE)
      void this.history.pull()
    },

    scrollTop() {
      if (!this.contentArr.length) return
      this.history.newFlag = true
      this.history.newnum = 0
      this.history.scrollBottom(this.contentArr[0])
    },

    bindMore() {
      this.moreindex = this.history.moreindex
      this.popShow = Boolean(this.thread.to.id)
    },

    bindMoreData() {
      this.thread.filter(Number(this.moreindex))
      this.popShow = false
    },

    bindMoreCancel() {
      this.popShow = false
    },

    async moreClick(item: ChatItem) {
      if (!this.history.inited) return
      const { mems, parmem } = this.vuex_contact
      const people = isStaff(item.send) ? mems : isParent(item.send) ? parmem : []
      const mobile = people?.find(({ fromid }) => fromid === item.send)?.mobile
      const options = [...(this.thread.to.type === 'group' ? ['聊天'] : []), ...(mobile ? ['电话'] : [])]
      const index = options.length ? await choose(options) : undefined
      if (index === undefined) return
      if (options[index] === '聊天') this.bindChatFromImage(item)
      else callNumber(mobile)
    },

    bindChatFromImage({ send: id, username, avatar }: ChatItem) {
      if (this.thread.to.type !== 'group' || !id) return
      this.$fn.toast('正在跳转...', PULL_PAUSE)
      if (this.toArr?.to.id === id) return this.bindChat(this.toArr)
      const thread = new Thread(this.$app, { id, type: 'friend', username, avatar })
      thread.load()
      this.bindChat(thread)
    },

    bindChat(thread: Thread) {
      if (thread.history.inited) {
        void this.$fn.uniapi.loading('消息加载中...')
        void this.$nextTick(feedback.hideLoading)
      }
      this.thread.isShown = false
      this.toArr = this.thread
      this.thread = thread
      this.popShow = false
      this.present()
    },

    async bindPrev() {
      await this.reportRead()
      if (this.toArr && this.getGroupPrivate) this.bindChat(this.toArr)
    },

    reportRead(): Promise<unknown> {
      const patience = new Promise<void>((resolve) => clock.setTimeout(resolve, REPORT_PATIENCE))
      return Promise.race([this.thread.backSetRead(), patience])
    },

    bindRight() {
      const { id, type } = this.thread.to
      if (type === 'group' && id.endsWith('-teach')) this.$fn.toast('通知群不用管理')
      else if (id) this.go('/pages_index/message/groupset', { query: { toid: id, type } })
    },

    async bindBack() {
      if (this.popInput) this.popInput = false
      else if (this.getGroupPrivate) this.$fn.toast('先退出私聊再返回')
      else if (this.popupFlag) this.popupFlag = ''
      else if (this.popShow) this.popShow = false
      else await this.leave()
    },

    async leave() {
      if (this.isLeaving) return
      this.isLeaving = true
      await this.reportRead()
      this.isLeaving = false
      if (!this.isVisible) return
      if (this.groupFlag) this.go('/pages/contact/index', 'switchTab')
      else this.go('back')
    },
  },
})

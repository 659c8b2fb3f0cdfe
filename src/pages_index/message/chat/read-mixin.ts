/*
 * Shows who has read or signed the messages of a conversation, and reports the member's own
 * signature to the service. Opening a list sets `popupItem` and `popupFlag`, and the rows are
 * computed from these two and the thread's roster. A message is only marked as read here after the
 * service has accepted the signature, so a failed request leaves it open for another try. Signing
 * takes the thread from `this` before it waits, so that the reply is applied to the conversation
 * it was asked for.
 */
import { defineComponent } from 'vue'
import { isStaff, isStudent } from '@/app/contact-book'
import { whole } from '@/app/conversations'
import { choose, confirm } from '@/common/dialogs'
import { callNumber } from '@/common/call'
import { sending } from '@/common/sending'
import { succeeded } from '@/lib/http'
import { empty, toText } from '@/lib/utils'
import { getStuPar, changeEntry, isClassChat, ownCode } from '../conversation'
import { getText, isMail, isNotice, type ChatItem } from './item'
import type { MemberRow, Positions, ReaderRow, Roster } from './roster'
import { chatStateMixin } from './state-mixin'

/** The type of a system message about a mail. */
const MAIL_SEEN = 8

/** Receipts: who has read or signed, and signing oneself. */
export const chatReadMixin = defineComponent({
  mixins: [chatStateMixin],

  data: () => ({
    /** The message that the list of signers or readers is open for. */
    popupItem: undefined as ChatItem | undefined,
  }),

  computed: {
    roster(): Roster {
      return this.thread.roster
    },
    // Cached by Vue until the roster or `readids` change, so the positions of a large class aren't
    // merged again for each message.
    readeres(): Positions {
      return this.roster.getReaderes(this.thread.readids)
    },
    // Signers come from the codes in `item.reader`, readers from comparing each member's position
    // with the message's `cid`.
    popupRows(): ReaderRow[] {
      const item = this.popupItem
      if (!item) return []
      return this.popupFlag === 'notice'
        ? this.roster.signers(item.reader)
        : this.roster.readers(this.readeres, item)
    },
    oneNoticeAll(): boolean {
      return this.thread.to.type === 'group' && this.awaitsSigning && this.contentArr.length > 0
    },
  },

  methods: {
    bindMsgReader(item: ChatItem) {
      if (this.thread.to.type !== 'group' || !this.roster.getReadTotal) return
      this.popupItem = item
      this.popupFlag = 'msgnum'
    },

    async bindNoticeReader(item: ChatItem) {
      // Without a `cid` the service has no message to look up, so no list opens.
      if (!this.roster.getNoticeTotal || !item.cid) return
      const request = () => this.$fn.api.getChatRead<string>({ cid: item.cid, mid: ownCode(), sid: item.id })
      const reply = await sending(this, request, { loading: '查阅中...', stays: true })
      if (!reply || !succeeded(reply)) return this.$fn.toast(reply?.msg)
      // Has to be set before the list opens, as `signers` splits this string into member codes.
      item.reader = toText(reply.data)
      this.popupItem = item
      this.popupFlag = 'notice'
    },

    async bindNoticeRead(item: ChatItem) {
      const { thread } = this
      // False for other messages, which ends the method before a request is made.
      const key = isNotice(item) ? 'notice' : isMail(item) && 'email'
      const mid = ownCode()
      if (key === 'email' && !isStudent(mid)) return this.$fn.toast('留言要求学生阅读')
      if (!key || item.read) return
      const request = () => this.$fn.api.setChatRead<number>({ cid: item.cid, mid, key, sid: item.id })
      const reply = await sending(this, request, { loading: '确认中...', stays: true })
      // A successful reply can still carry 0, which means that nothing was signed: the message
      // then stays unread.
      if (!reply || !succeeded(reply) || whole(reply.data) <= 0) return this.$fn.toast(reply?.msg)
      thread.setMsgListRead(item)
      if (key === 'email') return this.tellGuardian(item)
      this.$fn.toast(isStaff(mid) && isClassChat(item.id) ? '只统计学生签收数量' : '通知已签收')
    },

    async tellGuardian({ send, content }: ChatItem) {
      const remark = `留言:${getText(content)},孩子已经查看`
      const reply = await this.$fn.api.addMessage({
        send: ownCode(),
        receive: send,
        remark,
        msg_type: MAIL_SEEN,
      })
      this.$fn.toast(succeeded(reply) ? '已通知家长' : reply.msg)
    },

    async bindNoticeReadAll() {
      const { thread } = this
      if (!(await confirm('全部确认吗?'))) return
      const request = () => this.$fn.api.setNoticeAllRead<boolean>({ mid: ownCode(), sid: thread.to.id })
      const reply = await sending(this, request, { loading: '确认中...', stays: true })
      if (!reply || !succeeded(reply) || empty(reply.data)) return
      // Only notices are signed here, so mails still count: with 3 notices and 2 mails, `num`
      // becomes 2.
      changeEntry(this.$app, thread.to.id, ({ email }) => ({ notice: 0, num: whole(email) }))
      thread.kept = undefined
      thread.showAllSigned()
    },

    /** A student without a phone is reached through a guardian. */
    async dial({ fromid, mobile }: MemberRow) {
      if (mobile) return callNumber(mobile)
      const guardians = getStuPar(fromid)
      if (!guardians.length) return
      // The labels keep the order of `guardians`, so the chosen index fits both lists. It may be
      // 0, hence the comparison with `undefined`.
      const index = await choose(guardians.map(({ username, mobile }) => `${username} ${mobile}`))
      if (index !== undefined) callNumber(guardians[index].mobile)
    },
  },
})

/** Who has read or signed a message, and signing by the member. */
import { shallowReactive } from 'vue'
import { isStaff, isStudent } from '@/app/contact-book'
import { whole } from '@/app/conversations'
import { callNumber } from '@/common/call'
import { choose, confirm } from '@/common/dialogs'
import { api } from '@/lib/api'
import { succeeded, type Reply } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import { changeEntry, getStuPar, isClassChat, ownCode } from '../conversation'
import type { Chat } from './chat'
import { getText, isMail, isNotice, type ChatItem } from './item'
import type { MemberRow, ReaderRow } from './roster'

/** The type of system messages about a mail. */
const MAIL_SEEN = 8

/** Sends a request about a message or a conversation once, with a loading indicator. */
type Send = <Data>(
  id: string,
  request: () => Promise<Reply<Data>>,
  title: string,
) => Promise<Reply<Data> | undefined>

/**
 * Keeps the state of the receipt popup and signs for the member. `showReaders` and `showSigners`
 * choose a message and the kind of list, from which `rows` and `total` follow; `sign` and
 * `signAll` don't touch the popup.
 */
export class Receipts {
  /** Which list is open: who has signed a notice, or who has read a message. */
  popupFlag: '' | 'notice' | 'msgnum' = ''
  /**
   * Stays undefined until a list is opened for the first time; `rows` is empty until then.
   */
  popupItem?: ChatItem

  constructor(
    readonly chat: Chat,
    readonly send: Send,
  ) {
    // The proxy takes the place of the instance, so getters and methods called on it are tracked.
    // Being shallow, it notices a new `popupItem` but not a change within the item.
    return shallowReactive(this)
  }

  /**
   * Worked out at each access from the current thread, so new read positions show up in an open
   * list.
   */
  get rows(): ReaderRow[] {
    const { popupItem: item, popupFlag } = this
    if (!item) return []
    const { roster, readids } = this.chat.thread
    return popupFlag === 'notice'
      ? roster.signers(item.reader)
      : roster.readers(roster.getReaderes(readids), item)
  }

  /**
   * Can differ from the number of rows: for a guardian, the total of signers is the class's
   * `stunum`, while `rows` only has the students in the loaded contact list.
   */
  get total(): number {
    const { getNoticeTotal, getReadTotal } = this.chat.thread.roster
    return this.popupFlag === 'notice' ? getNoticeTotal : getReadTotal
  }

  showReaders(item: ChatItem): void {
    const { to, roster } = this.chat.thread
    // The type needs its own test, because the roster's read total is 1 outside groups.
    if (to.type !== 'group' || !roster.getReadTotal) return
    this.popupItem = item
    this.popupFlag = 'msgnum'
  }

  async showSigners(item: ChatItem): Promise<void> {
    if (!this.chat.thread.roster.getNoticeTotal || !item.cid) return
    const request = () => api.getChatRead<string>({ cid: item.cid, mid: ownCode(), sid: item.id })
    // The `cid` identifies the request, so looking up the signers and signing the same message
    // share one id, while `signAll` uses the conversation's.
    const reply = await this.send(item.cid, request, '查阅中...')
    if (!reply || !succeeded(reply)) return toast(reply?.msg)
    // Written before `popupItem` is set: the proxy wouldn't notice this change by itself, but
    // setting the item makes the rows follow.
    item.reader = toText(reply.data)
    this.popupItem = item
    this.popupFlag = 'notice'
  }

  /** Signs a notice, or confirms a mail. */
  async sign(item: ChatItem): Promise<void> {
    const { thread } = this.chat
    const key = isNotice(item) ? 'notice' : isMail(item) && 'email'
    const mid = ownCode()
    // Tested before `item.read`, so a guardian or teacher gets this hint even for a mail that is
    // confirmed already.
    if (key === 'email' && !isStudent(mid)) return toast('留言要求学生阅读')
    if (!key || item.read) return
    const request = () => api.setChatRead<number>({ cid: item.cid, mid, key, sid: item.id })
    const reply = await this.send(item.cid, request, '确认中...')
    // A missing reply, an error and a count of 0 all end here, before the message is marked as
    // read.
    if (!reply || !succeeded(reply) || whole(reply.data) <= 0) return toast(reply?.msg)
    thread.setMsgListRead(item)
    if (key === 'email') return tellGuardian(item)
    // In a class the roster's signers are students, so a teacher's own signature doesn't raise the
    // number shown.
    toast(isStaff(mid) && isClassChat(item.id) ? '只统计学生签收数量' : '通知已签收')
  }

  /**
   * Signs all notices of the conversation with one request. Refusing the question, or a reply
   * without data, leaves the counters as they are.
   */
  async signAll(): Promise<void> {
    const { thread, app } = this.chat
    if (!(await confirm('全部确认吗?'))) return
    const request = () => api.setNoticeAllRead<boolean>({ mid: ownCode(), sid: thread.to.id })
    const reply = await this.send(thread.to.id, request, '确认中...')
    if (!reply || !succeeded(reply) || empty(reply.data)) return
    // The remaining number is that of the mails: 4 notices and 1 mail leave `num` at 1.
    changeEntry(app, thread.to.id, ({ email }) => ({ notice: 0, num: whole(email) }))
    thread.kept = undefined
  }
}

/**
 * Runs after the mail was marked as read, so a failure here only changes the hint and doesn't undo
 * the confirmation. The receiver is the mail's sender.
 */
async function tellGuardian({ send, content }: ChatItem): Promise<void> {
  const remark = `留言:${getText(content)},孩子已经查看`
  const reply = await api.addMessage({ send: ownCode(), receive: send, remark, msg_type: MAIL_SEEN })
  toast(succeeded(reply) ? '已通知家长' : reply.msg)
}

/** Calls a member. For students without a phone, calls a guardian. */
export async function dial({ fromid, mobile }: MemberRow): Promise<void> {
  if (mobile) return callNumber(mobile)
  const guardians = getStuPar(fromid)
  // Without a phone number and without guardians there is nobody to offer, so nothing happens.
  if (!guardians.length) return
  const index = await choose(guardians.map(({ username, mobile }) => `${username} ${mobile}`))
  if (index !== undefined) callNumber(guardians[index].mobile)
}

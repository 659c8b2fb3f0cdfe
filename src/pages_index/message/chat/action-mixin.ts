import { defineComponent } from 'vue'
import { describeMessage } from '@/app/chat-kinds'
import { confirm } from '@/common/dialogs'
import type { MenuEntry } from '@/kit/popmenu/qor-popmenu.vue'
import { succeeded } from '@/lib/http'
import { getServerUnixTime } from '@/lib/time'
import { $uStore } from '@/store'
import { changeEntry, ownCode, removeEntry, toggled } from '../conversation'
import { inMode } from './compose'
import {
  copyOf,
  isSameCopy,
  menuFor,
  MOST_COPIES,
  readCopy,
  shareFailureText,
  withCopy,
  type CopyItem,
} from './copies'
import { chatFilesMixin } from './files-mixin'
import { ALL } from './history'
import { getSrc, isNotice, mediumOf, type ChatItem } from './item'
import { chatSend } from './outbox'
import type { Thread } from './thread'

const RELAY_PAUSE = 500
const STORAGE_REASON = '用于文件保存到本地存储，方便转发或分享'

/** What is done with a message on the screen: revoking, saving, sharing, copying and forwarding. */
export const chatActionMixin = defineComponent({
  mixins: [chatFilesMixin],

  data: () => ({
    menuShow: false,
    x: 50,
    y: 50,
    menuData: [] as MenuEntry[],
    msgItem: undefined as ChatItem | undefined,
    mutiFlag: false,
    mutiArr: [] as number[],
    relayArr: [] as CopyItem[],
    /** How many of the chosen entries have been sent. */
    relayIndex: 0,
    /** Set during a forwarding run; cancels its next step. */
    cancelRelay: undefined as (() => void) | undefined,
  }),

  computed: {
    copies(): CopyItem[] {
      return this.vuex_copy.map(readCopy)
    },
    copyids(): number[] {
      return this.copies.flatMap(({ cid }) => cid ?? [])
    },
  },

  watch: {
    thread() {
      this.endRelay()
      this.cancelMuti()
    },
    /** Closing the drawer moves the messages, and the menu would point at another one. */
    menuShow(isOpen: boolean) {
      if (!isOpen) this.drawerflag = ''
    },
  },

  methods: {
    bindLongMsg(item: ChatItem, { clientX, clientY }: PointerEvent) {
      if (this.mutiFlag || !item.cid) return
      this.msgItem = item
      this.x = clientX
      this.y = clientY
      this.menuData = menuFor(item, this.thread.to.type, this.roles.headerFlag, getServerUnixTime())
      this.menuShow = true
    },

    tapPopup({ flag }: MenuEntry) {
      const item = this.msgItem
      if (!item) return
      if (flag === 'revoke') void this.delChat(item)
      if (flag === 'copy') void this.copy(item)
      if (flag === 'save') void this.save(item)
      if (flag === 'share') void this.share(item)
      if (flag !== 'muti') return
      this.mutiFlag = true
      this.mutiArr = this.copyids.filter((cid) => this.history.find(cid))
    },

    async delChat({ cid }: ChatItem) {
      const { thread } = this
      const reply = await this.$fn.api.setChatDel({ mid: ownCode(), sid: thread.to.id, cid, type: 'msg' })
      if (!succeeded(reply)) return this.$fn.toast(reply.msg)
      for (const list of thread.lists) list.remove((item) => item.cid === cid)
      this.showLastInList(thread)
      this.$fn.toast('撤回成功')
    },

    /** Only the unfiltered list knows the last message; without it the service is asked. */
    showLastInList({ lists, to }: Thread) {
      const whole = lists.find(({ moreindex }) => moreindex === ALL)
      const last = whole?.contentArr.findLast(({ cid }) => cid)
      if (last) {
        const { content, msg, timestamp, send } = last
        changeEntry(this.$app, to.id, () => ({
          content: describeMessage(content, msg, last).label,
          msg,
          timestamp,
          send,
        }))
      } else if (whole && !whole.moredata) removeEntry(this.$app, to.id)
      else void this.$app.getMsgList()
    },

    storeCopies(list: CopyItem[], done: string) {
      $uStore('vuex_copy', list.slice(0, MOST_COPIES))
      this.$fn.toast(list.length > MOST_COPIES ? '转发数已20个' : done)
    },

    async copy(item: ChatItem) {
      const entry = copyOf(item, this.$app.getMedia(item))
      const written = await this.$fn.uniapi.clipboard(entry.text).catch(() => undefined)
      if (written !== undefined) this.storeCopies(withCopy(this.copies, entry), '复制成功')
    },

    async isAllowed(kind: string, reason: string): Promise<boolean> {
      return (await this.$native.judgePermission(kind, null, reason)).code === 1
    },

    async save(item: ChatItem) {
      const url = this.getLinkSrc(getSrc(item))
      const medium = isNotice(item) ? 'file' : mediumOf(item)
      if (medium === 'image') {
        if (await this.isAllowed('album', '用于聊天保存图片到相册')) await this.saveImage(url)
      } else if (medium === 'video') {
        if (await this.isAllowed('album', '用于聊天保存视频到相册')) await this.saveVideo(url)
      } else if (await this.isAllowed('storage', STORAGE_REASON)) {
        const path = await this.saveFile(url)
        if (path) this.$fn.toast(`保存路径:${path}`)
      }
    },

    async share(item: ChatItem) {
      if (!(await this.isAllowed('storage', STORAGE_REASON))) return
      const path = await this.saveFile(this.getLinkSrc(getSrc(item)))
      if (!path) return this.$fn.toast('转发失败')
      await this.$app
        .shareFile(this.$native.File.getFileLocalURL(path))
        .catch((failure: unknown) => this.$fn.toast(shareFailureText(failure)))
    },

    addMuti({ cid }: ChatItem) {
      this.mutiArr = toggled(this.mutiArr, cid)
    },

    cancelMuti() {
      this.mutiFlag = false
      this.mutiArr = []
    },

    addCopy() {
      if (!this.mutiArr.length) return
      const checked = this.contentArr.filter(({ cid }) => this.mutiArr.includes(cid))
      const entries = checked.map((item) => ({ ...copyOf(item, this.$app.getMedia(item)), cid: item.cid }))
      this.cancelMuti()
      this.storeCopies(entries.reduce(withCopy, this.copies), '成功加入转发列表')
    },

    delCopy(entry: CopyItem) {
      if (this.cancelRelay) return
      const others = (list: CopyItem[]) => list.filter((other) => !isSameCopy(other, entry))
      this.relayArr = others(this.relayArr)
      this.storeCopies(others(this.copies), '删除转发内容')
      if (!this.copies.length) this.popupFlag = ''
    },

    clearCopy() {
      this.storeCopies([], '清空转发列表')
      this.endRelay()
    },

    bindRelay(long = false) {
      if (long) void this.confirmRelay()
      else this.popupFlag = 'relay'
    },

    /** The choice stands still during a run, or entries would be skipped or sent twice. */
    addRelay(entry: CopyItem) {
      if (this.cancelRelay) return
      const others = this.relayArr.filter((other) => !isSameCopy(other, entry))
      this.relayArr = others.length < this.relayArr.length ? others : [...others, entry]
    },

    async confirmRelay() {
      if (this.cancelRelay) return
      if (!this.relayArr.length) {
        if (!(await confirm('全部转发吗？'))) return this.endRelay()
        this.relayArr = this.copies
      }
      this.startRelay()
    },

    startRelay() {
      const entry = this.relayArr.at(this.relayIndex)
      if (!entry) {
        this.endRelay()
        return this.$fn.toast('转发完成')
      }
      chatSend(this.$app, this.thread.getCurcontent(inMode(entry, this.thread.draweritemflag)))
      this.relayIndex += 1
      this.cancelRelay = this.$later(this.startRelay, RELAY_PAUSE)
    },

    endRelay() {
      this.cancelRelay?.()
      this.cancelRelay = undefined
      this.relayArr = []
      this.relayIndex = 0
      if (this.popupFlag === 'relay') this.popupFlag = ''
    },
  },
})

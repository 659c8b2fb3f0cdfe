/*
 * Takes in one shared file and sends it to the chosen chats. `repostMessage` stores the file, taps
 * on rows fill `repostList`, and `relay` uploads the file if it has no URL yet, then sends the
 * message to one receiver after another. `attempt` ties a running `relay` to the state it started
 * from: once it is cleared or replaced, the loop stops before the next receiver. `served` and
 * `relayUuid` outlast a failed attempt, so a further `relay` goes on with the same message where
 * the last one stopped.
 */
import { defineComponent } from 'vue'
import { isNotUploaded, isQueued, reasonText, sendFailureText } from '@/app/chat-files'
import { uploadConfig } from '@/common/files'
import { $base } from '@/config/base'
import { getFileLimit } from '@/lib/file'
import { uuid } from '@/lib/str'
import { toast, upload } from '@/lib/uniapi'
import { empty, isRecord } from '@/lib/utils'
import { pages } from '@/runtime/pages'
import { $uStore, state, type Open, type SharedFile } from '@/store'
import { codeOf, type Target } from './lists'
import { contentOf, getRepostitem, MOST_TARGETS, permissionFor, type RepostItem } from './relay'

const UPLOAD_TIMEOUT = 180000
const BAR_REST = 1000

function uploadOptions() {
  const user: Open = state.vuex_user
  const unit = user[$base.appunit]
  const formData = {
    school_id: state.vuex_user.userInfo?.school_id ?? 0,
    unit: $base.appunit,
    unit_id: isRecord(unit) ? Number(unit.id) : 0,
  }
  return { ...uploadConfig(), formData, timeout: UPLOAD_TIMEOUT }
}

/** Lets the user choose the receivers of a shared file on the contacts tab. */
export const relayMixin = defineComponent({
  data: () => ({
    repostitem: undefined as RepostItem | undefined,
    repostList: [] as Target[],
    repostmulti: false,
    show: false,
    relayIndex: 0,
    progress: 0,
    granted: { album: false, storage: false },
    /** The codes of the receivers to whom the file was already sent, or for whom it is queued. */
    served: [] as string[],
    /** The uuid of the message with the file, the same for all receivers. */
    relayUuid: '',
    /** Identifies the current attempt, from tapping "分享" until it ends or is cancelled. */
    attempt: undefined as symbol | undefined,
    /** The upload of the file. It continues even if the attempt is cancelled. */
    uploading: undefined as Promise<void> | undefined,
  }),

  computed: {
    getReposttext(): string {
      if (!this.repostmulti) return '多选'
      return this.repostList.length ? `发送(${this.repostList.length})` : '单选'
    },
    scrollid(): string {
      const last = this.repostList.at(-1)
      return last ? `repost-${codeOf(last)}` : ''
    },
  },

  events: {
    'repost-message'(file) {
      // The event can arrive while another page is in front, so the file is taken only if this
      // page is the current one.
      if (!empty(file) && pages.current()?.id === this.$page.id) void this.repostMessage(file)
    },
  },

  onHide() {
    // The system's permission prompt also hides the tab, in which case the file must be kept.
    if (!this.repostitem || this.granted[permissionFor(this.repostitem)]) this.resetRelay()
  },

  methods: {
    async repostMessage(file: SharedFile) {
      // A stored entry with the same path and a URL wins over the given file, which spares a
      // second upload.
      const item = getRepostitem(
        this.vuex_repost.find(({ filePath, url }) => filePath === file.filePath && url) ?? file,
      )
      this.cancelRelay()
      this.repostitem = item
      this.relayUuid = uuid()
      this.served = []
      // An upload of the former file may still be running. If its promise stayed here, `relay`
      // would wait for it instead of uploading the new file.
      this.uploading = undefined
      const kind = permissionFor(item)
      // The flag stays false until the user has answered, and that is how `onHide` tells a hiding
      // caused by the prompt from a real one.
      this.granted[kind] ||= await this.$native.offerPermission(kind)
      await this.$app.removeSchemes()
    },

    /** Whether a receiver is selected; undefined if only one can be chosen, so that rows have no check mark. */
    checkOf(target: Target): boolean | undefined {
      return this.repostmulti ? this.repostList.some((other) => codeOf(other) === codeOf(target)) : undefined
    },

    clicks(target: Target) {
      if (!this.repostmulti) {
        this.repostList = [target]
        this.show = true
      } else if (this.checkOf(target))
        this.repostList = this.repostList.filter((other) => codeOf(other) !== codeOf(target))
      else if (this.repostList.length < MOST_TARGETS) this.repostList.push(target)
      else toast('分享限制最多9个')
    },

    switchRepost() {
      if (this.repostmulti && this.repostList.length) this.show = true
      else this.repostmulti = !this.repostmulti
    },

    async relay() {
      const item = this.repostitem
      if (!this.isLogin) return toast('请先登录')
      if (!this.repostList.length) return toast('未选择转发对象')
      if (!item) return toast('未选择转发文件')
      if (empty(this.vuex_chat.mine)) return toast('请重新登录')
      const tooLarge = item.url ? '' : getFileLimit(item)
      if (tooLarge || this.attempt) return toast(tooLarge)
      const attempt = (this.attempt = Symbol())
      // A try that follows a cancelled one joins the upload still running. `uploadFile` catches a
      // failed upload itself, so the URL alone tells whether to go on.
      if (!item.url) await (this.uploading ??= this.uploadFile(item))
      if (item.url) await this.confirmRelay(item, attempt)
      // A cancelled attempt may get here after a new one has begun, and must not end that one.
      if (this.attempt === attempt) this.attempt = undefined
    },

    async uploadFile(item: RepostItem) {
      const showProgress = ({ progress }: { progress: number }) => {
        // The bar only moves forward, and stands still for an upload whose file was replaced or
        // whose attempt was cancelled.
        if (this.attempt && this.repostitem === item) this.progress = Math.max(this.progress, progress)
      }
      try {
        const { status, url } = (await upload(item.path, uploadOptions(), showProgress, false)).data
        this.$later(() => (this.progress = 0), BAR_REST)
        if (Number(status) !== 200 || !url) return
        item.url = url
        // The URL is kept in the store even after a cancellation, so that `repostMessage` finds it
        // when the same file is shared again.
        const files = this.vuex_repost.map((file) => (file.filePath === item.filePath ? { ...item } : file))
        $uStore('vuex_repost', files)
      } catch (reason) {
        toast(reasonText(reason))
      } finally {
        // Clearing the promise allows another upload after a failure. If another file has taken
        // over, the promise may belong to that one and stays.
        if (this.repostitem === item) this.uploading = undefined
      }
    },

    async confirmRelay(item: RepostItem, attempt: symbol) {
      const content = contentOf(item)
      if (isNotUploaded(content)) return toast('文件上传未成功')
      const message = { ...this.vuex_chat.mine, uuid: this.relayUuid, msg: item.msg, content }
      // `repostMessage` puts a new array in `served`. This reference makes a send that ends late
      // mark its receiver in the list of its own file.
      const { served } = this
      let notice = '分享完成'
      for (const [position, target] of this.repostList.entries()) {
        if (this.attempt !== attempt) return
        if (served.includes(codeOf(target))) continue
        const failure = await this.$app
          .chatSend(message, this.$app.getChatTo(target) || {})
          .then(() => '', reasonText)
        // A queued message is sent automatically.
        if (isQueued(failure)) notice = sendFailureText(failure)
        else if (failure) return
        // Reached after a success or a queued send. Any other failure has returned before, so its
        // receiver is tried again next time.
        served.push(codeOf(target))
        this.relayIndex = position
      }
      // The loop doesn't check after its last send. Without this line a cancelled attempt could
      // wipe a file shared in the meantime.
      if (this.attempt !== attempt) return
      this.resetRelay()
      toast(notice)
    },

    // Keeps the file, the receivers, `served` and the upload, so the user can try again.
    cancelRelay() {
      this.show = false
      this.relayIndex = 0
      this.progress = 0
      this.attempt = undefined
    },

    resetRelay() {
      this.cancelRelay()
      this.repostmulti = false
      this.repostitem = undefined
      this.repostList = []
    },
  },
})

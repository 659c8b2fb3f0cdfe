/*
 * Sends what the member types, picks or shares from elsewhere. Text goes straight to the outbox,
 * while images, videos and files meet in `sendMedia`, which separates content that already has an
 * address from local files that must be uploaded first. The thread is handed along as an argument,
 * so content picked in one conversation still goes there if another is shown when the picker
 * returns. Outgoing messages are built by `thread.getCurcontent`, in the mode the thread has at
 * that time.
 */
import { defineComponent } from 'vue'
import { whole } from '@/app/conversations'
import { confirm } from '@/common/dialogs'
import { readableName } from '@/common/shared-file'
import type FilePicker from '@/kit/file-picker/qor-file-picker.vue'
import { getFileName, isFileType } from '@/lib/file'
import type { PickResult } from '@/lib/pickers/options'
import { toText } from '@/lib/utils'
import { pages } from '@/runtime/pages'
import type { SharedFile } from '@/store'
import { findEntry } from '../conversation'
import { chatActionMixin } from './action-mixin'
import { cleanText, fileContent, inMode, isReceipt, textMessage, type OutgoingFile } from './compose'
import { chatMsgType, type ChatItem, type Content } from './item'
import { chatSend, uploadBatch, uploadconfig } from './outbox'
import type { Thread } from './thread'

const LOCATION_PAGE = '/pages_index/message/location'

/** A medium's content, with its local file unless it is uploaded already. */
type Attachment = Content & { path?: string }

/**
 * An uploaded address wins over the local path: `/a.jpg` alone gives `img[/a.jpg]` and keeps the
 * path, but with the address `u` it gives `img[u]` and no path, so nothing is uploaded.
 */
function attachment(kind: 'image' | 'video', path: string, url = ''): Attachment {
  const content = `${kind === 'image' ? 'img' : 'video'}[${url || path}]`
  return { content, msg: chatMsgType[kind], path: url ? undefined : path }
}

/** Sending. Each sender notes the conversation before it waits for a picker or a dialog. */
export const chatSendMixin = defineComponent({
  mixins: [chatActionMixin],

  computed: { uploadconfig },

  events: {
    'repost-message'(file) {
      // Only the uppermost chat takes it, also from under its photo page.
      const taker = pages.stack().findLast(({ route }) => `/${route}` !== LOCATION_PAGE)
      // Several open chats can receive the event, so each compares itself with the taker and just
      // one sends the file.
      if (file && taker?.id === this.$page.id) void this.sendRepost(file)
    },
  },

  methods: {
    sendText() {
      const { thread } = this
      const text = cleanText(thread.content)
      if (!text) return
      const isUnsigned = thread.to.type === 'group' && whole(findEntry(thread.to.id)?.notice) > 0
      // The text stays: such a word may stand in a long message.
      if (isUnsigned && isReceipt(text)) return this.$fn.toast('有通知未确认')
      thread.content = ''
      this.popInput = false
      // Entries added by selecting messages carry a `cid`. The first one without it is passed on
      // with the typed text.
      const copied = this.copies.find(({ cid }) => !cid)
      // Must come before `setMode('')`, since the message depends on the mode that is reset there.
      // With `drawerlock`, the mode stays for the next text.
      const { content, msg } = textMessage(text, thread.draweritemflag, copied)
      if (!thread.drawerlock) thread.setMode('')
      if (content) chatSend(this.$app, thread.getCurcontent({ content, msg }))
    },

    // Builds the whole batch before anything is sent. Of three attachments with one uploaded
    // already, one is sent at once and two go to `uploadBatch`.
    sendMedia(thread: Thread, attachments: Attachment[]) {
      const batch = attachments.map(({ path, ...message }) => {
        // The mode is read anew for each attachment, because `endNotice` runs after each one and
        // may affect the next.
        const outgoing = thread.getCurcontent(inMode(message, thread.draweritemflag), path)
        thread.endNotice()
        return outgoing
      })
      for (const outgoing of batch) if (!outgoing.item.path) chatSend(this.$app, outgoing)
      void uploadBatch(
        this.$app,
        batch.filter(({ item }) => item.path),
      )
    },

    // Uses the existing item again instead of building a new message, so the retry belongs to the
    // message already in the list.
    retryUpload(item: ChatItem) {
      const { mine, to } = this.thread
      void uploadBatch(this.$app, [{ item, mine, to }])
    },

    // Notes the thread when the picker opens, and gives it to `take` with the result.
    pick(kind: string, take: (result: PickResult, thread: Thread) => void) {
      const { thread } = this
      const picker = this.$refs.filepicker as InstanceType<typeof FilePicker>
      void picker.chooseSelect(kind, (result) => {
        take(result, thread)
        return true
      })
    },

    sendImage() {
      this.pick('image', ({ tempFiles }, thread) =>
        this.sendMedia(
          thread,
          tempFiles.map(({ path }) => attachment('image', path)),
        ),
      )
    },

    // Only the first video is sent, even if the picker returns more; an empty result sends
    // nothing.
    sendVideo() {
      this.pick('video', ({ tempFiles }, thread) =>
        this.sendMedia(
          thread,
          tempFiles.slice(0, 1).map(({ path }) => attachment('video', path)),
        ),
      )
    },

    sendFile() {
      this.pick('file', ({ tempFiles: [file] }, thread) => this.sendDocument(thread, file))
    },

    // An empty pick leaves `file` undefined; the default turns that into a missing path and so
    // into the hint.
    sendDocument(thread: Thread, file: OutgoingFile = {}) {
      const { path, url } = file
      if (!path) return this.$fn.toast('没有文件')
      // The ending in the path decides the type, and the picker's own type only fills in if there
      // is none.
      const type = (getFileName(path) || [])[2] || file.type
      const content = fileContent(url || path, { ...file, type })
      this.sendMedia(thread, [{ content, msg: chatMsgType.file, path: url ? undefined : path }])
    },

    // The location is sent as a picture: the page returns the path of an image, and an empty path
    // is ignored.
    async sendLocation() {
      const { thread } = this
      if ((await this.$native.judgePermission('camera')).code !== 1) return
      const locationData = (path: string) => path && this.sendMedia(thread, [attachment('image', path)])
      this.go(LOCATION_PAGE, { events: { locationData } })
    },

    async sendRepost(shared: SharedFile) {
      const { thread } = this
      if (!this.vuex_repost.length) return
      const name = readableName(shared.fileName || (getFileName(shared.filePath) || [])[3] || '')
      if (await confirm(`发送:${name}吗`)) this.sendShared(thread, { ...shared, name })
      // Also runs after a refusal, so a declined file is cleared as well.
      await this.$app.removeSchemes()
    },

    // A `filePath` is required even if `path` is given, as it is also the key for finding the
    // address in `vuex_repost`. With an address found there, the file isn't uploaded again.
    sendShared(thread: Thread, { filePath, name, size, ...shared }: SharedFile) {
      const path = filePath && (shared.path || this.$native.File.getFileLocalURL(filePath))
      if (!path) return this.$fn.toast('文件不存在')
      const url = toText(shared.url || this.vuex_repost.find((file) => file.filePath === filePath)?.url)
      const kind = isFileType(path)
      if (kind === 'image' || kind === 'video') this.sendMedia(thread, [attachment(kind, path, url)])
      else this.sendDocument(thread, { path, url, name, size })
    },
  },
})

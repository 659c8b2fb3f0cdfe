/** Sends messages. Each method remembers the conversation first, since the user may open another one during a dialog. */
import { whole } from '@/app/conversations'
import { confirm } from '@/common/dialogs'
import { readableName } from '@/common/shared-file'
import type FilePicker from '@/kit/file-picker/qor-file-picker.vue'
import { chatMsgType } from '@/lib/chat-content'
import { getFileName, isFileType } from '@/lib/file'
import { $native } from '@/lib/native'
import type { PickResult } from '@/lib/pickers/options'
import { go, mustSignIn, toast } from '@/lib/uniapi'
import { toText } from '@/lib/utils'
import { state, type SharedFile } from '@/store'
import { findEntry } from '../conversation'
import type { Chat } from './chat'
import {
  cleanText,
  fileContent,
  hasInsults,
  inMode,
  isReceipt,
  textMessage,
  type OutgoingFile,
} from './compose'
import { readCopy } from './copies'
import { type ChatItem, type Content } from './item'
import { chatSend, sendAgain, uploadBatch } from './outbox'
import type { Thread } from './thread'

export const LOCATION_PAGE = '/pages_index/message/location'

/** The content of a message with a file. `path` is its local path, unless it is already uploaded. */
type Attachment = Content & { path?: string }

function attachment(kind: 'image' | 'video', path: string, url = ''): Attachment {
  const { msg, tag } = chatMsgType[kind]
  return { content: `${tag}${url || path}]`, msg, path: url ? undefined : path }
}

export class Sender {
  constructor(
    readonly chat: Chat,
    /** Returns the page's hidden `qor-file-picker`. */
    readonly picker: () => InstanceType<typeof FilePicker>,
  ) {}

  /** Sends the typed text. Returns false if it wasn't sent, so that it stays in the field. */
  text(): boolean {
    const { thread, app } = this.chat
    const typed = thread.content
    const text = cleanText(typed)
    if (!text) {
      toast('没有可发送的内容')
      return false
    }
    if (mustSignIn()) return false
    const isUnsigned = thread.to.type === 'group' && whole(findEntry(thread.to.id)?.notice) > 0
    // Don't delete the text, which may be long and only contain such a word.
    if (isUnsigned && isReceipt(text)) {
      toast('有通知未确认')
      return false
    }
    thread.content = ''
    const copied = state.vuex_copy.map(readCopy).find(({ cid }) => !cid)
    const { content, msg } = textMessage(text, thread.draweritemflag, copied)
    if (!thread.drawerlock) thread.setMode('')
    if (content) chatSend(app, thread.getCurcontent({ content, msg }))
    if (hasInsults(typed)) toast('不文明用语没有发出')
    return true
  }

  voice(thread: Thread, path: string, seconds: number): void {
    this.media(thread, [{ content: `voice(${path})[${seconds}]`, msg: chatMsgType.voice.msg, path }])
  }

  image(): void {
    this.pick('image', ({ tempFiles }, thread) =>
      this.media(
        thread,
        tempFiles.map(({ path }) => attachment('image', path)),
      ),
    )
  }

  video(): void {
    this.pick('video', ({ tempFiles }, thread) =>
      this.media(
        thread,
        tempFiles.slice(0, 1).map(({ path }) => attachment('video', path)),
      ),
    )
  }

  file(): void {
    this.pick('file', ({ tempFiles: [file] }, thread) => this.document(thread, file))
  }

  async location(): Promise<void> {
    if ((await $native.judgePermission('camera')).code === 1) go(LOCATION_PAGE)
  }

  /** Sends the photo taken on that page. */
  photo(path: string): void {
    this.media(this.chat.thread, [attachment('image', path)])
  }

  /** Sends a file shared from another app. */
  async shared(file: SharedFile): Promise<void> {
    const { thread, app } = this.chat
    if (!state.vuex_repost.length) return
    const name = readableName(file.fileName || (getFileName(file.filePath) || [])[3] || '')
    if (await confirm(`发送:${name}吗`)) this.sendShared(thread, { ...file, name })
    await app.removeSchemes()
  }

  retry(item: ChatItem): void {
    const { thread, app } = this.chat
    thread.append(item)
    sendAgain(app, { item, mine: thread.mine, to: thread.to })
  }

  private pick(kind: string, take: (result: PickResult, thread: Thread) => void): void {
    const { thread } = this.chat
    void this.picker().chooseSelect(kind, (result) => {
      take(result, thread)
      return true
    })
  }

  private media(thread: Thread, attachments: Attachment[]): void {
    const { app } = this.chat
    const batch = attachments.map(({ path, ...message }) => {
      const outgoing = thread.getCurcontent(inMode(message, thread.draweritemflag), path)
      thread.endNotice()
      return outgoing
    })
    for (const outgoing of batch) if (!outgoing.item.path) chatSend(app, outgoing)
    void uploadBatch(
      app,
      batch.filter(({ item }) => item.path),
    )
  }

  private document(thread: Thread, file: OutgoingFile = {}): void {
    const { path, url } = file
    if (!path) return toast('没有文件')
    const type = (getFileName(path) || [])[2] || file.type
    const content = fileContent(url || path, { ...file, type })
    this.media(thread, [{ content, msg: chatMsgType.file.msg, path: url ? undefined : path }])
  }

  private sendShared(thread: Thread, { filePath, name, size, ...shared }: SharedFile): void {
    const path = filePath && (shared.path || $native.File.getFileLocalURL(filePath))
    if (!path) return toast('文件不存在')
    const url = toText(shared.url || state.vuex_repost.find((file) => file.filePath === filePath)?.url)
    const kind = isFileType(path)
    if (kind === 'image' || kind === 'video') this.media(thread, [attachment(kind, path, url)])
    else this.document(thread, { path, url, name, size })
  }
}

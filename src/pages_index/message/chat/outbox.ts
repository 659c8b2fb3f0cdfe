/** Messages that are being sent. They continue after the page was closed, each to its own chat. */
import { shallowReactive } from 'vue'
import type { App } from '@/app/app'
import { isNotUploaded, isQueued, sendFailureText } from '@/app/chat-files'
import type { ChatTarget } from '@/app/chat-target'
import { isChatOpen } from '@/app/mixin-apppush'
import { uploadConfig } from '@/common/files'
import { sameId } from '@/common/list'
import { $native } from '@/lib/native'
import type { WaitingChat } from '@/lib/socket'
import { getServerUnixTime } from '@/lib/time'
import { toast, upload } from '@/lib/uniapi'
import { FAILED } from '@/lib/upload/form'
import { $uStore, state, type ChatIdentity } from '@/store'
import { ownCode } from '../conversation'
import { toItem, UPLOAD_FAILED, type ChatItem } from './item'
import { dropFile, isAwaited, keepFile, keptFiles } from './kept-files'

export interface Outgoing {
  item: ChatItem
  mine: ChatIdentity
  to: ChatTarget
}

/** Messages whose file is waiting, uploading or has failed. */
const unsent = new Set<ChatItem>()

export function ownItem(mine: ChatIdentity, to: ChatTarget, sentAt?: number): ChatItem {
  const row = { ...mine, send: mine.id, type: to.type, mine: true, timestamp: getServerUnixTime(sentAt) }
  return shallowReactive(toItem(row, to.id))
}

/** The member's messages in a conversation that the service hasn't stored yet, or has refused. */
export function pendingItems(app: App, to: ChatTarget): ChatItem[] {
  const itemsOf = (chats: WaitingChat[]) =>
    chats.filter((chat) => sameId(chat.to.id, to.id)).map(({ mine, sentAt }) => ownItem(mine, to, sentAt))
  const refused = itemsOf(app.$socket.refused)
  for (const item of refused) item.upload = UPLOAD_FAILED
  const uploading = [...unsent].filter(
    (item) => item.id === to.id && item.send === ownCode() && isAwaited(item),
  )
  return [...refused, ...itemsOf(app.$socket.unechoed), ...uploading]
}

/** Files that weren't uploaded when the app was closed. The user can tap to send them again. */
export async function interruptedItems(app: App, mine: ChatIdentity, to: ChatTarget): Promise<ChatItem[]> {
  const kept = await keptFiles(ownCode(), to.id)
  const known = new Set(pendingItems(app, to).map(({ uuid }) => uuid))
  const items = kept
    .filter(({ uuid }) => !known.has(uuid))
    .map((file) => Object.assign(ownItem(mine, to), file, { upload: UPLOAD_FAILED }))
  for (const item of items) unsent.add(item)
  return items
}

/** Passes a message to the App. Without a network, that rejects but queues the message, so it must not be sent again. */
export function chatSend(app: App, { item, mine, to }: Outgoing): void {
  const { uuid, content, msg } = item
  if (isNotUploaded(content)) {
    item.upload = UPLOAD_FAILED
    return toast('文件上传未成功')
  }
  app.chatSend({ ...mine, uuid, content, msg }, to).catch((reason: unknown) => {
    toast(sendFailureText(reason))
    if (!isQueued(reason)) item.upload = UPLOAD_FAILED
  })
}

function uploadconfig() {
  const config = uploadConfig()
  const school = state.vuex_user.school?.id
  return school ? { ...config, formData: { ...config.formData, school_id: school } } : config
}

/** Remembers the address of a file shared from another app, so that it needn't be uploaded again. */
function rememberAddress(path: string, url: string): void {
  const isSame = (file: { path: string; filePath: string }) =>
    file.path === path || $native.File.getFileLocalURL(file.filePath) === path
  if (!state.vuex_repost.some(isSame)) return
  const files = state.vuex_repost.map((file) => (isSame(file) ? { ...file, url } : file))
  $uStore('vuex_repost', files)
}

/**
 * Tells why the service has refused a file. Otherwise its mark is enough, except for those who have left the chat: they
 * don't see it, and are told which chat this is about.
 */
function reportUnsent({ id, username }: ChatTarget, failure: unknown): void {
  const reason = typeof failure === 'string' && failure !== FAILED ? failure : ''
  toast(isChatOpen(id) ? reason : `${username}：${reason || '文件没有发出'}`)
}

async function uploadFile(app: App, message: Outgoing): Promise<void> {
  const { item, to } = message
  const { path = '' } = item
  let failure: unknown
  const result = await upload(path, uploadconfig(), ({ progress }) => void (item.upload = progress)).catch(
    (reason: unknown) => void (failure = reason),
  )
  const url = result?.data.url
  // If another member has signed in, the message would be sent in their name.
  const isOwn = item.send === ownCode()
  if (!url || !isOwn) {
    item.upload = UPLOAD_FAILED
    if (isOwn) reportUnsent(to, failure)
    return
  }
  rememberAddress(path, url)
  Object.assign(item, { upload: undefined, content: item.content.replace(path, () => url) })
  unsent.delete(item)
  chatSend(app, message)
  dropFile(item)
}

/** Sends a message again, including its file, unless that is already uploaded. */
export function sendAgain(app: App, message: Outgoing): void {
  const { item } = message
  item.upload = undefined
  if (item.path && item.content.includes(item.path)) void uploadBatch(app, [message])
  else chatSend(app, message)
}

/** Uploads files one at a time, so that the messages arrive in the order in which they were chosen. */
export async function uploadBatch(app: App, batch: Outgoing[]): Promise<void> {
  for (const [place, { item }] of batch.entries()) {
    // Reset it, since the message may have failed before.
    item.upload = undefined
    unsent.add(item)
    void keepFile(item, place)
  }
  for (const message of batch) await uploadFile(app, message)
}

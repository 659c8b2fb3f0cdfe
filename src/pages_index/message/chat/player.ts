/** Plays voice messages and sounds in turn. */
import { shallowReactive } from 'vue'
import { whole } from '@/app/conversations'
import type AudioPlayer from '@/kit/audio/qor-audio.vue'
import { api } from '@/lib/api'
import { chatMsgType } from '@/lib/chat-content'
import { succeeded } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { ownCode } from '../conversation'
import type { Chat } from './chat'
import { getSrc, isNotice, type ChatItem } from './item'

export class Player {
  audiosrc = ''
  playing = false
  playitem?: ChatItem

  constructor(
    readonly chat: Chat,
    /** Returns the page's `qor-audio`, which only exists while there is something to play. */
    readonly audio: () => InstanceType<typeof AudioPlayer> | null | undefined,
  ) {
    return shallowReactive(this)
  }

  isPlaying({ scrollid }: ChatItem): boolean {
    return this.playing && this.playitem?.scrollid === scrollid
  }

  play(item: ChatItem): void {
    const src = getSrc(item)
    if (!src) return toast('没有音频文件')
    const isSame = this.playitem?.scrollid === item.scrollid
    this.playitem = item
    this.start(this.chat.app.getLinkSrc(src), isSame)
    // Listening to a notice doesn't sign it: it has its own button for that.
    if (!item.read && item.cid && !isNotice(item)) void this.markPlayed(item)
  }

  private start(src: string, isSameMessage: boolean): void {
    const audio = this.audio()
    if (src !== this.audiosrc || !audio) this.audiosrc = src
    else if (isSameMessage && this.playing) audio.pause()
    else {
      // A forwarded voice message has the same file as the original.
      if (!isSameMessage) audio.seek(0)
      audio.play()
    }
  }

  private async markPlayed(item: ChatItem): Promise<void> {
    const { thread } = this.chat
    // The service would mark all older messages as read, so wait until they were shown.
    if (thread.hidesUnread) return
    const reply = await api.setChatRead<number>({ cid: item.cid, mid: ownCode(), sid: item.id })
    if (succeeded(reply) && whole(reply.data) > 0) thread.setMsgListRead(item)
  }

  /** Called at the end of a sound. Plays the next voice message that wasn't heard yet. */
  next(): void {
    this.playing = false
    const ended = this.playitem
    if (ended?.msg !== chatMsgType.voice.msg) return
    const { contentArr } = this.chat
    const place = contentArr.findIndex(({ scrollid }) => scrollid === ended.scrollid)
    const next = contentArr
      .slice(place + 1)
      .find(({ msg, cid, read }) => msg === chatMsgType.voice.msg && cid && !read)
    if (place >= 0 && next) this.play(next)
  }

  stop(): void {
    this.audiosrc = ''
    this.playing = false
  }
}

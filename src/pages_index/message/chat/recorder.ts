/** Recording a voice message. */
import { shallowReactive } from 'vue'
import { $native } from '@/lib/native'
import { clock } from '@/runtime/clock'
import { record } from '@/runtime/media/recorder'
import type { Chat } from './chat'
import type { Sender } from './sender'

export class Recorder {
  recording = false
  /** In seconds. */
  recordLength = 0
  /** Stops listening to the App's recorder. Set from the start of a recording until its end. */
  endTake?: () => void

  constructor(
    readonly chat: Chat,
    readonly sender: Sender,
  ) {
    return shallowReactive(this)
  }

  /** Starts recording. The page only listens to the App's recorder while recording, as several chats may be open. */
  async start(): Promise<void> {
    const { thread } = this.chat
    const { code } = await $native.judgePermission('record')
    if (code !== 1 || this.endTake || this.chat.isClosed) return
    const stops = [
      record.on('start', () => {
        this.recording = true
        this.recordLength = 0
        const seconds = clock.setInterval(() => this.recordLength++, 1000)
        stops.push(() => clock.clearInterval(seconds))
      }),
      record.on('stop', ({ tempFilePath: path }) => {
        this.endTake?.()
        if (this.recordLength >= 1) this.sender.voice(thread, path, this.recordLength)
      }),
      record.on('error', () => this.endTake?.()),
    ]
    this.endTake = () => {
      for (const stop of stops) stop()
      this.recording = false
      this.endTake = undefined
    }
    await record.start()
  }

  stop(): void {
    if (!this.recording) return
    this.recording = false
    record.stop()
  }

  /** Called when the page closes: discards a recording that isn't finished. */
  close(): void {
    if (!this.endTake) return
    this.endTake()
    record.stop()
  }
}

import type { AttachItem } from '@/kit/attach/item'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'

export const KINDS = ['image', 'video', 'file', 'link'] as const
export type Kind = (typeof KINDS)[number]

/** `enable` is 1 after a successful check of the address, -1 after a failed one. */
export type Link = { name: string; url: string; enable?: number }
export type SendList = Partial<Record<Kind, Link[]>>

const TERMINAL_CODES = ['classLogin', 'personLogin', 'airDrop']
const MOST_RETRIES = 4
const RETRY_DELAY = 300

/** What is ready to be sent, each item with the `extra` fields; a kind without items is left out. */
export function sendList(lists: Record<Kind, AttachItem[]>, extra: object = {}): SendList {
  const ready = (kind: Kind) =>
    lists[kind].flatMap(({ name = '', url }) => (url ? { name, url, ...extra } : []))
  return Object.fromEntries(
    KINDS.map((kind) => [kind, ready(kind)] as const).filter(([, items]) => items.length),
  )
}

/** The terminal's id, which may be empty; nothing when the text is no terminal's code. */
export function terminalIn(text: string): string | undefined {
  const [command, clientid = ''] = text.split('+')
  return TERMINAL_CODES.includes(command) ? clientid : undefined
}

interface DeliveryPorts {
  /** Why nothing can be sent now; empty when it can. */
  obstacle(): string
  /** The target's connections; empty when it is offline. */
  findTarget(): Promise<unknown>
  send(target: unknown): Promise<unknown>
  wait(ms: number): Promise<void>
}

/** Sends the list to a terminal, once for a press, and retries while the socket fails. */
export class Delivery {
  /** From the press to the last attempt, so that a second press can't send the list again. */
  private sending = false
  /** Only a success resets it: after a failed series the next press gets a single attempt. */
  private errornum = 0

  async submit(ports: DeliveryPorts): Promise<void> {
    if (this.sending) return toast('请稍等投送完成')
    this.sending = true
    toast(await this.deliver(ports).finally(() => (this.sending = false)))
  }

  /** Gives the outcome as the text to show. */
  private async deliver(ports: DeliveryPorts): Promise<string> {
    const obstacle = ports.obstacle()
    if (obstacle) return obstacle
    try {
      const target = await ports.findTarget()
      if (empty(target)) return '对方不在线'
      await ports.send(target)
      this.errornum = 0
      return '文件已投送'
    } catch {
      if (this.errornum >= MOST_RETRIES) return '服务异常，请稍后再试'
      this.errornum++
      await ports.wait(RETRY_DELAY)
      return this.deliver(ports)
    }
  }
}

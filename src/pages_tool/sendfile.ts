import type { AttachItem } from '@/kit/attach/item'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'

export const KINDS = ['image', 'video', 'file', 'link'] as const
export type Kind = (typeof KINDS)[number]

/** A link. `enable` is 1 if its address was checked successfully, -1 if that has failed. */
export type Link = { name: string; url: string; enable?: number }
export type SendList = Partial<Record<Kind, Link[]>>

const TERMINAL_CODES = ['classLogin', 'personLogin', 'airDrop']
const MOST_RETRIES = 4
const RETRY_DELAY = 300

/** The items that can be sent, each with the `extra` fields. Kinds without any are left out. */
export function sendList(lists: Record<Kind, AttachItem[]>, extra: object = {}): SendList {
  const ready = (kind: Kind) =>
    lists[kind].flatMap(({ name = '', url }) => (url ? { name, url, ...extra } : []))
  return Object.fromEntries(
    KINDS.map((kind) => [kind, ready(kind)] as const).filter(([, items]) => items.length),
  )
}

/** The id in a terminal's code, which may be empty; undefined if the text is something else. */
export function terminalIn(text: string): string | undefined {
  const [command, clientid = ''] = text.split('+')
  return TERMINAL_CODES.includes(command) ? clientid : undefined
}

interface DeliveryPorts {
  /** Why nothing can be sent now; '' if it can. */
  obstacle(): string
  /** Finds the connections of the target; empty if it is offline. */
  findTarget(): Promise<unknown>
  send(target: unknown): Promise<unknown>
  wait(ms: number): Promise<void>
}

/** Sends a list to a terminal. If the socket fails, it tries again. */
export class Delivery {
  /** Whether it is being sent, including repetitions, so that another tap doesn't send it again. */
  private sending = false
  /**
   * How often sending has failed. Only reset after a success, so that after several failures the next tap only tries
   * once.
   */
  private errornum = 0

  async submit(ports: DeliveryPorts): Promise<void> {
    if (this.sending) return toast('请稍等投送完成')
    this.sending = true
    toast(await this.deliver(ports).finally(() => (this.sending = false)))
  }

  /** Sends the list, and returns the text to show. */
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

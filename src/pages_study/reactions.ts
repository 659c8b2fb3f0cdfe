// Rating, praise, favourite and play count. A reply changes the record that was on screen when it was asked for.
import { once } from '@/common/once'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { events } from '@/runtime/events'
import type { Loose } from '@/store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** A course has become a favourite, or is none any more. */
    'course-collect': []
  }
}

export type Reactions = {
  /** The average rating. */
  level?: Loose
  play?: Loose
  praise?: Loose
  /** 1 once the member has praised it. */
  praiseable?: Loose
  /** 1 for a favourite. */
  collect?: Loose
  plan_name?: string
}

/** A course or a library title, with the fields that name it in a request. */
export type Target = { record: Reactions } & (
  | { kind: 'course'; params: { id: string; memcode: string } }
  | { kind: 'title'; params: { title_id: string; memcode: string } }
)

const OPERATIONS = {
  course: { level: 'addSchoolInLevel', praise: 'addSchoolInPraise', play: 'addSchoolInPlay' },
  title: { level: 'addSchoolOutLevel', praise: 'addSchoolOutPraise', play: 'addSchoolOutPlay' },
} as const

export const countOf = (value?: Loose): number => Number(value) || 0

export const levelText = ({ level }: Reactions): string => (countOf(level) ? countOf(level).toFixed(1) : '0')

/** False when the rating didn't count. */
export async function addLevel({ kind, params, record }: Target, level: number): Promise<boolean> {
  const { data, msg } = await api[OPERATIONS[kind].level]<Loose>({ ...params, level })
  if (!empty(data)) record.level = data
  toast(msg)
  return !empty(data)
}

export async function addPraise({ kind, params, record }: Target): Promise<void> {
  const operation = OPERATIONS[kind].praise
  const reply = await once(`${operation} ${Object.values(params)}`, () => api[operation]<Loose>(params))
  if (!reply) return
  toast(reply.msg)
  if (!succeeded(reply)) return
  const isGiven = reply.msg === '点赞成功'
  // After a lost reply, the service takes back a praise that was never counted here.
  record.praise = isGiven ? reply.data : Math.max(countOf(record.praise) - countOf(record.praiseable), 0)
  record.praiseable = Number(isGiven)
}

export async function addCollect({ params, record }: Target): Promise<void> {
  const request = () => api.addSchoolInCollect<Loose>({ ...params, name: record.plan_name })
  const reply = await once(`addSchoolInCollect ${Object.values(params)}`, request)
  // No answer: the favourite is as it was.
  if (reply?.status === undefined) return
  // A favourite taken back has a status of its own, too, but `data` 1.
  const isDone = Number(reply.data) === 1
  const isRefused = !isDone && Number(reply.status) >= 400
  if (isDone || isRefused) toast(reply.msg)
  if (isRefused) return
  record.collect = Number(succeeded(reply))
  events.emit('course-collect')
}

/** Makes a page's `addPlay`, which doesn't report the same course or title twice in a row. */
export function playReporter(): (target: Target) => Promise<void> {
  let reported: string | undefined
  return async (target) => {
    const { kind, params, record } = target
    const id = target.kind === 'course' ? target.params.id : target.params.title_id
    if (id === reported) return
    reported = id
    const reply = await api[OPERATIONS[kind].play](params)
    if (reply.msg === '观看成功' && (kind === 'title' || succeeded(reply)))
      record.play = countOf(record.play) + 1
  }
}

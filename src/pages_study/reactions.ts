// Rating, liking and keeping courses, and counting views. A reply updates the record for which the request was sent.
import { once } from '@/common/once'
import { api } from '@/lib/api'
import { succeeded } from '@/lib/http'
import { toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { events } from '@/runtime/events'
import type { Loose } from '@/store'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** A course was marked as a favourite, or removed from them. */
    'course-collect': []
  }
}

export type Reactions = {
  /** The average rating. */
  level?: Loose
  play?: Loose
  praise?: Loose
  /** 1 if the member has liked it. */
  praiseable?: Loose
  /** 1 if it is a favourite. */
  collect?: Loose
  plan_name?: string
}

/** A course or library title, with the fields that identify it in a request. */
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

/** Sends a rating. Returns false if it wasn't accepted. */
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
  // If an earlier reply got lost, the service may remove a like that wasn't counted here.
  record.praise = isGiven ? reply.data : Math.max(countOf(record.praise) - countOf(record.praiseable), 0)
  record.praiseable = Number(isGiven)
}

export async function addCollect({ params, record }: Target): Promise<void> {
  const request = () => api.addSchoolInCollect<Loose>({ ...params, name: record.plan_name })
  const reply = await once(`addSchoolInCollect ${Object.values(params)}`, request)
  // Without a reply, nothing has changed.
  if (reply?.status === undefined) return
  // Removing a favourite returns another status, but also `data` 1.
  const isDone = Number(reply.data) === 1
  const isRefused = !isDone && Number(reply.status) >= 400
  if (isDone || isRefused) toast(reply.msg)
  if (isRefused) return
  record.collect = Number(succeeded(reply))
  events.emit('course-collect')
}

/** Creates a page's `addPlay`, which reports a view, but not the same course or title twice in a row. */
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

import { minuteText } from '@/common/times'
import type { AttachItem } from '@/kit/attach/item'
import { readAttachText, writeAttachText } from '@/kit/attach/text'
import { date, getDate } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'

export const STATUS = { pending: 0, agreed: 1, refused: 2 }

/** A visit as the service sends it. */
export interface VisitRecord {
  id: Loose
  /** The code of the reason. */
  type?: Loose
  /** The reason: in a list as text, elsewhere as code. */
  visittype: string
  visittext?: string
  name: string
  tel?: string
  car?: string
  /** The name and mobile number of the host. */
  recept?: string
  recepttel?: string
  start_time?: Loose
  create_time?: Loose
  number?: Loose
  photo?: string
  status: Loose
  /** 1 or 2, once the visitor has been at the gate. */
  result?: Loose
  result_time?: Loose
}

export interface VisitRow extends Omit<VisitRecord, 'photo'> {
  photo: AttachItem[]
}

export const toRow = (record: VisitRecord): VisitRow => ({
  ...record,
  photo: readAttachText(record.photo, { fields: 'url,time,name', kind: 'image', pairs: '|,' }, () => ''),
})

export const photoText = (photos: AttachItem[]): string =>
  writeAttachText(photos, { kind: 'image', pair: '|,' })

/** Whether the visit was approved for an earlier day, but the visitor never came to the gate. */
export function hasNotArrived({ status, result_time, start_time }: VisitRow, now: number): boolean {
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  return Number(status) === STATUS.agreed && empty(result_time) && getDate(start_time).getTime() < midnight
}

/** The facts about a visit: for the host those of the visitor, for the visitor those of the host. */
export function factsOf(visit: Omit<VisitRecord, 'photo'>, side: 'host' | 'visitor') {
  const [word, name, tel] =
    side === 'host' ? ['来访', visit.name, visit.tel] : ['预约', visit.recept, visit.recepttel]
  return {
    reason: { label: `${word}事由:`, text: visit.visittype },
    name: { label: `${word}姓名:`, text: name },
    tel: { label: '联系方式:', text: tel },
    number: { label: `${word}人数:`, text: `${visit.number ?? 1}人` },
    time: { label: `${word}时间:`, text: minuteText(visit.start_time) },
  }
}

/** What a question is about. At the gate, it warns about visits that are for a later day. */
export function aboutVisit({ name, start_time }: VisitRow, atGate: boolean): string {
  const start = minuteText(start_time)
  const isLater = start.split(' ')[0] > date('yy-mm-dd')
  return atGate && isLater ? `${name}\n不是今天，${start} 来访` : `${name} ${start}`
}

/** The facts on which a decision is based, by name. A visit that is no longer in the list counts as changed. */
export function decidedFacts(row?: VisitRow) {
  if (!row) return { 来访状态: '' }
  const { status, result, start_time, visittype, name, number, car } = row
  return {
    来访状态: `${status} ${result}`,
    来访时间: minuteText(start_time),
    来访事由: visittype,
    来访姓名: name,
    来访人数: `${number ?? 1}人`,
    车牌号: car,
  }
}

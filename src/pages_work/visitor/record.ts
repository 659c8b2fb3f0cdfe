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
  /** The reason's code. */
  type?: Loose
  /** In a list the reason in words; elsewhere its code. */
  visittype: string
  visittext?: string
  name: string
  tel?: string
  car?: string
  /** The host's name and mobile number. */
  recept?: string
  recepttel?: string
  start_time?: Loose
  create_time?: Loose
  number?: Loose
  photo?: string
  status: Loose
  /** 1 or 2 once the gate has seen the visitor. */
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

/** Agreed for an earlier day, and never seen at the gate. */
export function hasNotArrived({ status, result_time, start_time }: VisitRow, now: number): boolean {
  const midnight = new Date(now).setHours(0, 0, 0, 0)
  return Number(status) === STATUS.agreed && empty(result_time) && getDate(start_time).getTime() < midnight
}

/** What a list shows of a visit: the host reads about the visitor, the visitor about the host. */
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

/** Whom a question is about. The gate hears that a visit of a later day would be used up. */
export function aboutVisit({ name, start_time }: VisitRow, atGate: boolean): string {
  const start = minuteText(start_time)
  const isLater = start.split(' ')[0] > date('yy-mm-dd')
  return atGate && isLater ? `${name}\n不是今天，${start} 来访` : `${name} ${start}`
}

/** What an answer depends on, by its name; a visit that left the list has another status. */
export function decidedFacts(row?: VisitRow) {
  if (!row) return { 来访状态: '' }
  const { status, result, start_time, visittype, number } = row
  return { 来访状态: `${status} ${result}`, 来访时间: start_time, 来访事由: visittype, 来访人数: number }
}

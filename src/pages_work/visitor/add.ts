import { uploadConfig } from '@/common/files'
import { sameId } from '@/common/list'
import { minuteText } from '@/common/times'
import { $base } from '@/config/base'
import type { AttachItem } from '@/kit/attach/item'
import { required } from '@/kit/forms/rules'
import type { UploadOptions } from '@/lib/upload'
import { date, getDate } from '@/lib/time'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'
import { photoText, STATUS, toRow, type VisitRecord, type VisitRow } from './record'

export interface Reason {
  value: Loose
  text: string
}

/** The school or bureau to which a scanned code belongs. */
export interface VisitedUnit {
  id?: Loose
  name?: string
  /** Set if a visit needs neither a host nor details. */
  bureauable?: Loose
}

type VisitForm = Partial<Omit<VisitRow, 'photo'>>

export const REASONS: Reason[] = [
  { value: '53', text: '业务' },
  { value: '54', text: '应聘' },
  { value: '55', text: '拜访' },
  { value: '56', text: '家长' },
  { value: '57', text: '其他' },
]

const MOBILE = [{ pattern: /^1[1-9]\d{9}$/, errorMessage: '手机号格式不正确' }]

/** The explanation stands beside the reason, so whoever has only typed that must read what is missing. */
export const rulesFor = ({ visittext }: VisitForm) => ({
  name: required('姓名不能为空'),
  type: required(visittext ? '请点左侧选择事由' : '来访事由不能为空'),
  tel: MOBILE,
  recepttel: MOBILE,
  number: [{ pattern: /^[1-9]\d*$/, errorMessage: '来访人数至少1人' }],
})

const emptyForm = (): VisitForm => ({
  type: '',
  visittext: '',
  name: '',
  tel: '',
  car: '',
  recepttel: '',
  number: '',
})

/** What the visitor fills in: empty, or as it is stored. */
export function fieldsOf(row?: VisitRow) {
  const { photo, ...visit }: VisitForm & { photo?: AttachItem[] } = row ?? emptyForm()
  return { formData: { ...visit, start_time: minuteText(visit.start_time) }, annexList: photo ?? [] }
}

/** The reasons to choose from. Those of the service only replace the current ones if any is new. */
export function reasonsAfter(current: Reason[], received?: Reason[]): Reason[] {
  const isNew = ({ value }: Reason) => !current.some((known) => sameId(known.value, value))
  return Array.isArray(received) && received.some(isNew) ? received : current
}

export function memberUpload(unitId?: Loose): UploadOptions {
  const config = uploadConfig()
  return { ...config, formData: { ...config.formData, school_id: config.formData?.school_id || unitId || 0 } }
}

export function visitorUpload(openid: string, unitId?: Loose): UploadOptions {
  if (!openid) return {}
  return {
    url: `${$base.baseUrl}/api/Base/uploadBykey`,
    formData: { openid, ...(unitId ? { school_id: unitId } : {}) },
  }
}

/** A time that was chosen is sent as a number, any other as text. */
export function sentRecord(
  { type, start_time, ...form }: VisitForm,
  photos: AttachItem[],
  stored?: VisitRow,
) {
  const isChosen = start_time && start_time !== minuteText(stored?.start_time)
  return {
    status: STATUS.pending,
    result: 0,
    ...form,
    visittype: type,
    start_time: isChosen ? getDate(start_time).getTime() : start_time || date('yy-mm-dd hh:ii'),
    photo: photoText(photos),
    number: empty(form.number) ? 1 : form.number,
  }
}

/** A saved visit as a row for the list. */
export function savedRow(saved: VisitRecord, reasons: Reason[], visittext = ''): VisitRow {
  const reason = reasons.find(({ value }) => sameId(value, saved.visittype))
  const visittype = reason ? reason.text + (visittext && `(${visittext})`) : saved.visittype
  return { ...toRow(saved), visittype }
}

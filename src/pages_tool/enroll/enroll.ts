/*
 * Turns the chosen filters into request fields and into the buttons of the filter bar. Both rely
 * on '' meaning "not set". A status of 0 must therefore stay the text "0", since the number would
 * be falsy and would request all statuses.
 */
import type { Loose } from '@/store'
import { optionOf, STATUSES, TYPES, type EnrollRecord } from './record'

export type Times = { enrollstart?: Loose; enrollend?: Loose }

export interface EnrollList {
  rows?: EnrollRecord[]
  audit?: Loose
  auditnum?: Loose
  gradeArr?: Record<string, { grade_id: Loose; grade_name: string }>
  times?: Times
}

export const noFilters = () => ({ status: '', type: '', gradeids: '', memids: '' })

export type Filters = ReturnType<typeof noFilters>

/**
 * Without a status, the known ones are joined to "0,1,3,4". Outside check mode, the spread of
 * false adds no fields, so chosen teachers aren't sent.
 */
export function filterFields({ status, type, gradeids, memids }: Filters, checkMode: boolean) {
  return {
    status: status || STATUSES.map(({ value }) => value).join(),
    type,
    grade_id: gradeids,
    ...(checkMode && { check: 1, mem_ids: memids }),
  }
}

/** The buttons of the filter bar. They are highlighted if their filter is set or being chosen. */
export function filterBar(filters: Filters, checkMode: boolean, choosing: string) {
  const buttons: { flag: keyof Filters; text: string; hide?: boolean }[] = [
    { flag: 'status', text: optionOf(STATUSES, filters.status)?.text ?? '状态' },
    { flag: 'type', text: optionOf(TYPES, filters.type)?.text ?? '类型' },
    { flag: 'gradeids', text: '年级' },
    { flag: 'memids', text: '教师', hide: !checkMode },
  ]
  return buttons.map((button) => ({
    ...button,
    icon: 'down',
    active: Number(filters[button.flag] !== '' || choosing === button.flag),
  }))
}

/*
 * Covers the enrolment period, the filters and the region lookups. The clock is mocked for the
 * period test alone and restored at its end.
 */
import { expect, it, vi } from 'vitest'
import { clock } from '@/runtime/clock'
import { filterBar, filterFields, noFilters } from './enroll'
import { isInWindow } from './record'
import { getArea, regionCodes, regionWheels } from './regions'

it('counts both days into the window, as dates or as seconds', () => {
  vi.spyOn(clock, 'now').mockReturnValue(new Date(2026, 2, 9, 15).getTime())
  const midnight = new Date(2026, 2, 9).getTime() / 1000
  // Both limits are today's midnight, once as text and once as a number. The period still includes
  // 15:00, because only days are compared.
  expect(isInWindow(String(midnight), midnight)).toBe(true)
  expect(isInWindow('', '2026-03-09')).toBe(true)
  expect(isInWindow('2026-03-10', '')).toBe(false)
  // One second before midnight belongs to yesterday, so this period is over.
  expect(isInWindow('2026-03-01', midnight - 1)).toBe(false)
  vi.restoreAllMocks()
})

it('tells the status 0 from no status', () => {
  const waiting = { ...noFilters(), status: '0' }
  // An empty status asks for all four, while the text "0" is truthy and is kept as a filter of its
  // own.
  expect(filterFields(noFilters(), false).status).toBe('0,1,3,4')
  expect(filterFields(waiting, true)).toMatchObject({ status: '0', check: 1 })
  expect(filterBar(waiting, false, '')[0]).toMatchObject({ text: '等待面试', active: 1 })
  expect(filterBar(noFilters(), false, '')[0]).toMatchObject({ text: '状态', active: 0 })
})

it('reads regions by their shortened codes', () => {
  // "北京市" names both a province (11) and a city (1101). The search takes the first match, and
  // ascending keys put the province first.
  expect(['朝阳区', '北京市', ''].map(regionCodes.code)).toEqual([110105, 11, 0])
  expect([3405, 99, ''].map(regionCodes.name)).toEqual(['马鞍山市', '', ''])
  expect(regionCodes.city(11)).toEqual([{ i: 1101, v: '北京市' }])
  expect(regionCodes.county(1101, true)[110105]).toBe('朝阳区')
  expect([regionCodes.city(), regionCodes.county('', true)]).toEqual([[], {}])
})

it('finds a place on the wheels, and the first entry for an unknown name', () => {
  const wheels = regionWheels()
  expect(getArea(wheels, { province: '河北省', city: '唐山市', district: '路北区' })).toEqual([2, 1, 1])
  expect(getArea(wheels, { province: '河北省', city: '青禾市', district: '' })).toEqual([2, 0, 0])
})

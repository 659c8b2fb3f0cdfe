import { monthDays } from './months'

/** Festivals by month and day, such as "1-1". */
type Festivals = Record<string, string>

const TOMB_SWEEPING = '清明节'

const festivals: Festivals = {
  '1-1': '元旦',
  '2-14': '情人节',
  '5-1': '劳动节',
  '5-4': '青年节',
  '6-1': '儿童节',
  '9-10': '教师节',
  '10-1': '国庆节',
  '12-25': '圣诞节',
  '3-8': '妇女节',
  '3-12': '植树节',
  '4-1': '愚人节',
  '4-4': TOMB_SWEEPING,
  '5-12': '护士节',
  '7-1': '建党节',
  '8-1': '建军节',
  '12-24': '平安夜',
}

const lunarFestivals: Festivals = {
  '12-30': '除夕',
  '1-1': '春节',
  '1-15': '元宵节',
  '2-2': '龙抬头',
  '5-5': '端午节',
  '7-7': '七夕节',
  '7-15': '中元节',
  '8-15': '中秋节',
  '9-9': '重阳节',
  '10-1': '寒衣节',
  '10-15': '下元节',
  '12-8': '腊八节',
  '12-23': '北方小年',
  '12-24': '南方小年',
}

export const getFestival = () => festivals
export const getLunarFestival = () => lunarFestivals
export const setFestival = (added: Festivals) => void Object.assign(festivals, added)
export const setLunarFestival = (added: Festivals) => void Object.assign(lunarFestivals, added)

/** The festival on a Gregorian date. 清明节 is on its solar term rather than on a fixed day. */
export function festivalOn(month: number, day: number, term: string | null): string | null {
  const name = festivals[`${month}-${day}`]
  if (term === '清明') return name ?? TOMB_SWEEPING
  return name && name !== TOMB_SWEEPING ? name : null
}

/** The festival on a lunar date. New Year's Eve is listed on day 30, even if the last month has only 29 days. */
export function lunarFestivalOn(year: number, month: number, day: number): string | null {
  const isLastDay = month === 12 && day === monthDays(year, month)
  return lunarFestivals[`${month}-${isLastDay ? 30 : day}`] ?? null
}

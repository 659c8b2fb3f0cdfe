const STEMS = '甲乙丙丁戊己庚辛壬癸'
const BRANCHES = '子丑寅卯辰巳午未申酉戌亥'
const ANIMALS = '鼠牛虎兔龙蛇马羊猴鸡狗猪'
const NUMERALS = '日一二三四五六七八九十'
const TENS = '初十廿卅'
const MONTHS = '正二三四五六七八九十冬腊'
const TERMS =
  '小寒 大寒 立春 雨水 惊蛰 春分 清明 谷雨 立夏 小满 芒种 夏至 小暑 大暑 立秋 处暑 白露 秋分 寒露 霜降 立冬 小雪 大雪 冬至'.split(
    ' ',
  )
/** For each month, the zodiac sign that begins in it, and on which day. */
const SIGNS: [from: number, name: string][] = [
  [20, '水瓶'],
  [19, '双鱼'],
  [21, '白羊'],
  [21, '金牛'],
  [21, '双子'],
  [22, '巨蟹'],
  [23, '狮子'],
  [23, '处女'],
  [23, '天秤'],
  [23, '天蝎'],
  [22, '射手'],
  [22, '魔羯'],
]

/** The character at a position, counted cyclically. */
const turn = (row: string, place: number) => row.charAt(((place % row.length) + row.length) % row.length)

/** The name of a position in the sexagenary cycle. */
export const toGanZhi = (place: number) => turn(STEMS, place) + turn(BRANCHES, place)
export const toGanZhiYear = (year: number) => toGanZhi(year - 4)
export const getAnimal = (year: number) => turn(ANIMALS, year - 4)

export const termName = (term: number) => TERMS[term - 1]

export function toAstro(month: number, day: number): string {
  const [from, sign] = SIGNS[month - 1]
  return `${day < from ? SIGNS[(month + 10) % 12][1] : sign}座`
}

export const toChinaMonth = (month: number) => (MONTHS[month - 1] ? `${MONTHS[month - 1]}月` : -1)

export function toChinaDay(day: number): string {
  if (day === 10) return '初十'
  if (day % 10 === 0) return `${NUMERALS[day / 10]}十`
  return TENS[Math.floor(day / 10)] + NUMERALS[day % 10]
}

/** The name of a weekday, from 1 for Monday to 7 for Sunday. */
export const weekdayName = (weekday: number) => `星期${NUMERALS[weekday % 7]}`

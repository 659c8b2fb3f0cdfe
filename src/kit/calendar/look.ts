import { HOLIDAYS, type DayCell } from './marks'
import type { Mode } from './pages'

/** A day, [year, month] or [year]; null for days that the lunar calendar doesn't cover. */
export type Cell = DayCell | number[] | null
export type Page = Cell[][]

export const isDay = (cell: Cell): cell is DayCell => cell !== null && !Array.isArray(cell)

interface CellLook {
  shape: 'circle' | 'rect'
  dayType: string
  weekend: boolean
  hideday: boolean
  isWeek: boolean
  /** The selected year, month and day. */
  selected: number[]
}

export interface DrawnCell {
  cell: DayCell | number[]
  text: string
  /** The second line. */
  line: string
  /** Text for screen readers. */
  label: string
  classes: string[]
  isToday: boolean
  isSelected: boolean
  isMarked: boolean
  /** Whether the day belongs to a neighbouring month and can't be tapped. */
  isOther: boolean
}
export interface DrawnPage {
  rows: (DrawnCell | null)[][]
  /** The month that the page shows, or the year if it shows months. */
  subject?: number
}

/** The column's part of a text with separators, or the first part if it has none. */
function partOf(texts: string, separator: string, column: number): string {
  const parts = texts.split(separator)
  return parts[column] ?? parts[0]
}

/** The day's number with the text from `dayType`, which circles have no room for. */
export function getDaystr(day: number, column: number, shape: string, dayType: string): string {
  if (shape === 'circle') return String(day)
  if (dayType.includes('#')) return partOf(dayType, '#', column) + day
  return day + partOf(dayType, ',', column)
}

/** A column's heading: a common text followed by a numeral, or the column's own text. */
export function getWeekstr(name: string, column: number, weekType: string): string {
  return weekType.includes(',') ? weekType.split(',')[column] || name : weekType + name
}

const pick = (classes: Record<string, boolean>) => Object.keys(classes).filter((name) => classes[name])

function drawNumbers(cell: number[], { selected }: CellLook): DrawnCell {
  const [year, month] = cell
  const isSelected = cell.every((part, place) => part === selected[place])
  return {
    cell,
    text: month ? `${month}月` : String(year),
    line: '',
    label: month ? `${year}年${month}月` : `${year}年`,
    classes: pick({ 'is-sel': isSelected }),
    isToday: false,
    isSelected,
    isMarked: false,
    isOther: false,
  }
}

function drawDay(cell: DayCell, column: number, isOther: boolean, look: CellLook): DrawnCell {
  const { sYear, sMonth, sDay, ncWeek, nWeek, dayLunar, isToday } = cell
  const isSelected = [sYear, sMonth, sDay].every((part, place) => part === look.selected[place])
  const isWholeCell = look.shape === 'rect' && look.isWeek
  const isMarked = cell.sign !== undefined
  return {
    cell,
    text: getDaystr(sDay, column, look.shape, look.dayType),
    line: dayLunar,
    label: `${sMonth}月${sDay}日 ${ncWeek} ${dayLunar}`.trim(),
    classes: pick({
      'is-today': isToday,
      'is-holiday': isMarked || HOLIDAYS.includes(dayLunar),
      'week-end': look.weekend && nWeek > 5,
      'is-sel': isSelected && !isWholeCell,
      'is-sel2': isSelected && isWholeCell,
      'no-month': isOther && !look.hideday,
      'no-month-hide': isOther && look.hideday,
    }),
    isToday,
    isSelected,
    isMarked,
    isOther,
  }
}

function subjectOf(page: Page): number | undefined {
  if (page.length === 1) return undefined
  // A day in the second row always belongs to the month. The first month of the calendar only has its last day.
  const cell = page[1][0] ?? page.flat().find(isDay)
  if (!cell) return undefined
  if (isDay(cell)) return cell.sMonth
  return cell.length > 1 ? cell[0] : undefined
}

export function drawPage(page: Page, look: CellLook): DrawnPage {
  const subject = subjectOf(page)
  const rows = page.map((row) =>
    row.map((cell, column) => {
      if (!isDay(cell)) return cell && drawNumbers(cell, look)
      return drawDay(cell, column, subject !== undefined && cell.sMonth !== subject, look)
    }),
  )
  return { rows, subject }
}

interface Measures {
  mode: Mode
  shape: 'circle' | 'rect'
  ratio: string
  gap: string
  /** Whether days have a second line. */
  hasLine: boolean
}

/** The height of a row in em. */
export function rowHeight({ mode, shape, ratio, gap, hasLine }: Measures): number {
  const room = Math.min(Math.max(Number(gap) || 0, 0), 1)
  if (mode !== 'day') return 3 + room
  const [plain, factor] = shape === 'circle' ? [2.05, Number(ratio)] : [1.55, Number(ratio) + 0.2]
  return plain * (hasLine ? factor : 1) + room
}

/** Reference ranges of the blood readings. */

/** A range with the name `text`, up to `value`; "+" means that it has no upper end. */
export interface Band {
  value: string
  text: string
}

export interface PressureGrade {
  name: '血压'
  sbp: number
  dbp: number
  label: string
  desp: string
}

const bands = (limits: string[], texts = ['偏低', '正常', '偏高']): Band[] =>
  limits.map((value, at) => ({ value, text: texts[at] }))

const intervals = () => ({
  fpg: bands(['3.9', '6.1', '15']),
  h1pg: bands(['6.7', '9.4', '15']),
  h2pg: bands(['4.4', '7.8', '15']),
  manua: bands(['210', '420', '+']),
  womanua: bands(['150', '360', '+']),
  bket: bands(['0.3', '0.6', '1.5', '3.0', '+'], ['正常', '升高', '偏高', '风险', '危险']),
  sbp: bands(['90', '139', '+']),
  dbp: bands(['60', '89', '+']),
  gki: bands(['10', '20', '30', '+'], ['正常', '升高', '偏高', '高']),
})

export type Intervals = ReturnType<typeof intervals>

/** Grades of blood pressure. The first one applies whose limits are both above the measured values. */
const PRESSURE_GRADES = [
  { systolic: 90, diastolic: 60, label: '↓', desp: '低血压' },
  { systolic: 120, diastolic: 80, label: '正常', desp: '正常血压' },
  { systolic: 140, diastolic: 90, label: '↑正常', desp: '正常高值' },
  { systolic: 160, diastolic: 100, label: '↑高血压', desp: '轻度高血压' },
  { systolic: 180, diastolic: 110, label: '↑高血压', desp: '中度高血压' },
]
const HIGHEST_GRADE = { label: '↑高血压', desp: '重度高血压' }

/** The ranges of a measurement or, without a key, of all. */
export function getDataInterval(key?: ''): Intervals
export function getDataInterval(key: keyof Intervals): Band[]
export function getDataInterval(key: string): Band[] | Intervals
export function getDataInterval(key = ''): Band[] | Intervals {
  return key ? (new Map(Object.entries(intervals())).get(key) ?? []) : intervals()
}

export function getBp(sbp: number, dbp: number): PressureGrade {
  const { label, desp } =
    PRESSURE_GRADES.find(({ systolic, diastolic }) => sbp < systolic && dbp < diastolic) ?? HIGHEST_GRADE
  return { name: '血压', sbp, dbp, label, desp }
}

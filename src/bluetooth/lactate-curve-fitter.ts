/** Calculates when lactate reaches the threshold of each training zone, from a few measurements. */

export const LAC_ZONE_THRESHOLDS = [1, 2, 4, 8]

/** Terms that change the curve by less than this share of the values are ignored as rounding errors. */
const NOISE = 1e-9

/** The fitted curve y = a·x² + b·x + c, with `data` as [c, b, a]. */
type Fit = { success: true; data: number[] } | { success: false; msg: string }

const sum = (values: number[]) => values.reduce((total, value) => total + value, 0)

/** Solves a system of three equations with Cramer's rule. */
function solveLinearSystem(matrix: number[][]): number[] {
  const determinant = (columns: number[]) => {
    const [[a, b, c], [d, e, f], [g, h, i]] = matrix.map((row) => columns.map((column) => row[column]))
    return a * (e * i - f * h) - b * (d * i - f * g) + c * (d * h - e * g)
  }
  const columns = [0, 1, 2]
  return columns.map((own) => determinant(columns.map((at) => (at === own ? 3 : at))) / determinant(columns))
}

function fitQuadratic(x: number[], y: number[]): Fit {
  // At least three different times are needed to determine the curve.
  if (x.length !== y.length || new Set(x).size < 3 || ![...x, ...y].every(Number.isFinite)) {
    return { success: false, msg: '数据点不足或长度不匹配' }
  }
  // Scale the times to -1..1, as the fourth powers of seconds would make small terms inexact.
  const middle = sum(x) / x.length
  const reach = Math.max(...x.map((time) => Math.abs(time - middle)))
  const scaled = x.map((time) => (time - middle) / reach)
  const matrix = [0, 1, 2].map((row) => [
    ...[0, 1, 2].map((column) => sum(scaled.map((t) => t ** (row + column)))),
    sum(scaled.map((t, at) => t ** row * y[at])),
  ])
  const noise = NOISE * Math.max(...y.map(Math.abs))
  const [level, slope, curve] = solveLinearSystem(matrix).map((term) => (Math.abs(term) <= noise ? 0 : term))
  const a = curve / reach ** 2
  const b = slope / reach - 2 * a * middle
  return { success: true, data: [level - (slope / reach) * middle + a * middle ** 2, b, a] }
}

/** The solution on the rising side of the curve; 0 if there is none. */
function quadraticEquationSolver(a: number, b: number, c: number): number {
  if (a === 0) return b === 0 ? 0 : -c / b
  const discriminant = b * b - 4 * a * c
  return discriminant < 0 ? 0 : (Math.sqrt(discriminant) - b) / (2 * a)
}

/** The time in seconds at which each threshold is reached, or 0 if it isn't. Null if no curve could be fitted. */
export function getZonePosition(seconds: number[], lactate: number[]): number[] | null {
  const fit = fitQuadratic(seconds, lactate)
  if (!fit.success) {
    console.error(fit.msg)
    return null
  }
  const [c, b, a] = fit.data
  console.debug(`拟合曲线：y=${a}X2+${b}X+${c}`)
  return LAC_ZONE_THRESHOLDS.map((threshold) =>
    a < 0 ? 0 : Math.max(Math.round(quadraticEquationSolver(a, b, c - threshold)), 0),
  )
}

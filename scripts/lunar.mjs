// Writes src/lib/lunar/years.ts, the Chinese calendar of 1900 to 2100, from the motions of sun and moon:
// `node scripts/lunar.mjs`. The series are the well-known ones of J. Meeus, "Astronomical Algorithms" (chapters 25 and
// 49), shortened; they give the same days as a full ephemeris.
import { writeFile } from 'node:fs/promises'

const FILE = new URL('../src/lib/lunar/years.ts', import.meta.url)
const FIRST = 1900
const LAST = 2100
const DAY = 86_400
const YEAR = 365.2422
/** The astronomical series count days from noon of 1 January 2000, the calendar from 1970: this is the difference. */
const EPOCH = 10_957.5
const NEW_MOON = 29.530588861

const radians = (degrees) => (degrees * Math.PI) / 180
const sin = (degrees) => Math.sin(radians(degrees))
const sum = (parts) => parts.reduce((total, part) => total + part, 0)
const rows = (text) => text.split(',').map((row) => row.trim().split(/\s+/).map(Number))

// By how many seconds the rotation of the earth lags behind an even clock, every ten years from 1900.
const LATE = [-3, 10, 21, 24, 24, 29, 33, 40, 51, 57, 64, 66, 72, 78, 85, 93, 102, 112, 124, 136, 150, 165]

const dayNumber = (year, month, day) => Date.UTC(year, month - 1, day) / DAY / 1000

// Days on which the calculation differs from the official calendar: in 1906 it still used older tables, and the
// solstice of 1951 was one second from midnight.
const CLOSE_CALLS = new Map([
  [dayNumber(1906, 4, 23), dayNumber(1906, 4, 24)],
  [dayNumber(1951, 12, 22), dayNumber(1951, 12, 23)],
])

/** The day in Beijing at that moment. Until 1929, Beijing used its own local time. */
function beijingDay(moment) {
  const decade = Math.max(moment / 365.25 / 10 + 10, 0)
  const [late, later] = LATE.slice(Math.floor(decade))
  const zone = moment < -25_933 ? 27_940 : 28_800
  const day = Math.floor(moment + EPOCH + (zone - late - (later - late) * (decade % 1)) / DAY)
  return CLOSE_CALLS.get(day) ?? day
}

// The terms for the new moon: days, then the factors of the sun's anomaly, the moon's anomaly, and the moon's distance
// from its node.
const MOON = rows(`-0.4072 0 1 0, 0.17241 1 0 0, 0.01608 0 2 0, 0.01039 0 0 2, 0.00739 -1 1 0, -0.00514 1 1 0,
  0.00208 2 0 0, -0.00111 0 1 -2, -0.00057 0 1 2, 0.00056 1 2 0, -0.00042 0 3 0, 0.00042 1 0 2, 0.00038 1 0 -2,
  -0.00024 -1 2 0, -0.00007 2 1 0, 0.00004 0 2 -2, 0.00004 3 0 0, 0.00003 1 1 -2, 0.00003 0 2 2, -0.00003 1 1 2,
  0.00003 -1 1 2, -0.00002 -1 1 -2, -0.00002 1 3 0, 0.00002 0 4 0`)
// The pull of the planets: millionths of a day, phase, degrees a month.
const PULL = rows(`325 299.77 0.107408, 165 251.88 0.016321, 164 251.83 26.651886, 126 349.42 36.412478,
  110 84.66 18.206239, 62 141.74 53.303771, 60 207.14 2.453732, 56 154.84 7.30686, 47 34.52 27.261239,
  42 207.19 0.121824, 40 291.34 1.844379, 37 161.72 24.198154, 35 239.56 25.513099, 23 331.55 3.592518`)

/** The moment of the new moon, n months after January 2000. */
function newMoon(n) {
  const t = n / 1236.85
  const sun = 2.5534 + 29.1053567 * n
  const moon = 201.5643 + 385.81693528 * n + 0.0107582 * t ** 2
  const node = 160.7108 + 390.67050284 * n - 0.0016118 * t ** 2
  const roundness = 1 - 0.002516 * t
  return sum([
    5.09766 + NEW_MOON * n + 0.00015437 * t ** 2,
    ...MOON.map(([days, a, b, c]) => days * roundness ** Math.abs(a) * sin(a * sun + b * moon + c * node)),
    ...PULL.map(([size, phase, rate]) => (size / 1e6) * sin(phase + rate * n)),
    -0.00017 * sin(124.7746 - 1.56375588 * n),
  ])
}

// Size in 1e-8 radians, phase, radians in a thousand years. The second list grows with time, the third with its square.
const SUN = [
  `175347046 0 0, 3341656 4.6692568 6283.07585, 34894 4.6261 12566.1517, 3497 2.7441 5753.3849, 3418 2.8289 3.5231,
  3136 3.6277 77713.7715, 2676 4.4181 7860.4194, 2343 6.1352 3930.2097, 1324 0.7425 11506.7698, 1273 2.0371 529.691,
  1199 1.1096 1577.3435, 990 5.233 5884.927, 902 2.045 26.298, 857 3.508 398.149, 780 1.179 5223.694,
  753 2.533 5507.553, 505 4.583 18849.228, 492 4.205 775.523, 357 2.92 0.067, 317 5.849 11790.629,
  284 1.899 796.298, 271 0.315 10977.079, 243 0.345 5486.778, 206 4.806 2544.314, 205 1.869 5573.143,
  202 2.458 6069.777`,
  '628331966747 0 0, 206059 2.678235 6283.07585, 4303 2.6351 12566.1517, 425 1.59 3.523',
  '52919 0 0, 8720 1.0721 6283.0758',
].map(rows)

/** The apparent longitude of the sun, in degrees from the spring equinox. */
function sunPlace(moment) {
  const t = moment / 365_250
  const waves = SUN.flatMap((list, power) =>
    list.map(([size, phase, rate]) => size * Math.cos(phase + rate * t) * t ** power),
  )
  const nutation = -17.2 * sin(125.04 - 19341.36 * t) - 1.32 * sin(200.93 + 720015.4 * t)
  const aberration = -20.58 - 0.34 * Math.cos(radians(357.53 + 359990.5 * t))
  return 180 + sum(waves) / 1e8 / radians(1) + (nutation + aberration) / 3600
}

/** The moment at which the sun reaches a longitude, searched from a guess. */
function sunAt(place, guess) {
  const ahead = ((((sunPlace(guess) - place) % 360) + 540) % 360) - 180
  return Math.abs(ahead) < 1e-6 ? guess : sunAt(place, guess - (ahead / 360) * YEAR)
}

/** The day of a solar term. Term 0 is the winter solstice before the year, term 1 that of early January. */
const termDay = (year, term) => beijingDay(sunAt(270 + 15 * term, (year - 2000) * YEAR + term * 15.2 - 10))

const moons = Array.from({ length: 2500 }, (_, index) => beijingDay(newMoon(index - 1245)))

/** The lunar months from one winter solstice to the next, each with the lunar year it belongs to. */
function solarYear(year) {
  const majorTerms = Array.from({ length: 13 }, (_, index) => termDay(year, 2 * index))
  const first = moons.findLastIndex((day) => day <= majorTerms[0])
  const end = moons.findLastIndex((day) => day <= majorTerms[12])
  const isLeap = (month) => !majorTerms.some((day) => day >= moons[month] && day < moons[month + 1])
  const months = Array.from({ length: end - first }, (_, index) => first + index)
  // If there are thirteen, the first one without a major term is the leap month, with the number of the month before
  // it.
  const leap = months.length === 13 ? months.find(isLeap) : end
  return months.map((month) => {
    const place = month - first - (month >= leap ? 1 : 0)
    return {
      year: place < 2 ? year - 1 : year,
      number: ((place + 10) % 12) + 1,
      isLeap: month === leap,
      isLong: moons[month + 1] - moons[month] === 30,
    }
  })
}

const years = Array.from({ length: LAST - FIRST + 1 }, (_, index) => FIRST + index)
const months = [...years, LAST + 1].flatMap(solarYear)

function monthCode(year) {
  const own = months.filter((month) => month.year === year)
  const leap = own.find((month) => month.isLeap)
  const bits = own
    .filter((month) => month.isLong)
    .map(({ isLeap, number }) => 0x10000 >> (isLeap ? 0 : number))
  return (sum(bits) + (leap?.number ?? 0)).toString(16).padStart(5, '0')
}

const dayOfMonth = (day) => new Date(day * DAY * 1000).getUTCDate()
const termDays = years.map((year) =>
  Array.from({ length: 24 }, (_, index) => dayOfMonth(termDay(year, index + 1))),
)
const earliest = termDays[0].map((_, index) => Math.min(...termDays.map((days) => days[index])))

function termCode(days) {
  const late = days.map((day, index) => day - earliest[index])
  return late.flatMap((days, index) => (index % 2 ? [] : (days * 4 + late[index + 1]).toString(16))).join('')
}

const PER_LINE = 5
const codes = years.map((year, index) => monthCode(year) + termCode(termDays[index]))
const lines = codes.flatMap((_, index) =>
  index % PER_LINE ? [] : `  ${codes.slice(index, index + PER_LINE).join(' ')}`,
)
await writeFile(
  FILE,
  `// Written by scripts/lunar.mjs.

/** The earliest day of the month on which each of the 24 solar terms falls. */
export const EARLIEST_TERMS = [
  ${earliest.join(', ')},
]

/**
 * The years from ${FIRST} on, in hexadecimal digits. The first five are of the lunar year: bit 16 is set when its leap
 * month has 30 days, bits 15 to 4 when the months 1 to 12 have, and bits 3 to 0 tell after which month the leap month
 * comes. The other twelve are of the months of the Gregorian year: by how many days each one's two terms are later
 * than the earliest, two bits a term.
 */
export const YEARS = \`
${lines.join('\n')}
\`
  .trim()
  .split(/\\s+/)
`,
)

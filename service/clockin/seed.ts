import { calendar, named, SCHOOL_ID, staffOf, timeAt } from '../core/index.ts'
import type { School } from '../core/index.ts'

/** Which days, times and places count for a punch. */
interface ClockRule {
  id: number
  school_id: number
  uniquecode: string
  name: string
  mems: string
  times: string
  location: string
  weektime: string
  period: number
  holiday: 0 | 1
  starttime: number
  endtime: number | ''
  nodate: string
  photoable: 0 | 1
  downlocation: 0 | 1
  create_time: number
}

const TIMES = [
  {
    ontime: '08:00',
    onstart: '07:00',
    onend: '09:00',
    downtime: '17:00',
    downstart: '16:30',
    downend: '19:00',
  },
]
const PLACES = [{ name: '青禾实验学校,学府路101号', longitude: 118.5073, latitude: 31.6894, range: 300 }]

export interface ClockinTables {
  rules: ClockRule[]
}

export function seedClockin(school: School): ClockinTables {
  return { rules: seedRules(school, SCHOOL_ID) }
}

function seedRules(school: School, school_id: number): ClockRule[] {
  const staff = staffOf(school, school_id)
  const { year, month, day } = calendar(school.clock.now())
  const start = timeAt(year, month - 1, day)
  return [
    {
      id: 1,
      school_id,
      uniquecode: named(school, 'admin').uniquecode,
      name: '教职工考勤',
      mems: staff.map(({ uniquecode }) => uniquecode).join(','),
      times: JSON.stringify(TIMES),
      location: JSON.stringify(PLACES),
      weektime: '1,2,3,4,5',
      period: 1,
      holiday: 1,
      starttime: start,
      endtime: '',
      nodate: '',
      photoable: 0,
      downlocation: 1,
      create_time: start,
    },
  ]
}

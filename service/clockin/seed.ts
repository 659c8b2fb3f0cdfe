/*
 * Builds the demo's rules and their punches from the school's clock, members and leaves. Rules are
 * written in the same text forms that the operations store, so slotsOf and membersOf read them as
 * usual. For each rule, seedPunches then goes through the worked days, members and slots, and
 * calculates a turn number for each combination. That number, rather than chance, picks an
 * incident or a harmless offset, so the same input gives the same punches. The status comes from
 * judge unless an incident sets its own.
 */
import {
  BUREAU_ID,
  calendar,
  dateText,
  DAY,
  DISTRICT_ID,
  MINUTE,
  named,
  SAMPLES,
  SCHOOL_ID,
  staffOf,
  startOfDay,
} from '../core/index.ts'
import type { School } from '../core/index.ts'
import { workedDays } from './days.ts'
import { isOnLeave } from './excused.ts'
import { AWAY, judge, minutesOf, NORMAL, slotsOf } from './periods.ts'
import type { Slot } from './periods.ts'
import { CAMPUS, CITY_BUREAU, DISTRICT_BUREAU, INSTITUTE } from './places.ts'
import { MADE, membersOf, ON_DUTY, UNTOUCHED } from './tables.ts'
import type { ClockinTables, ClockRule, Punch } from './tables.ts'

/**
 * Rules without a start of their own begin this long ago, which is also where the punches start.
 */
const HISTORY = 62 * DAY
/**
 * After this many slots, the pattern of late and missing punches repeats. A prime number, so that it affects everybody.
 */
const CYCLE = 47
/**
 * Counts days rather than slots: a member who is absent has no punches at all on that day.
 */
const ABSENCE_CYCLE = 41

/** A rule that applies at any time, so that clocking in can always be tried. */
const ALWAYS_OPEN = {
  times: timesOf('00:00 08:00 12:00 08:01 17:00 23:59'),
  weektime: '1,2,3,4,5,6,7',
  holiday: 0,
}

/** The workplace of each unit. */
const SITES: Record<number, typeof CAMPUS> = {
  [SCHOOL_ID]: CAMPUS,
  [BUREAU_ID]: CITY_BUREAU,
  [DISTRICT_ID]: DISTRICT_BUREAU,
}

/** Creates periods from texts with "window start, time, window end" for punching in, then the same for punching out. */
function timesOf(...periods: string[]): string {
  // This has to stay a function declaration, because ALWAYS_OPEN calls it further up while the
  // module loads, and a const arrow function wouldn't exist yet.
  return JSON.stringify(
    periods.map((period) => {
      const [onstart, ontime, onend, downstart, downtime, downend] = period.split(' ')
      return { ontime, onstart, onend, downtime, downstart, downend }
    }),
  )
}

const circle = ({ title, address, lng, lat }: typeof CAMPUS, range: number) => ({
  name: `${title},${address}`,
  longitude: lng,
  latitude: lat,
  range,
})

/**
 * The campus with its north-east corner cut off. The landmark CAMPUS lies inside, so seeded
 * punches there are within the fence. Coordinates are texts here and numbers in circles; pointOf
 * reads both.
 */
const FENCE = [
  ['118.505800', '31.688300'],
  ['118.509200', '31.688300'],
  ['118.509200', '31.690400'],
  ['118.507500', '31.691100'],
  ['118.505800', '31.691100'],
].map(([longitude, latitude]) => ({ longitude, latitude }))

function seedRules(school: School): ClockRule[] {
  const today = startOfDay(school.clock.now())
  const codes = (...accounts: string[]) => accounts.map((account) => named(school, account).uniquecode)
  const teachers = staffOf(school, SCHOOL_ID, 7).map(({ uniquecode }) => uniquecode)
  // The first eight teachers, the last four and those in between go to different rules, so nobody
  // among them has two.
  const mentors = teachers.slice(0, 8)
  const rule = (id: number, name: string, mems: string[], own: Partial<ClockRule>): ClockRule => {
    // Needed before the object is built, because create_time and since derive from it. Rule 1 is
    // created two days earlier, 607 minutes after midnight, which is 10:07.
    const starttime = own.starttime ?? today - HISTORY
    return {
      id,
      school_id: SCHOOL_ID,
      uniquecode: named(school, 'admin').uniquecode,
      name,
      mems: mems.join(','),
      times: timesOf('07:00 08:00 09:00 16:00 17:00 19:00'),
      location: JSON.stringify([circle(CAMPUS, 300)]),
      weektime: '1,2,3,4,5',
      period: 1,
      holiday: 1,
      starttime,
      endtime: '',
      nodate: '',
      photoable: 0,
      downlocation: 0,
      create_time: starttime - 2 * DAY + (600 + 7 * id) * MINUTE,
      since: starttime,
      past_of: 0,
      ...own,
    }
  }
  /** Rules under which a bureau's head and two others are on duty all week. */
  const officeRules = (id: number, head: string) => {
    const { school_id, uniquecode } = named(school, head)
    const staff = staffOf(school, school_id).map((member) => member.uniquecode)
    // The place comes from the head's own unit, so SITES needs an entry for it.
    const own = { school_id, uniquecode, location: JSON.stringify([circle(SITES[school_id], 200)]) }
    const times = timesOf('07:30 08:30 09:30 11:30 12:00 12:40', '13:00 14:00 14:30 17:00 17:30 19:00')
    // Takes two ids, the given one and the next, so calls have to be at least two apart, like 6
    // and 8 below.
    return [
      rule(id, '机关值班考勤', staff.slice(0, 3), { ...own, ...ALWAYS_OPEN }),
      rule(id + 1, '机关科室考勤', staff.slice(3), { ...own, times }),
    ]
  }
  // Fields given here replace the defaults, which are weekdays from 08:00 to 17:00 within 300 m of
  // the campus.
  return [
    rule(1, '寄宿部教师考勤', [...mentors, ...codes('admin')], ALWAYS_OPEN),
    rule(2, '任课教师考勤', [...teachers.slice(8, -4), ...codes('leader')], {
      times: timesOf('07:00 08:00 08:30 11:30 12:00 12:40', '13:00 13:30 14:00 16:30 17:00 19:00'),
      location: JSON.stringify([{ points: FENCE }]),
      nodate: dateText(today - 20 * DAY),
      downlocation: 1,
    }),
    rule(3, '门岗拍照打卡', codes('gate'), {
      times: timesOf('05:30 06:30 12:00 12:01 18:30 23:00'),
      weektime: '1,2,3,4,5,6,7',
      holiday: 0,
      photoable: 1,
      downlocation: 1,
    }),
    rule(4, '宿管隔周值班', codes('dorm'), { period: 2, endtime: today + 45 * DAY }),
    rule(5, '新教师集中培训', teachers.slice(-4), {
      location: JSON.stringify([circle(INSTITUTE, 200), circle(CAMPUS, 300)]),
      starttime: today - 50 * DAY,
      endtime: today - 36 * DAY,
    }),
    ...officeRules(6, 'bureau'),
    ...officeRules(8, 'bureau2'),
  ]
}

/** Punches that aren't normal. `off` is how many minutes they are late or, when punching out, early. */
function incidents(maker: string): Record<number, (Partial<Punch> & { off?: number }) | 'forgotten'> {
  const away = { address: INSTITUTE.title, longitude: INSTITUTE.lng, latitude: INSTITUTE.lat }
  const proof = `${SAMPLES.picture},教研活动.jpg`
  // The keys are turn numbers within a cycle. Fields other than off are copied over the judged
  // punch: number 36 is 6 minutes off, but normal because it was corrected.
  return {
    3: { off: 3 },
    8: 'forgotten',
    14: { off: 12 },
    19: { ...away, ...AWAY },
    30: { ...away, ...NORMAL, maketype: MADE.approved, maker, reason: '参加市级教研活动', makeimage: proof },
    36: { off: 6, ...NORMAL, maker, reason: '协助处理突发情况' },
    42: { maketype: MADE.replaced, maker, reason: '手机没电，门岗已核实', address: '' },
  }
}

function seedPunches(school: School, rules: ClockRule[]): Punch[] {
  const now = school.clock.now()
  const today = startOfDay(now)
  // The demo accounts have no punches for today, so that users can make them.
  const accounts = school.members.filter(({ nick, uniquecode }) => nick !== uniquecode)
  // A set, as it is asked for each member on each worked day.
  const byHand = new Set(accounts.map(({ uniquecode }) => uniquecode))
  const punches: Punch[] = []

  function punch(rule: ClockRule, uniquecode: string, day: number, slot: Slot, turn: number) {
    // Turn 50 leaves 3 after a cycle of 47, so that punch is 3 minutes late.
    const incident = incidents(rule.uniquecode)[turn % CYCLE] ?? {}
    if (incident === 'forgotten') return
    // Ordinary punches are 2 to 18 minutes on the good side. Turn 20 gives -2 - 3 = -5, so a slot
    // at 08:00 is punched at 07:55.
    const { off = -2 - (turn % 17), ...own } = incident
    if (isOnLeave(school.leave.leaves, uniquecode, slot, day + minutesOf(slot.clockinfo) * MINUTE)) return
    // The sign is reversed for punching out, where being off means leaving early: 12 minutes off
    // 17:00 is 16:48.
    const minute = minutesOf(slot.clockinfo) + (slot.clocktype === ON_DUTY ? off : -off)
    const clocktime = day + minute * MINUTE
    // Leaves out today's slots that are still to come.
    if (clocktime > now) return
    const site = SITES[rule.school_id]
    // Ids count the punches actually stored, so skipped slots leave no gaps. The order of the
    // spreads matters: an incident's own fields come last and override the judged status.
    punches.push({
      id: punches.length + 1,
      clockinid: rule.id,
      school_id: rule.school_id,
      uniquecode,
      clockinfo: slot.clockinfo,
      clocktype: slot.clocktype,
      clocktime,
      longitude: site.lng,
      latitude: site.lat,
      address: site.title,
      image: rule.photoable ? '/uploads/image/scene/campus.jpg' : '',
      ...UNTOUCHED,
      ...judge(slot, minute),
      ...own,
    })
  }

  for (const rule of rules) {
    const slots = slotsOf(rule.times)
    for (const day of workedDays(rule, today - HISTORY, today)) {
      // Counted from the first of the month, so that every month has its late and missing punches.
      const date = calendar(day).day
      membersOf(rule).forEach((code, place) => {
        // The second member of rule 1 is absent on the 5th, as 5 + 7 + 29 = 41. The factors keep
        // colleagues and rules from being absent together.
        const isAbsent = (date + place * 7 + rule.id * 29) % ABSENCE_CYCLE === 0
        if (isAbsent || (day === today && byHand.has(code))) return
        // The first member's second slot on the 1st has turn 3 + 0 + 5 = 8, which is a forgotten
        // one.
        slots.forEach((slot, index) => punch(rule, code, day, slot, date * 3 + place * 11 + index * 5))
      })
    }
  }
  return punches
}

export function seedClockin(school: School): ClockinTables {
  // Members and leaves must already be on the school, since both steps read them. The rules come
  // first because the punches take their ids, times and members from them.
  const rules = seedRules(school)
  return { rules, punches: seedPunches(school, rules), excused: [] }
}

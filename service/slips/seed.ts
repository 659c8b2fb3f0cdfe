/*
 * Builds three months of slips for the demo teacher and for each colleague at the school, counted
 * back from the service's clock. The teacher's slips are written out to show special cases, while
 * the colleagues' follow a formula. Both go through the same small builders, whose later spreads
 * override the defaults.
 */
import { calendar, dateText, DAY, HOUR, named, nextId, SCHOOL_ID, staffOf, timeAt } from '../core/index.ts'
import type { School } from '../core/index.ts'
import { STATUS } from './tables.ts'
import type { Absence, Payslip, SlipTables } from './tables.ts'

/**
 * Spreading this copies references, so payslips share `field` and `deduct`. The labels 12 and 3
 * belong to items that only the teacher's newest payslip has.
 */
const PAY = {
  detail: { post: 3260, grade: 1485, merit: 2150.5, head: 600 },
  deduct: { pension: 551.6, medical: 137.9, housing: 827 },
  field: {
    ...{
      post: '岗位工资',
      grade: '薪级工资',
      merit: '绩效工资',
      head: '班主任津贴',
      12: '课后服务',
      3: '监考补贴',
    },
    ...{ pension: '养老保险', medical: '医疗保险', housing: '住房公积金' },
  },
  attendance: 0,
  attendancestr: '',
  noteSalary: '',
}

const HOLIDAYS: Record<number, string | undefined> = { 1: '元旦', 4: '清明节', 5: '劳动节', 10: '国庆节' }

/** The first Monday from this day on, so that a leave is on working days. */
function mondayFrom(time: number): number {
  // A Monday (1) gives 7 % 7 = 0 and stays, a Wednesday (3) moves on by 5 days.
  return time + ((8 - calendar(time).weekday) % 7) * DAY
}

export function seedSlips(school: School): SlipTables {
  const { year, month } = calendar(school.clock.now())
  // The month may drop to 0 or below: seen from February 2026, two months ago is month 0, which
  // has to come out as December 2025.
  const firstOf = (monthsAgo: number) => timeAt(year, month - monthsAgo)
  const teacher = named(school, 'teacher').uniquecode
  const slip = (monthsAgo: number, status: number) => ({
    id: nextId(school),
    memcode: teacher,
    yearmonth: dateText(firstOf(monthsAgo)).slice(0, 7),
    status,
  })
  const payslip = (monthsAgo: number, status: number, more?: Partial<Payslip>) => ({
    ...slip(monthsAgo, status),
    ...PAY,
    ...more,
  })
  const attendance = (monthsAgo: number, status: number, absences: Absence[]) => ({
    ...slip(monthsAgo, status),
    worktime: '周一至周五 08:00-17:00',
    holidays: HOLIDAYS[calendar(firstOf(monthsAgo)).month] ?? '',
    absences,
  })
  // `hours` is the time until the return: 4 makes half a day, other values a whole one. With 0 the
  // return counts as not reported, and `back_time` stays 0.
  const absence = (
    monthsAgo: number,
    day: number,
    leavetypetext: string,
    reason: string,
    hours: number,
  ): Absence => {
    // A `day` of up to 20 keeps the leave within its month, as the 21st plus at most 6 days is the
    // 27th.
    const start_time = mondayFrom(firstOf(monthsAgo) + day * DAY) + 8 * HOUR
    const approver = ['office', 'admin'].map((account) => ({ name: named(school, account).name }))
    return {
      leavetypetext,
      reason,
      days: hours === 4 ? 0.5 : 1,
      start_time,
      back_time: hours && start_time + hours * HOUR,
      approver,
    }
  }
  const colleagues = staffOf(school, SCHOOL_ID).filter(({ uniquecode }) => uniquecode !== teacher)
  const usual = colleagues.flatMap(({ uniquecode: memcode, mem_id, role_id }) => {
    // Varies from 1800 to 2499 but is the same on every start: `mem_id` 20 gives 740 % 700 = 40,
    // so 1840.
    const merit = 1800 + ((mem_id * 37) % 700)
    const head = role_id.split(',').includes('5') ? PAY.detail.head : 0
    // A `head` of 0 spreads nothing, so the item is absent instead of being listed with 0.
    const detail = { post: PAY.detail.post, grade: PAY.detail.grade, merit, ...(head && { head }) }
    return [STATUS.pending, STATUS.confirmed, STATUS.confirmed].map((status, at) => ({
      payslip: payslip(at + 1, status, { memcode, detail }),
      attendance: { ...attendance(at + 1, status, []), memcode },
    }))
  })
  // The teacher's slips come first, and each owner's run from newest to oldest. Nothing in
  // `listOf` sorts them, and the tests take the first row as the newest.
  return {
    payslips: [
      payslip(1, STATUS.pending, {
        detail: { ...PAY.detail, 12: 480, 3: 120 },
        attendance: 150,
        attendancestr: '事假1天×150',
        noteSalary: '课后服务费按上月实际课时发放。',
      }),
      payslip(2, STATUS.confirmed),
      payslip(3, STATUS.disputed),
      ...usual.map((month) => month.payslip),
    ],
    attendance: [
      attendance(1, STATUS.pending, [
        absence(1, 7, '病假', '咽炎复诊', 4),
        absence(1, 20, '事假', '陪家人住院检查', 0),
      ]),
      attendance(2, STATUS.confirmed, []),
      attendance(3, STATUS.disputed, [absence(3, 14, '病假', '', 9)]),
      ...usual.map((month) => month.attendance),
    ],
  }
}

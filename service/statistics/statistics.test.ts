/*
 * Runs the statistics endpoints against the seeded school, with the clock on a fixed day in May
 * 2026. It covers who may ask, where a period starts and ends, and whether the seed gives the
 * pages enough to show.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'
import { entryId } from '../core/index.ts'

const demo = useService('2026-05-20 10:00')

const SEMESTER = { timeflag: 'semester' }
const count = async (path: string, params: object = SEMESTER) =>
  (await demo.as('leader').get(path, { ...params })).data

test.each([
  '/Electronic.Notice/stat',
  '/Logistic.Repair/stat',
  '/Electronic.Suggest/stat',
  '/Unit.Enroll/stat',
  '/Electronic.Job/stat',
  '/Electronic.ClassNotice/stat',
  '/Course.Plan/schoolStat',
  '/Course.Today/stat',
])('%s counts for staff whose unit has a semester', async (path) => {
  // The news endpoint returns one object with `notice`, the others return rows with `total`.
  // Either must be above zero.
  expect(JSON.stringify(await count(path))).toMatch(/"(total|notice)":[1-9]/)
  // The parent is refused before the period is worked out, the second bureau because it has no
  // semester.
  expect((await demo.as('parent').get(path, SEMESTER)).msg).toBe('没有权限查看')
  expect((await demo.as('bureau2').get(path, SEMESTER)).msg).toBe('未设置学期时间')
})

// An end at 00:00 includes that whole day, so the second period covers May 18 and 19.
test.each([
  ['2026-05-20 00:00', '2026-05-20 23:59', { notice: 0, check: 1, circle: 1 }],
  ['2026-05-18 00:00', '2026-05-19 00:00', { notice: 2, check: 0, safety: 1 }],
  ['2026-05-01 00:00', '2026-05-01 23:59', { notice: 0, schedule: 1 }],
])('news from %s to %s', async (time_start, time_end, counts) => {
  expect(await count('/Electronic.Notice/stat', { time_start, time_end })).toMatchObject(counts)
})

test('the seed fills a long ranking, and leaves the kindergarten without lessons', async () => {
  expect((await count('/Electronic.ClassNotice/stat')).length).toBeGreaterThanOrEqual(60)
  expect(await count('/Course.Plan/schoolStat', { ...SEMESTER, grade_id: '1' })).toEqual({
    stat: [],
    teach: [],
  })
  // `gradeid` must be a number here, although topics list their grades as text.
  expect(await count('/Course.Today/stat')).toContainEqual({
    type: entryId('今日专题类型', '今日诵读'),
    gradeid: 8,
    total: 2,
  })
})

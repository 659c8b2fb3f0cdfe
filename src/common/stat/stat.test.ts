import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { defineComponent } from 'vue'
import { api } from '@/lib/api'
import type { Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { $uStore } from '@/store'
import { deferred, mountPage } from '../page.fixture'
import { rank, STAGE_KEY, type Figures, type StatTab } from './ranking'
import { repairStat, suggestStat } from './services'
import { statCommon } from './stat-common'
import { getStarttime } from './window'

vi.mock('@/lib/api', () => ({ api: { semesterIndex: async () => ({}) } }))

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2024, 2, 24, 15) })
  $uStore('vuex_user.userInfo', { school_id: 101, mem_id: 1 })
})
afterEach(() => void vi.useRealTimers())

const ring = ({ dataArr }: Figures) => dataArr.map(({ name, value }) => name + value)
const ranking = (figures: Figures, segment?: number, search = '') =>
  rank(figures, figures.dataArr[segment ?? -1], search, 10).map(({ memname, total }) => `${memname}${total}`)

test('repairs by status rank their types', () => {
  const rows = [
    { type: 2, status: 0, total: 4 },
    { type: 3, status: '0', total: '1' },
    { type: 2, status: 3, total: 2 },
  ]
  const figures = repairStat.read(rows as never, 1)
  expect(ring(figures)).toEqual(['未受理5', '维修完2'])
  expect(ranking(figures)).toEqual(['网络设备6', '教学设备1'])
  expect(ranking(figures, 0)).toEqual(['网络设备4', '教学设备1'])
  expect(ranking(figures, undefined, '教学')).toEqual(['教学设备1'])
})

test('letters without a writer count in the ring alone', () => {
  const figures = suggestStat.read(
    [
      { type: 1, memid: 7, total: 1 },
      { type: 1, memid: 9, total: 2 },
      { type: 4, memid: '', total: 5 },
    ] as never,
    0,
  )
  expect([ring(figures), ranking(figures, 1)]).toEqual([['建议3', '投诉5'], ['建议3']])
})

test('use ranks before uploads', () => {
  const teachArr = [
    { totaled: 5, total: 9 },
    { totaled: 5, total: 12 },
    { totaled: 7, total: 7 },
  ]
  expect(rank({ dataArr: [], teachArr }, undefined, '', 0).map(({ total }) => total)).toEqual([7, 12, 9])
})

test.each([
  ['今日', '2024-03-24 00:00', '2024-03-24 23:59'],
  ['本周', '2024-03-18 00:00', '2024-03-24 23:59'],
  ['本月', '2024-03-01 00:00', '2024-03-31 23:59'],
])('%s on a Sunday', (range, time_start, time_end) =>
  expect(getStarttime(range)).toEqual({ time_start, time_end }),
)

const counted = (value: number): Reply<unknown> => ({ status: 200, data: [{ key: 1, name: '甲', value }] })

async function open(answer: StatTab['load'], keys?: string[]) {
  const load = vi.fn(answer)
  const tab: StatTab = { name: '报修', keys, load, read: (dataArr) => ({ dataArr, teachArr: [] }) }
  const screen = defineComponent({
    extends: statCommon,
    props: { tabBars: { type: Array, default: () => [tab, tab] } },
    render: () => null,
  })
  const { page, close } = mountPage(screen)
  await vi.advanceTimersByTimeAsync(0)
  return { page: page as InstanceType<typeof statCommon>, close, load }
}

test('changes after 1 s and 2 s load at 1 s and 5 s, and a held load ends with the page', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  const start = Date.now()
  const times: number[] = []
  const { page, close } = await open(async () => (times.push(Date.now() - start), counted(1)))
  for (const [wait, range] of [
    [1000, '今日'],
    [1000, '本周'],
    [3500, '本月'],
  ] as const) {
    await vi.advanceTimersByTimeAsync(wait)
    page.setRange(range)
  }
  close()
  await vi.advanceTimersByTimeAsync(5000)
  expect([times, toast.mock.lastCall?.[0].title]).toEqual([[0, 1000, 5000], '切换是3秒'])
})

test('a lost request brings back the range of the figures that stay', async () => {
  const { page, load } = await open(async () => counted(1))
  load.mockResolvedValueOnce({})
  page.setRange('今日')
  await vi.advanceTimersByTimeAsync(0)
  expect([ring(page.figures), page.timeitem]).toEqual([['甲1'], '本学期'])
})

test('a late reply and a failure leave the figures alone', async () => {
  const slow = deferred<Reply<unknown>>()
  const { page, load } = await open(() => slow.promise)
  load.mockResolvedValueOnce(counted(2)).mockResolvedValueOnce({})
  Object.assign(page, { navIndex: 1, timeitem: '本次' }).checkIndex()
  await vi.advanceTimersByTimeAsync(0)
  expect(load).toHaveBeenLastCalledWith({ school_id: 101, timeflag: 'semester' }, 0)
  slow.resolve(counted(1))
  await page.getData()
  expect(ring(page.figures)).toEqual(['甲2'])
})

test('an empty first stage gives way to the second, once', async () => {
  $uStore(
    'vuex_user.grade',
    [1, 2, 8].map((value, stage) => ({ value, stage, stagename: `学段${stage}` })),
  )
  const { load } = await open(async () => ({ status: 200, data: '' }), [STAGE_KEY])
  expect(load.mock.calls.map(([params]) => params)).toMatchObject([{ grade_id: '1' }, { grade_id: '2' }])
})

test('past semesters are only called missing once they have arrived', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  const told = () => toast.mock.lastCall?.[0].title
  const { page } = await open(async () => counted(1))
  const slow = deferred<Reply>()
  vi.spyOn(api, 'semesterIndex').mockReturnValueOnce(slow.promise)
  await page.clickSemesters()
  expect(told()).toBe('正在加载中...')
  slow.resolve({ status: 200, data: { rows: [] } })
  await vi.advanceTimersByTimeAsync(0)
  await page.clickSemesters()
  expect(told()).toBe('没有以往学期时间')
})

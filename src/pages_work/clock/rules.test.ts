import { afterEach, expect, test, vi } from 'vitest'
import type { Period } from '@/common/clock-in'
import { getUnix } from '@/lib/time'
import { getDataList, MemberTree } from './member-tree'
import {
  circleRecord,
  HERE,
  isValidRange,
  polygonRecord,
  positionIn,
  proposedRange,
  remembered,
} from './places'
import { emptyForm, toForm, toRecord } from './rule-form'
import { formatDayChina, getLocation, getNodate, ruleStatus } from './rule-texts'
import { changeAnyTime, changeWorkTime, outsideText, type TimeField } from './times'

afterEach(() => vi.useRealTimers())

test.each([
  ['1,2,4,5', '周一、周二、周四、周五'],
  ['5,6,7', '周五至周日'],
  ['1,2,3,5', '周一至周三、周五'],
  ['7,1', '周日、周一'],
  ['', ''],
])('weekdays %s', (weektime, text) => expect(formatDayChina(weektime)).toBe(text))

test('places and excluded dates in words', () => {
  const [gate, fence] = [{ name: '南门,学府路', range: 50 }, polygonRecord([{ lng: 1, lat: 2 }])]
  expect(getLocation([gate, fence, gate, fence])).toBe('南门(打卡范围:50米),多边形电子围栏')
  expect(getNodate(`2026-3-5,later,${getUnix('2026-03-09')}`)).toBe('2026-03-05,2026-03-09')
})

test.each([
  ['2026-03-04T23:59', '未开始'],
  ['2026-03-05T23:59', '使用中'],
  ['2026-03-06T00:00', '已失效'],
])('a rule for one day, at %s', (now, text) => {
  vi.setSystemTime(now)
  const day = getUnix('2026-03-05')
  expect(ruleStatus({ starttime: day, endtime: day }).text).toBe(text)
})

test('a rule comes through its form unchanged, and "0" is off', () => {
  const starttime = getUnix('2026-03-05')
  const record = toRecord(toForm({ ...emptyForm(), id: 7, starttime, photoable: '1', downlocation: '0' }))
  expect(record).toMatchObject({ id: 7, starttime, endtime: '', photoable: 1, downlocation: 0, times: '[]' })
})

const WARNING = '请调整当前时间的打卡范围!'
const periods = (): Period[] => [
  {
    ontime: '08:00',
    onstart: '07:00',
    onend: '08:30',
    downtime: '12:00',
    downstart: '11:30',
    downend: '12:20',
  },
  {
    ontime: '13:00',
    onstart: '12:30',
    onend: '13:30',
    downtime: '17:00',
    downstart: '16:30',
    downend: '18:00',
  },
]

test.each<[typeof changeAnyTime, number, TimeField, string, string | undefined, object[]]>([
  [changeWorkTime, 0, 'downtime', '12:40', WARNING, [{ downtime: '12:40' }, { onstart: '12:41' }]],
  [changeWorkTime, 1, 'ontime', '12:10', WARNING, [{ downend: '12:09' }, { ontime: '12:10' }]],
  [changeWorkTime, 1, 'ontime', '12:00', '上班时间需大于上一时段下班时间!', []],
  [changeWorkTime, 0, 'downtime', '13:00', '下班时间需小于下一时段开始时间!', []],
  [changeWorkTime, 0, 'downtime', '08:20', WARNING, [{ downtime: '08:20', onend: '08:19' }]],
  [changeWorkTime, 0, 'ontime', '12:00', '下班时间必须晚于上班时间!', []],
  [changeAnyTime, 0, 'downend', '12:45', undefined, [{ downend: '12:45' }, { onstart: '12:46' }]],
  [changeAnyTime, 0, 'downend', '13:00', '可打卡时间不可与下一时段重叠!', []],
  [changeAnyTime, 0, 'onend', '07:45', '时间范围未包含工作时间!', []],
  [changeAnyTime, 1, 'onstart', '12:15', undefined, [{ downend: '12:14' }, { onstart: '12:15' }]],
])('time change %#', (change, index, field, time, toast, differences) => {
  const [times, say] = [periods(), vi.fn()]
  change(times, { index, field, time }, say)
  expect(say.mock.lastCall?.[0]).toBe(toast)
  expect(times).toEqual(periods().map((period, at) => ({ ...period, ...differences[at] })))
})

test.each<[move: string, times: [TimeField, string][], windows: [TimeField, string][]]>([
  [
    'an hour earlier',
    [
      ['ontime', '12:00'],
      ['downtime', '16:00'],
    ],
    [
      ['onstart', '11:30'],
      ['downstart', '15:30'],
    ],
  ],
  [
    'an hour later',
    [
      ['downtime', '19:00'],
      ['ontime', '14:00'],
    ],
    [
      ['onend', '14:30'],
      ['downend', '19:30'],
    ],
  ],
  [
    'to the morning',
    [
      ['ontime', '07:00'],
      ['downtime', '11:00'],
    ],
    [
      ['onstart', '06:30'],
      ['downstart', '10:30'],
    ],
  ],
  [
    'to the night',
    [
      ['downtime', '23:00'],
      ['ontime', '19:00'],
    ],
    [
      ['onend', '19:30'],
      ['downend', '23:30'],
    ],
  ],
])('after a shift was moved %s, its windows can follow in any order', (_, moves, windows) => {
  const edit = (
    times: Period[],
    changes: [TimeField, string][],
    change: typeof changeAnyTime,
    say = vi.fn(),
  ) => {
    for (const [field, time] of changes) change(times, { index: 0, field, time }, say)
    return say
  }
  for (const order of [windows, [...windows].reverse()]) {
    const times = [periods()[1]]
    edit(times, moves, changeWorkTime)
    expect(outsideText(times)).toBe(
      `上班时间${times[0].ontime}、下班时间${times[0].downtime}不在可打卡时间内`,
    )
    expect(edit(times, order, changeAnyTime)).not.toHaveBeenCalled()
    expect(outsideText(times)).toBe('')
  }
})

const person = (number: number) => ({
  fromid: `usr${number}`,
  username: `老师${number}`,
  mobile: `139${number}`,
})
const groups = [[1, 2], [2, 3], [4]].map((numbers, id) => ({
  fromid: `dep${id}`,
  grouptype: 3,
  teleList: numbers.map(person),
}))
const nodes = (search = '') =>
  getDataList(groups, [1, 2, 3, 4, 5].map(person), ['usr1', 'usr2', 'usr3', 'usr5'], search)

test('ticks follow a member into every department, and outlive a search', () => {
  const tree = new MemberTree()
  tree.show(nodes())
  tree.handleToggle(tree.treeData[0])
  expect([tree.selected.get('dep0'), tree.indeterminate.get('dep1')]).toEqual([true, true])
  tree.show(nodes('1395'))
  tree.toggleAll()
  expect(tree.codes).toEqual(['usr1', 'usr2', 'usr5'])
  tree.show(nodes())
  tree.toggleAll()
  expect(tree.codes).toEqual(['usr1', 'usr2', 'usr5', 'usr3'])
  tree.toggleAll()
  expect([tree.codes, [...tree.indeterminate.values()].includes(true)]).toEqual([[], false])
})

test("a rule's own members can be unticked, and unknown ones are kept", () => {
  const tree = new MemberTree()
  tree.show(nodes())
  tree.preselect(['usr9', 'usr4'])
  expect(tree.selected.get('dep2')).toBe(true)
  tree.handleToggle(tree.treeData[2])
  expect(tree.codes).toEqual(['usr9'])
})

test("after a search a rule's own members can still be unticked, and other ticks stay", () => {
  const tree = new MemberTree()
  tree.show(nodes())
  tree.preselect(['usr4', 'usr1'])
  tree.handleToggle(tree.treeData[1])
  tree.show(nodes('老师4'))
  const [department] = tree.treeData
  expect([department.disabled, tree.stateOf(department)]).toEqual([false, 'true'])
  tree.handleToggle(department.children![0])
  tree.show(nodes())
  expect(tree.codes).toEqual(['usr1', 'usr2', 'usr3'])
})

test("one of the rule's own members who was unticked before a reload can be ticked again", () => {
  const tree = new MemberTree()
  tree.show(nodes())
  tree.preselect(['usr4'])
  tree.preselect([])
  expect(tree.stateOf(tree.treeData[2])).toBe('false')
  tree.show(nodes('老师4'))
  tree.handleToggle(tree.treeData[0].children![0])
  expect(tree.codes).toEqual(['usr4'])
})

test('the range of a circle', () => {
  const gate = { title: '南门', address: '学府路', lng: '118.5', lat: '31.6', distance: 23.2 }
  expect([proposedRange(gate, []), proposedRange(gate, [], 10), proposedRange(gate, [], 80)]).toEqual([
    50, 30, 80,
  ])
  expect([isValidRange(29, gate), isValidRange(30, gate)]).toEqual([false, true])
  const stored = [polygonRecord([{ lng: 1, lat: 2 }]), { longitude: 118.5, latitude: 31.6, range: 5 }]
  expect(proposedRange(gate, stored)).toBe(10)
  expect(circleRecord(gate, 12.5).range).toBe(12)
  expect(positionIn(stored, circleRecord(gate, 40))).toBe(1)
  expect(positionIn(stored, polygonRecord([{ lng: 1, lat: 3 }]))).toBe(-1)
})

test('the current position stays first in the history', () => {
  const entries = [HERE, '书店', '图书馆', HERE].map((address, lng) => ({ address, lng, lat: 0 }))
  expect(entries.reduce(remembered, []).map(({ lng }) => lng)).toEqual([3, 2, 1])
})

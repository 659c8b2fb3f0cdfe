import { expect, test, vi } from 'vitest'
import { files } from '@/runtime/files'
import { $uStore, state, type BlueDevice } from '@/store'
import { failureText, getBlueDeviceList, shownKinds, withFound } from './boxes'
import { dataFileName, deleteRecordsOf, ownRecords, saveTest } from './record'
import { firstView, getArcData, getGroupData, readHeartRates } from './result'
import { isInZoneSegment, Samples, verdictOf } from './samples'
import { formProblem, startProblem, toTargets } from './targets'

const TARGETS = { targetHeartRateLow: 120, targetHeartRateHigh: 160, targetDuration: 10 }
const SAVED_AT = new Date(2025, 2, 14, 9, 30, 5).getTime()

test.each([
  ['', '', '', '', '未设置最高心率'],
  ['100', '', '1', '', '未设置最高心率'],
  ['29', '221', '1', '最低心率不可低于30!', '最高心率不可超出220!'],
  ['30', '220.5', '1', '最高心率不可超出220!', ''],
  ['130', '120', '1', '最低心率不可高于最高心率!', '最低心率不得高于最高心率'],
  ['120.9', '120', '1', '', '最低心率不得高于最高心率'],
  ['100', '150', '0.5', '', '未设置达标时长'],
])(
  'targets %s to %s for %s minutes',
  (targetHeartRateLow, targetHeartRateHigh, targetDuration, ...problems) => {
    const form = { targetHeartRateLow, targetHeartRateHigh, targetDuration }
    expect([formProblem(form), startProblem(toTargets(form))]).toEqual(problems)
  },
)

test('a sample that is not recorded counts for the moment, and not for later means', () => {
  const samples = new Samples(TARGETS)
  samples.take(120, true)
  samples.take(200, false)
  expect(samples.heartData).toEqual({ val: 200, avg: 160, max: 200 })
  samples.take(125, true)
  expect(samples.heartRecords).toEqual(['120,120,120', '125,122,125'])
})

test('the time in the zone stops one second past its target', () => {
  const samples = new Samples(TARGETS)
  const after = (count: number) => {
    for (let taken = 0; taken < count; taken++) samples.take(160, true)
    return [samples.timeRate, samples.percent]
  }
  expect([after(3), after(297), after(400)]).toEqual([
    [3, 1],
    [300, 50],
    [601, 100],
  ])
})

test('the low sound comes with the 1st and 11th sample below the zone, whatever lies between', () => {
  const samples = new Samples(TARGETS)
  const alerts = Array.from({ length: 12 }, () => [80, 140].map((rate) => samples.take(rate, true))[0])
  expect(alerts.flatMap((alert, index) => (alert === 'lowHeart' ? index + 1 : []))).toEqual([1, 11])
  expect(samples.take(161, true)).toBe('highHeart')
})

test.each([
  [60, 0, false],
  [120, 33.33, true],
  [160, 66.67, true],
  [161, 67.5, false],
])('the marker of %i', (rate, position, isGreen) => {
  const samples = new Samples(TARGETS)
  samples.take(rate, true)
  expect([samples.position, isInZoneSegment(position)]).toEqual([position, isGreen])
})

test('a strap’s name cannot leave its file name', () => {
  expect(dataFileName({ name: '../CL:8\\1%2F', connected: 2 }, SAVED_AT)).toBe(
    '20250314/20250314-093005(.._cl_8_1_2f).h',
  )
  expect(dataFileName({ name: 'CL831', connected: 0 }, SAVED_AT)).toBe('20250314/20250314-093005().h')
})

test('a saved test is its owner’s alone; a failed save leaves no record', async () => {
  $uStore('vuex_user.userInfo', { name: '陆嘉树', uniquecode: 'stu1' })
  const samples = { heartRecords: ['120,120,120'], heartData: { val: 120, avg: 120, max: 120 }, percent: 60 }
  const finished = { samples, targets: TARGETS, seconds: 9, strap: { name: 'CL831' }, hasStrap: true }
  const write = vi.spyOn(files, 'write').mockRejectedValue(new Error('full'))
  await expect(saveTest(finished, SAVED_AT)).rejects.toBe('数据写入文件失败')
  await expect(saveTest({ ...finished, samples: new Samples() }, SAVED_AT)).rejects.toBe('没有心率原始数据')
  expect(state.vuex_evaluatedata).toEqual([])

  write.mockRestore()
  await saveTest(finished, SAVED_AT)
  const [record] = ownRecords('03-14 09')
  expect(record).toMatchObject({
    qualifiedFlag: 0,
    assessName: '2025年03月14日 09:30陆嘉树自测评估',
    ...TARGETS,
  })
  expect(await readHeartRates(record)).toEqual([120])
  expect(await readHeartRates({ ...record, heartRatePath: `${record.heartRatePath}.lost` })).toEqual([])
  expect(ownRecords('03-15')).toEqual([])
  // The strap was removed during the test.
  await saveTest({ ...finished, strap: {}, hasStrap: false }, SAVED_AT)
  expect(ownRecords()[0]).toMatchObject({ heartRateAvg: 120, heartRateMax: 120 })
  $uStore('vuex_user.userInfo', { uniquecode: 'par1' })
  expect(ownRecords()).toEqual([])
})

test('with an account go its tests and their files, and nobody else’s', async () => {
  $uStore('vuex_evaluatedata', [])
  const samples = { heartRecords: ['120,120,120'], heartData: { val: 120, avg: 120, max: 120 }, percent: 60 }
  const finished = { samples, targets: TARGETS, seconds: 9, strap: { name: 'CL831' }, hasStrap: true }
  for (const [index, uniquecode] of ['stu1', 'par1'].entries()) {
    $uStore('vuex_user.userInfo', { uniquecode })
    await saveTest(finished, SAVED_AT + index * 1000)
  }
  const [kept, gone] = state.vuex_evaluatedata
  deleteRecordsOf('stu1')
  expect(state.vuex_evaluatedata).toEqual([kept])
  await vi.waitFor(async () => expect(await readHeartRates(gone)).toEqual([]))
  expect(await readHeartRates(kept)).toEqual([120])
})

test('a share of exactly 60 passes neither on the track nor in the report', () => {
  expect([60, 61, 90].map((share) => verdictOf(share).text)).toEqual(['', '达标', '优秀'])
  const texts = [0, 60, 61, 90]
    .map((share) => getArcData(share))
    .map(({ title, subtitle }) => title + subtitle)
  expect(texts).toEqual(['-%未达标', '60%未达标', '61%达标', '90%优秀'])
})

test('the report’s labels and first view', () => {
  const labels = (count: number, seconds: number) => getGroupData(count, seconds).filter(Boolean).join(' ')
  expect([labels(1, 1), labels(3, 3), labels(33, 180), labels(60, 181)]).toEqual([
    '00:01',
    '',
    '00:01 00:10 00:20 00:33',
    '00:01 00:30 01:00',
  ])
  expect([firstView(300, 300), firstView(1000, 1000), firstView(2, 0)]).toEqual([
    [0, 299],
    [0, 300],
    [0, 1],
  ])
})

test('the device page’s boxes, rows and banner', () => {
  expect(['', 'heartrate,bike', 'bike'].map(shownKinds)).toEqual([['heartrate'], ['heartrate'], []])
  const found = ['bike', 'power', 'yasee'].map((type) => ({ type }))
  expect(getBlueDeviceList(found, 'bike')).toEqual([{ type: 'bike' }, { type: 'power' }])
  expect(['连接超时', '连接失败', false].map((reason) => failureText(reason, '心率带'))).toEqual([
    '【心率带】连接超时(电源未打开或未断开连接)',
    '连接失败',
    undefined,
  ])
})

test('found straps stand by their first signal, and then keep their places', () => {
  const heard = [
    ['A', -80],
    ['B', -50],
    ['C', -60],
    ['A', -40],
    ['B', -90],
    ['D', -30],
  ] as const
  const list = heard.reduce<BlueDevice[]>(
    (rows, [name, RSSI]) => withFound(rows, { name, RSSI }, name !== 'D'),
    [],
  )
  expect(list.map(({ name, RSSI }) => `${name}${RSSI}`)).toEqual(['B-90', 'C-60', 'A-40', 'D-30'])
})

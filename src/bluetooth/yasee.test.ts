/*
 * Checks the codec for a second family of health meters, from building commands to reading
 * reports, urine strips and blood pressure. Commands and reports share one frame format, so many
 * reports here are built with `command` itself, while others are written out in full to pin the
 * format independently. The later tests call the lookup functions directly, with levels given as
 * positions, numbers or texts.
 */
import { expect, test } from 'vitest'
import * as yasee from './yasee'

test('commands carry their length and checksum', () => {
  // The length counts what follows it, including the two checksum bytes. The checksum is the sum
  // from the code onwards, high byte first: 81 + FF + 0A = 018A.
  const frames = [yasee.command(), yasee.command('81', '03'), yasee.command('81', 'FF', ['0a'])]
  expect(frames).toEqual(['AA550420FF011F', 'AA550481030084', 'AA550581FF0A018A'])
  expect(yasee.calculateChecksumHex([' 81', 3], true)).toEqual(['00', '84'])
  expect(() => yasee.calculateChecksum([])).toThrow('入参必须是非空的字节数组')
  expect(() => yasee.calculateChecksum(['1', 'zz'])).toThrow('第2个字节zz不是合法的十六进制字符串')
})

/** Creates a report, which has the same format as a command. */
function report(text: string): string {
  // The first two bytes become code and unit and the rest data, so a row needs neither length nor
  // checksum.
  const [code, unit, ...data] = text.split(' ')
  return yasee.command(code, unit, data)
}

const result = '结果上报'
test.each([
  [
    'AA 55 09 88 0F 78 00 50 48 00 01 A7',
    { cmdstr: result, flag: '血压', systolic: 120, diastolic: 80, pulse: 72, heartanomaly: 0 },
  ],
  ['AA 55 09 88 0F 04 00 00 00 00 00 9B', { cmdstr: result, flag: '血压', error: '测量血压错误' }],
  [
    'AA 55 0C 88 19 24 00 1C 01 00 01 00 10 00 F3',
    { cmdstr: result, flag: '血糖', code: 36, val: 15.8, temperature: '25.6' },
  ],
  [
    report('88 19 24 00 BC 02 00 01 00 40'),
    { cmdstr: result, flag: '尿酸', code: 36, val: 420, temperature: '25.6' },
  ],
  [
    report('88 19 24 00 BC 02 00 01 00 50'),
    { cmdstr: result, flag: '血酮', code: 36, val: 6.7, temperature: '25.6' },
  ],
  [report('88 03 00 01'), { cmdstr: result, flag: '尿液结果' }],
  ['aa-55-0f-20-0f-50-00-00-00-00-00-00-00-00-00-00-00-7f', { flag: '电量', battery: 80 }],
  ['AA 55 08 81 03 12 05 02 01 00 9E', { cmdstr: '尿液开机', softver: '1.2.05', hardver: 2, picketage: 1 }],
  [report('81 19 01'), { cmdstr: '唤醒指令' }],
  [report('82 03'), { cmdstr: '尿液关机' }],
  [report('83 19 2C 01 03 01'), { cmdstr: '参数卡插入', flag: '血糖参数卡', password: 300 }],
  [report('83 19 2C 01 01 40'), { cmdstr: '试纸插入', flag: '尿酸试纸', error: '无效试纸', password: 300 }],
  [report('86 19 00 50'), { cmdstr: '试纸吸血', flag: '血酮试纸' }],
  ['AA 55 06 87 19 1E 40 00 FE', { cmdstr: '过程上报', flag: '尿酸中', time: 30 }],
  ['AA 55 05 87 19 1E 00 BE', { cmdstr: '过程上报', time: 30 }],
  [report('87 0F 64 00 00'), { cmdstr: '过程上报', flag: '血压中', val: 100 }],
  [report('89 19 01 02'), { cmdstr: '试纸拔出', flag: 'CC卡', port: '尿酸血酮试纸口' }],
  ['AA 55 08 8B 19 05 00 36 10 00 EF', { cmdstr: '错误模式', code: 5, error: '温度越限', flag: '血糖试纸' }],
  ['AA 55 05 0C 03 04 00 13', { cmdstr: '尿液检测错误', error: '未发现尿液试纸条' }],
  [report('84 19 01'), {}],
])('report %s', (frame, fields) => {
  const digits = frame.replace(/[- ]/g, '').toUpperCase()
  const common = { cmd: digits.slice(6, 8), deviceID: digits.slice(8, 10), rettime: expect.any(Number) }
  // The strict comparison also fails on keys that are present but undefined.
  expect(yasee.decode(frame, '-')).toStrictEqual({ ...common, ...fields })
})

// In order: an unknown substance despite a correct checksum, a wrong length, a wrong checksum, a
// wrong header, a frame without room for a unit, and two well-formed frames with too little data.
test.each([
  'AA 55 0C 88 19 24 00 1C 01 00 01 00 30 01 13',
  'AA 55 06 0C 03 04 00 13',
  'AA 55 05 0C 03 04 00 14',
  'AA 56 05 0C 03 04 00 13',
  'AA 55 03 0C 00 0C',
  report('87 0F 64'),
  report('88 0F 78 00'),
])('%s is no frame', (frame) => expect(yasee.decode(frame)).toBe(false))

test('level bytes are positions, also when a result is read again', () => {
  const levels = {
    leu: { result: '+-', label: '微量' },
    pro: { result: '+2' },
    ph: { result: '8.0' },
    sg: { result: '1.005' },
    acr: { result: 5, label: '正常' },
  }
  const record = yasee.decode('AA 55 13 88 03 01 00 00 03 05 00 01 00 00 00 00 00 03 00 00 00 98')
  expect(record).toMatchObject(levels)
  // The record already holds decoded levels, so reading it again must not shift them.
  expect(yasee.parseUrineResult(record)).toMatchObject(levels)
  expect(yasee.parseUrineResult('01 00 00 03 05 00 01 00 00 00 00 00 03 00'.split(' '))).toMatchObject(levels)
  expect(yasee.decode('AA 55 13 88 03 00 01 02 00 00 00 00 00 00 00 00 01 03 01 00 00 93')).toMatchObject({
    nit: { result: '+' },
    ubg: { result: '+2' },
    ma: { result: '30' },
    ca: { result: '2.5' },
    acr: { result: 15 },
  })
})

// A number isn't always a position: ca at 5 means the value 5.0, at position 2, and leu at 1 means
// +1, although byte 01 in a frame is +-. For ph, 4 is a position.
test.each([
  [
    'ph',
    4,
    {
      value: 4,
      result: '7.5',
      name: '酸碱度',
      label: '偏碱性',
      tips: ['正常区间 5.0～8.0，常规理想 5.5～6.5'],
    },
  ],
  ['sg', 1.015, { value: 3, label: '正常' }],
  ['leu', 1, { value: 2, result: '+1', label: '↑阳性' }],
  ['ma', '<10', { value: 0, label: '正常' }],
  ['ca', 5, { value: 2, result: '5.0', label: '↑偏高' }],
])('%s at %s', (key, level, record) => expect(yasee.getUrineResult(key, level)).toMatchObject(record))

test('levels that can’t be read stay empty', () => {
  // An unlisted position keeps its number and name but gets no label key.
  expect(yasee.getUrineResult('leu', 9)).toStrictEqual({ value: 9, result: '', name: '白细胞' })
  const unread = [
    yasee.getUrineResult('leu', -1),
    yasee.getUrineResult('leu', 'abc'),
    yasee.getUrineResult('xyz'),
  ]
  expect(unread).toEqual([{}, {}, {}])
  // A list needs 14 entries; with 13 nothing is read.
  expect(yasee.parseUrineResult(Array(13).fill('Neg'))).toEqual({})
  expect(yasee.parseUrineResult({ leu: 'Neg' })).toEqual({ leu: 'Neg' })
})

test.each([
  ['30', '8.8', 30, '早期肾损伤(糖肾/高血压肾损害高发)'],
  ['150', '4.4', 301, '显性肾病，肾小球明显受损'],
  ['80', '26.5', 27, '无肾微量损伤'],
  ['80', '09', undefined, undefined],
])('albumin %s over creatinine %s is %s', (ma, cr, ratio, desp) => {
  // Albumin and creatinine are entries 12 and 13, and `acr` is derived from them. The ratios 27
  // and 30 fall on either side of a band limit.
  const { acr } = yasee.parseUrineResult([...Array(11).fill('00'), ma, cr, '2.5'])
  expect([acr?.result, acr?.desp]).toEqual([ratio, desp])
})

// One high reading is enough, as 100 over 95 shows, but a systolic of 85 counts as low only
// together with a low diastolic.
test.each([
  [185, 100, '重度高血压'],
  [100, 95, '轻度高血压'],
  [120, 80, '正常高值'],
  [85, 65, '正常血压'],
  [85, 55, '低血压'],
])('%i over %i is %s', (sbp, dbp, desp) => expect(yasee.getBp(sbp, dbp).desp).toBe(desp))

test('tables answer by key, or whole', () => {
  expect(yasee.getDataInterval('bket').at(-1)).toEqual({ value: '+', text: '危险' })
  // This name exists on every plain object, so an unguarded lookup would return an inherited
  // function.
  expect(yasee.getDataInterval('constructor')).toEqual([])
  expect(Object.keys(yasee.getDataInterval())).toHaveLength(9)
  expect([yasee.getUrineRules('nit'), yasee.getUrineRules('abc')]).toEqual([
    { name: '亚硝酸盐', values: ['Neg', '+'] },
    {},
  ])
})

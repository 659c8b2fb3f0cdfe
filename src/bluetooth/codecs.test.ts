/*
 * Pins what six device codecs make of names, commands and received frames. Tables run their rows
 * through a codec function and compare the result, so a changed byte, field or failure value shows
 * up. Expected command frames are spaced for reading and packed before the comparison, while
 * replies are decoded with their spaces. Power readings depend on the one before them, so the
 * calls in the last test must keep their order.
 */
import { describe, expect, test } from 'vitest'
import * as bike from './bike'
import * as bike2 from './bike2'
import * as heartrate from './heartrate'
import * as treadmill from './treadmill'
import * as vantor from './vantor'
import * as yasee from './yasee'

/**
 * Decoders stamp records with the current time, so any number is accepted here.
 */
const rettime = expect.any(Number)
const packed = (frame: string) => frame.replaceAll(' ', '')

test.each([
  [heartrate, 'cl831-00A1', 'heartrate', '心率带'],
  [heartrate, '0000180d-0000-1000-8000-00805f9b34fb', 'heartrate', '心率带'],
  [heartrate, 'ABC123', '', ''],
  [heartrate, '', '', ''],
  [treadmill, 'wlt-7', 'treadmill', '跑步机'],
  [treadmill, '0000FFF0', 'treadmill', '跑步机'],
  [bike2, 'BIKE5_0C1B', 'bike', '磁控车'],
  [bike, 'SPORT-01-6354', 'bike', '功率车'],
  [bike, 'apower-02', 'power', '功率车'],
  [bike, '0000fff0', '', ''],
  [vantor, '00002D0D', 'vantor', 'Vantor口罩'],
  [yasee, 'y3k7-0c1b', 'yasee', '雅斯测试仪'],
  [yasee, 'Y3K7-0C1G', '', ''],
])('name %# tells its kind', (codec, name, kind, title) => {
  // Without the flag devtype gives the kind, with it the title. A name of another device gives an
  // empty text both times.
  expect([codec.devtype(name), codec.devtype(name, true)]).toEqual([kind, title])
})

// Text that is empty or not made of whole hexadecimal bytes gives false, not an empty list.
test.each([
  ['16-48', [22, 72]],
  ['06-4e-00-03', [6, 78, 0, 3]],
  ['', false],
  ['064', false],
  ['16-4x', false],
])('the strap’s "%s" is %o', (hex, bytes) => {
  expect(heartrate.decode(hex, '-')).toEqual(bytes)
})

describe('treadmill', () => {
  // The byte before BB is the XOR of command and data: for speed 5 and incline 2, 53^01^32^02 is
  // 62. Speeds travel in tenths cut to a whole number, so 3.55 becomes 35, or 23 in hexadecimal.
  test.each<[Parameters<typeof treadmill.command>, string]>([
    [[], 'AA 50 02 52 BB'],
    [['01'], 'AA 51 01 50 BB'],
    [['03', -1], 'AA 53 00 00 00 53 BB'],
    [['53', 0], 'AA 53 02 00 00 51 BB'],
    [['03', 5, 2], 'AA 53 01 32 02 62 BB'],
    [['03', 2.5], 'AA 53 01 19 00 4B BB'],
    [['03', 3.55], 'AA 53 01 23 00 71 BB'],
    [['03', -2], 'AA 53 53 BB'],
    [['07'], ''],
  ])('command %o', (values, frame) => expect(treadmill.command(...values)).toBe(packed(frame)))

  // 26 km/h is 260 tenths, and the error counts bytes from the command, which makes the speed the
  // third.
  test('a speed beyond its byte makes no frame', () => {
    expect(() => treadmill.command('03', 26)).toThrow('第3个字节260不是合法的字节值（0-255整数）')
  })

  // Wrong outer marks give a record with errMsg, while damage between correct marks gives false.
  // The 16-byte run reply lacks one zero byte, which leaves its XOR right, so only the length
  // check can reject it.
  test.each([
    [
      'CC 51 00 01 2C 01 64 00 C8 00 78 32 02 00 00 99 DD',
      {
        cmdtype: '51',
        cmdstr: '获取运行信息',
        status: 1,
        time: 300,
        distance: 1,
        calories: 20,
        heartrate: 120,
        speed: 5,
        incline: 2,
        rettime,
      },
    ],
    [
      'CC 50 00 78 05 0F 00 22 DD',
      {
        cmdtype: '50',
        cmdstr: '获取设备信息',
        maxSpeed: 12,
        minSpeed: 0.5,
        maxIncline: 15,
        minIncline: 0,
        rettime,
      },
    ],
    ['CC 53 01 52 DD', { cmdtype: '5301', cmdstr: '控制设备', rettime }],
    ['CC 60 60 DD', { cmdtype: '60', rettime }],
    ['ab-53-dd', { hex: 'ab-53-dd', errMsg: '不是合法数据' }],
    ['CC 51 00 01 2C 01 64 00 C8 00 78 32 02 00 99 DD', false],
    ['CC 53 01 53 DD', false],
    ['CC DD', false],
    ['CC 51 DD', false],
  ])('reply %s', (frame, record) => expect(treadmill.decode(frame)).toStrictEqual(record))
})

describe('magnetic bike', () => {
  // The second byte is the frame's length less two, and the byte before 43 is the low byte of the
  // sum of those between the marks. Values are limited: 40 and 30 go out as 20 and 14, which are
  // 32 and 20 in decimal.
  test.each<[Parameters<typeof bike2.command>, string]>([
    [['01'], '69 06 00 00 01 00 07 43'],
    [['03', -1], '69 08 00 00 03 03 00 00 0E 43'],
    [['03', 0], '69 08 00 00 03 02 00 00 0D 43'],
    [['03', 5], '69 08 00 00 03 01 05 00 11 43'],
    [['03', 40, 30], '69 08 00 00 03 01 20 14 40 43'],
    [['04'], '69 06 00 00 04 00 0A 43'],
    [['02'], ''],
    [[], ''],
  ])('command %o', (values, frame) => expect(bike2.command(...values)).toBe(packed(frame)))

  const reply = (cmdtype: string, fields: object) => ({ devicetype: '0006', cmdtype, ...fields, rettime })
  // The first three rows that give false each break one rule: too short for command 03, a length
  // byte of 07 where 08 is due, and a sum of 18 instead of 17.
  test.each([
    [
      '69 0D 00 06 0A 00 50 00 96 01 F4 00 2A 22 43',
      reply('0A', { cmdstr: '实时返回', cadence: 80, power: 150, distance: 5, calories: 42 }),
    ],
    [
      '69 08 00 06 03 01 05 00 17 43',
      reply('03', { cmdstr: 'App控制返回', mode: 1, resistance: 5, incline: 0 }),
    ],
    [
      '69 07 00 07 08 02 0C 24 43',
      reply('08', { devicetype: '0007', cmdstr: '按键调整返回', type: 2, resistance: 12 }),
    ],
    ['69 06 00 06 0B 02 19 43', reply('0B', { error: 2 })],
    ['69 06 00 06 0F 02 1D 43', reply('0F', {})],
    ['69 06 00 06 03 01 10 43', false],
    ['69 07 00 06 03 01 05 00 16 43', false],
    ['69 08 00 06 03 01 05 00 18 43', false],
    ['69 06 00 06 0B 02 19 44', { hex: '69 06 00 06 0B 02 19 44', errMsg: '不是合法数据' }],
  ])('reply %s', (frame, record) => expect(bike2.decode(frame)).toStrictEqual(record))
})

describe('power bike', () => {
  // The resistance stays within 1 to 40, so 55 is sent as 28 in hexadecimal and a value that isn't
  // a number as 01. The comparison is case-sensitive, and "0c" is expected in lower case.
  test.each<[Parameters<typeof bike.command>, string]>([
    [[], '99 09 06 00 00 55'],
    [['01'], '99 0B 06 01 01 55'],
    [['02'], '99 05 06 01 01 55'],
    [['03', 12], '99 07 06 0c 01 55'],
    [['03', 55], '99 07 06 28 01 55'],
    [['03', 'x'], '99 07 06 01 01 55'],
    [['04'], '99 0B 06 04 04 55'],
    [['05'], ''],
  ])('command %o', (values, frame) => expect(bike.command(...values)).toBe(packed(frame)))

  test('only a whole data frame is a ride', () => {
    // Numbers of two bytes have the highest first: 01 2C is 300 seconds, and 00 C9 is 201 tenths,
    // so 20.1 calories.
    const frame = '99 04 14 00 64 50 01 2C 00 C9 00 66 78 05 07 DA 02 00 00 55'
    expect(bike.decode(frame)).toEqual({
      circle: 100,
      cadence: 80,
      time: 300,
      calorie: 20.1,
      speed: 10.2,
      heartrate: 120,
      resistance: 5,
      mileage: 201,
      status: 2,
      statusstr: '运动中正在运动状态',
      rettime,
    })
    // The first variant changes the command byte, the second drops one zero byte and so leaves 19
    // of the 20.
    const others = [frame.replace('04', '05'), frame.replace('00 ', ''), bike.config().hand]
    expect(others.map((hex) => bike.decode(hex))).toEqual([false, false, false])
  })

  test('cadence comes from two crank events; a damaged frame between them changes nothing', () => {
    // A first event has nothing to be compared with, so its cadence is 0.
    expect(bike.decodePower('23 00 96 00 32 0A 00 00 04')).toMatchObject({ cadence: 0, torque: 0 })
    expect(bike.decodePower('24 00 96 00 32 0A 00 00 07')).toBe(false)
    // One turn more (0A to 0B) in 1024 units of 1/1024 second (00 04 to 00 08, lowest byte first)
    // makes 60 turns a minute. That holds only if the rejected frame left the stored event alone.
    expect(bike.decodePower('23 00 96 00 32 0B 00 00 08')).toEqual({
      power: 150,
      circle: 11,
      time: 2048,
      cadence: 60,
      torque: '2.5',
      rettime,
    })
    expect(bike.decodePower('23 00 96 00 32 0C 00 00 FF')).toMatchObject({ cadence: 0, torque: 0 })
    expect(bike.decodePower('23 00 96 00 32 0D 00 00 01')).toMatchObject({ cadence: 0, torque: 0 })
  })
})

import { describe, expect, it } from 'vitest'
import { commandData, readScan, type Scanner } from './scan'

const CODE = 'cls4567890123456'
const OTHER = 'abcdef7890123456'
const teacher: Scanner = { isLogin: true, isGuest: false, role: 'teach', hasClass: true }
const parent: Scanner = { ...teacher, role: 'parent' }
const guest: Scanner = { ...teacher, isGuest: true }
const stranger: Scanner = { ...teacher, isLogin: false, hasClass: false }

const visit = { url: '/pages_work/visitor/add', query: { uniquecode: OTHER } }
const join = { url: '/pages_teach/classes/join', query: { classcode: CODE } }
const register = { url: '/pages_teach/classes/stureg', query: { classcode: CODE } }
const sendFile = { url: '/pages_tool/sendfile', query: { clientid: 'c1+2' } }
const copied = { act: 'copy', words: '扫码已复制' }
const refused = { act: 'say', words: '请登录后再扫码' }

describe('a scanned text', () => {
  it.each([
    ['a visitor’s code within an address', `https://a.cn/?act=visitor&code=${OTHER}&x=1`, stranger, visit],
    ['a class code to a teacher', `act=add&code=${CODE}`, teacher, join],
    ['a class code to a parent', `act=add&code=${CODE}`, parent, register],
    ['a class code to a stranger', `act=add&code=${CODE}`, stranger, register],
    ['a class code that doesn’t begin the text', ` act=add&code=${CODE}`, teacher, copied],
    ['a class code that is too short', 'act=add&code=cls45', teacher, copied],
    ['… to a stranger', 'act=add&code=cls45', stranger, refused],
    [
      'any code to a guest',
      `act=visitor&code=${OTHER}`,
      guest,
      { act: 'copy', words: '游客模式下已复制扫码' },
    ],
    ['a terminal to a guest', 'personLogin+c1+2', guest, sendFile],
    ['a file drop to anybody', 'airDrop+c1+2', stranger, sendFile],
    ['a terminal of the school', 'schoolLogin+c1', parent, { act: 'signIn' }],
    ['a terminal that takes accounts', 'teachLogin+c1', parent, { act: 'signIn' }],
    ['a terminal of a class', 'classLogin+c1', teacher, { choices: ['班级登录', '文件投送'] }],
    ['… without a class', 'classLogin+c1', { ...teacher, hasClass: false }, { choices: ['文件投送'] }],
    ['a personal one', 'personLogin+c1', teacher, { choices: ['用户登录', '文件投送', '班级切换'] }],
    ['… to a parent', 'personLogin+c1', parent, { choices: ['文件投送'] }],
    ['a command without a terminal', 'personLogin', teacher, copied],
    ['any other text', 'hello+world', teacher, copied],
  ])('%s', (_, text, scanner, scan) => expect(readScan(text, scanner)).toMatchObject(scan))
})

describe('what a terminal is sent', () => {
  const user = {
    username: 'lin',
    pwd: 'secret',
    school: { uniquecode: 'sch1' },
    userInfo: { uniquecode: 'par1', mobile: '138' },
  }
  const classes = { id: 5, tmppwd: '310' }
  const ofClass = { classid: 5, tmppwd: '310' }
  const person = { username: 'lin', pwd: 'secret' }
  const child = { uniquecode: 'stu1' }

  it.each([
    ['the school with its class', 'schoolLogin', '', {}, { unitcode: 'sch1', ...ofClass }],
    ['the school alone', 'schoolLogin', '', { classes: { id: 5 } }, { unitcode: 'sch1' }],
    ['no school', 'schoolLogin', '', { user: {} }, '无学校可绑定'],
    ['a class', 'classLogin', '', {}, ofClass],
    ['no class', 'classLogin', '', { classes: {} }, '无班级可登录'],
    ['a class without a password', 'classLogin', '', { classes: { id: 5 } }, '不支持该扫码'],
    ['an account', 'personLogin', '', {}, person],
    ['an account that changes the class', 'personLogin', 'classLogin', {}, { ...person, ...ofClass }],
    [
      'an account of the messaging platform',
      'teachLogin',
      '',
      { user: { ...user, openid: 'key' } },
      { username: '138', pwd: 'key' },
    ],
    [
      'a parent with the child',
      'teachLogin',
      '',
      { user: { ...user, role: 'parent' } },
      { username: 'par1', pwd: 'secret', child: 'stu1' },
    ],
    ['nobody', 'personLogin', '', { user: {} }, '无用户可登录'],
    ['a name alone', 'personLogin', '', { user: { username: 'lin' } }, '无用户可登录'],
    ['a password lost by a reload', 'personLogin', '', { user: { ...user, pwd: '' } }, '请重新登录后再扫码'],
    ['something else', 'other', '', {}, '不支持该扫码'],
  ])('%s', (_, command, forced, facts, data) => {
    expect(commandData(command, forced, { user, classes, child, ...facts })).toEqual(data)
  })
})

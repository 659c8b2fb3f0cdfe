import { afterEach, describe, expect, it } from 'vitest'
import { otherEdition } from '@/app/sign-in'
import { $base } from '@/config/base'
import { marketOf, withEntries } from './editions'
import { roleOf, troubleOf } from './login'

it.each([
  ['par100001', 'parent'],
  ['usr100001', 'teach'],
  ['13800009999', undefined],
])('the account %s tells the role %s', (account, role) => expect(roleOf(account)).toBe(role))

describe('a refused sign-in', () => {
  const mobile = '13800009999'
  it.each([
    ['several people share the number', '多个账号使用该手机号', mobile, 'school', 'teach', 'several'],
    ['the number may belong to another portal', '账号不存在', mobile, 'bureau', 'stu', 'role'],
    ['or to another role', '账号不存在', mobile, 'school', 'teach', 'role'],
    ['a pupil has no other', '账号不存在', mobile, 'school', 'stu', undefined],
    ['a name is a name', '账号不存在', 'teacher', 'school', 'teach', undefined],
    ['the password is another matter', '密码不正确', mobile, 'school', 'teach', undefined],
  ] as const)('%s', (_, message, account, port, role, trouble) =>
    expect(troubleOf(message, account, port, role)).toBe(trouble),
  )
})

it('finds an edition in the markets, by what the market service knows or else the build', () => {
  const { query, info } = marketOf('Dorrimel')
  expect([query, info]).toEqual([
    { appid: 'Dorrimel', type: 3 },
    { android: 'cn.vellmortech.dorrimel', ios: '', key: 'Dorrimel' },
  ])
  const entries = [
    { platform: 'ios', package: '1234', name: 'Dorrimel家长' },
    { platform: 'android', package: '' },
    { platform: 'key', package: 'x' },
  ]
  expect(withEntries(info, entries)).toEqual({ ...info, ios: '1234', key: 'Dorrimel家长' })
})

describe('an account is at home', () => {
  const { softname } = $base
  afterEach(() => void Object.assign($base, { softname }))

  it.each([
    ['Torvane', ['Dorrimel', 'Pellaby', '', '']],
    ['Dorrimel', ['', 'Pellaby', '', '']],
    ['Pellaby', ['Dorrimel', '', '', '']],
  ])('or elsewhere, seen from %s', (edition, homes) => {
    $base.softname = edition
    const accounts = [{ uniquecode: 'par1' }, { uniquecode: 'usr1' }, { uniquecode: 'usr1', school_id: 7 }]
    expect([...accounts, { uniquecode: 'stu1' }].map(otherEdition)).toEqual(homes)
  })
})

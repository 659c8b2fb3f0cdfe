/*
 * Drives the two Apple operations through the demo service: binding a key to a member, and signing
 * in with it.
 */
import { expect, test } from 'vitest'
import { named } from '../core/index.ts'
import { useService } from '../core/testing.ts'

const demo = useService()

test('a member binds one Apple account of their own, and signs in with it', async () => {
  const { uniquecode } = named(demo.school, 'office')
  const office = demo.as('office')
  // `fields` is spread last, so a case can replace the office's own `uniquecode`.
  const bind = (fields: object) => office.post('/Unit.Member/bindApple', { uniquecode, ...fields })
  const signIn = (appleid: string) => office.get('/Unit.Member/appleLogin', { appleid })
  const teacher = named(demo.school, 'teacher').uniquecode
  expect((await bind({ appleid: 'a', uniquecode: teacher })).msg).toBe('只能绑定自己的账号')
  expect((await bind({ appleid: 'test-apple' })).msg).toBe('该苹果账号已绑定其他账号')
  expect((await bind({})).msg).toBe('苹果账号不能为空')

  await bind({ appleid: 'first' })
  // A second binding replaces the first, so `first` no longer signs anybody in.
  const { data } = await bind({ appleid: 'second' })
  expect((await signIn('first')).msg).toBe('该苹果账号未绑定账号')
  expect((await signIn(data.applekey)).data).toMatchObject({ uniquecode, applebind: 1 })
})

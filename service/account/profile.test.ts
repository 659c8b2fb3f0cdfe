/*
 * Checks over HTTP how members change their profile and delete their account. Each test starts a
 * service of its own through `school`, signs in by name and sends requests with the token it got.
 * It must call `close` at the end.
 */
import { expect, test } from 'vitest'
import { startService } from '../index.ts'
import { PASSWORD } from '../seed/index.ts'

async function school() {
  const { url, close, service } = await startService()
  const signIn = async (nick: string) => {
    const reply = await fetch(`${url}/api/Unit.Member/pwdLogin?nick=${nick}&pwd=${PASSWORD}`)
    // A refused sign-in has no token, and the header needs a string.
    const { msg, data, token = '' } = await reply.json()
    const post = async (operation: string, fields: object): Promise<{ status: number; msg: string }> => {
      const headers = { authorization: token, 'content-type': 'application/json' }
      const body = JSON.stringify(fields)
      return (await fetch(`${url}/api${operation}`, { method: 'POST', headers, body })).json()
    }
    return { msg, data, post }
  }
  return { service, signIn, close }
}

test('people change their own name and picture, to what is theirs to take', async () => {
  const { service, signIn, close } = await school()
  const { data, post } = await signIn('teacher')
  const { mem_id } = data
  const change = async (fields: object) => (await post('/Unit.Member/update', { mem_id, ...fields })).msg
  expect(await change({ mem_id: mem_id + 1, nick: 'mine' })).toBe('只能修改自己的信息')
  expect(await change({ nick: 'leader' })).toBe('昵称已被使用')
  const { initials, mobile } = service.school.members.find(({ nick }) => nick === 'leader')!
  // Initials followed by the number are also a name to sign in with, so they are as taken as a
  // nickname.
  expect(await change({ nick: initials + mobile })).toBe('昵称已被使用')
  expect(await change({ nick: 'x' })).toBe('昵称长度为2到30个字符')
  // The second has letters in front, like such a sign-in name, and is refused although it is no
  // plain number.
  for (const nick of ['13900006666', 'zs13900006666']) expect(await change({ nick })).toBe('昵称不能是手机号')
  expect(await change({ avatar: 'https://elsewhere.example/a.png' })).toBe('请上传图片作为头像')
  // Members can't set their own positions: the field is passed over, which leaves nothing to
  // change.
  expect(await change({ role_id: '1' })).toBe('没有要修改的信息')
  expect(service.school.members[0]).toMatchObject({ nick: 'teacher', role_id: '5,7,15' })

  expect(await change({ nick: '林老师' })).toBe('修改成功')
  // The old name stops working at once, as sign-in reads the current record.
  expect((await signIn('teacher')).msg).toBe('账号不存在')
  expect((await signIn('林老师')).data.mem_id).toBe(mem_id)
  close()
})

test('an account is deleted by its owner alone, and the others go on', async () => {
  const { signIn, close } = await school()
  const [teacher, leader] = [await signIn('teacher'), await signIn('leader')]
  const remove = (mem_ids: number) => leader.post('/Unit.Member/delete', { mem_ids })
  expect((await remove(teacher.data.mem_id)).msg).toBe('只能注销自己的账号')
  expect((await remove(leader.data.mem_id)).status).toBe(200)
  // The token from before the deletion is refused too.
  expect((await leader.post('/Unit.Member/update', { nick: 'ghost' })).status).toBe('102')
  expect((await signIn('leader')).msg).toBe('账号不存在')
  expect((await signIn('teacher')).data.mem_id).toBe(teacher.data.mem_id)
  close()
})

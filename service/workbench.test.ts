/*
 * Checks over HTTP what the service lets different people read and change: their saved settings, a
 * bureau's projects and the units below a bureau. The tests sign in through `person`, whose `get`
 * and `post` carry the token of that sign-in, and compare the data or, after a refusal, the
 * status. Each test gets a service of its own, started before it and closed after it.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import { startService } from './index.ts'
import { PASSWORD } from './seed/index.ts'

let running: Awaited<ReturnType<typeof startService>>
beforeEach(async () => {
  running = await startService()
})
afterEach(() => running.close())

type Row = { id: number; name: string; sub: Row[] }

/** Signs somebody in, to read with `get` and change with `post`. */
async function person(nick: string) {
  const api = `${running.url}/api`
  const port = nick.startsWith('bureau') ? 'bureau' : 'school'
  const signIn = new URLSearchParams({ nick, port, pwd: PASSWORD })
  const { data, token } = await (await fetch(`${api}/Unit.Member/pwdLogin?${signIn}`)).json()
  const headers = { authorization: token, 'content-type': 'application/json' }
  return {
    data,
    // `operation` needs its leading slash, as it is appended directly to the address. The result
    // is the parsed body, so the `status` that tests compare is the body's and not that of HTTP.
    get: async (operation: string, params: Record<string, string> = {}) =>
      (await fetch(`${api}${operation}?${new URLSearchParams(params)}`, { headers })).json(),
    post: async (operation: string, fields: object) =>
      (await fetch(`${api}${operation}`, { method: 'POST', headers, body: JSON.stringify(fields) })).json(),
  }
}

test('what people keep comes back with the next sign-in and the message list, to them alone', async () => {
  const teacher = await person('teacher')
  expect(teacher.data.config).toBeUndefined()
  const mid = teacher.data.uniquecode
  const settings = { top: 'usr1002', config: { workbench: [{ title: '办公管理' }] } }
  // `fields` comes after `mid`, so a test can replace the teacher's own code with another
  // member's.
  const keep = (fields: object) => teacher.post('/Chat/chatConfig', { mid, ...fields })
  expect((await keep({ data: JSON.stringify(settings) })).status).toBe(200)

  // Neither another member's settings nor invalid ones can replace it.
  expect((await keep({ mid: 'usr1002', data: '{"top":""}' })).status).not.toBe(200)
  for (const data of ['', '{', '[]', '{}', JSON.stringify({ top: 'x'.repeat(70_000) })])
    expect((await keep({ data })).status).not.toBe(200)

  expect(JSON.parse((await person('teacher')).data.config)).toEqual(settings)
  expect((await teacher.get('/Chat/getMsgList')).data.chat).toEqual(settings)
  expect((await person('office')).data.config).toBeUndefined()
})

test('a bureau’s projects are for its own people and the units below it', async () => {
  const projects = async (nick: string, school_id: string) => {
    const { status, data } = await (await person(nick)).get('/Electronic.Evaluate/index', { school_id })
    // A row's number of children is added to its name, and 0 becomes ''. A row '教学管理' with two
    // entries in `sub` gives '教学管理2'. A refusal gives the status instead, which tells it from an
    // empty list.
    return status === 200 ? data.rows.map(({ name, sub }: Row) => name + (sub.length || '')) : status
  }
  expect(await projects('bureau2', '2')).toContain('教学管理2')
  expect(await projects('bureau2', '1')).toContain('教学管理3')
  expect(await projects('teacher', '1')).toContain('教学管理3')
  // An empty list is an answer: the teacher may ask about unit 101, but is refused for unit 2.
  expect(await projects('teacher', '101')).toEqual([])
  expect(await projects('teacher', '2')).toBe(400)
  expect(await projects('parent', '1')).toBe(400)
})

test('a bureau finds the units below it, by stage and name', async () => {
  const schools = async (nick: string, params: Record<string, string>) => {
    const { status, data } = await (await person(nick)).get('/Unit.School/index', params)
    return status === 200 ? data.rows.map(({ id }: Row) => id) : status
  }
  // `toEqual` fixes the order too. Units 102 and 105 are also listed below bureau 2, so a unit can
  // appear under more than one bureau.
  expect(await schools('bureau', { bureau: '1' })).toEqual([2, 101, 102, 103, 104, 105, 106])
  expect(await schools('bureau', { bureau: '1', stage: '0' })).toEqual([105])
  expect(await schools('bureau', { bureau: '1', stage: '1', name: '望江' })).toEqual([106])
  expect(await schools('bureau2', { bureau: '2' })).toEqual([102, 105])
  expect(await schools('bureau2', { bureau: '1' })).toBe(400)
  expect(await schools('admin', { bureau: '1' })).toBe(400)
})

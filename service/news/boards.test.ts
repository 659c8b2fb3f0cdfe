import { expect, test } from 'vitest'
import { startService } from '../index.ts'
import { PASSWORD } from '../seed/index.ts'

interface Row {
  title: string
  departname?: string
  open?: boolean
}

/** What somebody reads on a board; nobody in particular without a name. */
async function boards() {
  const { url, close } = await startService()
  const get = async (path: string, params: Record<string, string>, token = '') => {
    const reply = await fetch(`${url}/api${path}?${new URLSearchParams(params)}`, {
      headers: { authorization: token },
    })
    return reply.json()
  }
  const read = async (board: string, schoolid: number, nick = '') => {
    const port = nick.startsWith('bureau') ? 'bureau' : 'school'
    const { token } = nick ? await get('/Unit.Member/pwdLogin', { nick, pwd: PASSWORD, port }) : {}
    const params = { schoolid: String(schoolid), page: '1', limit: '3' }
    const { status, data } = await get(`/Electronic.${board}/index`, params, token)
    return { status, total: data?.total, types: data?.types, rows: (data?.rows ?? []) as Row[] }
  }
  return { read, close }
}

test('each board opens to those whom it is for', async () => {
  const { read, close } = await boards()
  const staff = await read('Notice', 101, 'teacher')
  const visitor = await read('Notice', 101)
  expect(staff.rows).toHaveLength(3)
  expect(visitor.total).toBeLessThan(staff.total)
  expect((await read('Notice', 101, 'parent')).total).toBe(visitor.total)
  // A colleague from next door is a visitor, too.
  expect((await read('Notice', 102, 'teacher')).total).toBe(0)
  expect(visitor.rows.some((row) => 'open' in row)).toBe(false)

  expect((await read('Check', 101, 'teacher')).rows).toHaveLength(3)
  expect((await read('Check', 101, 'parent')).status).toBe(400)
  expect((await read('Check', 101)).status).toBe('102')
  expect((await read('Circle', 101)).rows).toHaveLength(3)

  const city = await read('BureauNotice', 1, 'bureau')
  expect(city.types).toHaveLength(18)
  const district = await read('BureauNotice', 2, 'bureau2')
  expect(district.rows[0]?.departname).toBe('办公室')
  expect(district.types).toHaveLength(3)
  expect((await read('BureauNotice', 1, 'teacher')).status).toBe(400)
  await close()
})

import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { $uStore, type Open } from '@/store'
import { signInAt } from './terminal'

const online = vi.fn()
const cmd = vi.fn()
const page = { $socket: { online, cmd }, errornum: 0 }
const command = (data: object) => ({ mid: 'c1', type: 'cmdMessage', data })

beforeEach(() => {
  vi.useFakeTimers()
  online.mockReset().mockResolvedValue({})
  cmd.mockReset()
  page.errornum = 0
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
})
afterEach(() => vi.useRealTimers())

const answer = async (presence: Open) => {
  events.emit('online-message', presence)
  await vi.advanceTimersByTimeAsync(0)
}

it('a terminal that is there gets the command, once', async () => {
  signInAt(page, 'c1', { classid: 5 })
  await answer({ c1: 'pc' })
  await answer({ c1: 'pc' })
  expect(cmd.mock.calls).toEqual([[command({ classid: 5 })]])
})

it('one that is away gets nothing', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  signInAt(page, 'c1', { classid: 5 })
  await answer({ c2: 'pc' })
  expect(cmd).not.toHaveBeenCalled()
  expect(toast.mock.lastCall?.[0].title).toBe('对方不在线')
})

it('the class comes along only when the person agrees', async () => {
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  signInAt(page, 'c1', { unitcode: 'sch1', classid: 5, tmppwd: '1' })
  await answer({ c1: 'pc' })
  expect(modal.mock.lastCall?.[0].title).toBe('同时登录班级?')
  expect(cmd).toHaveBeenCalledWith(command({ unitcode: 'sch1' }))
})

it('without a connection it asks four times more, and still hears a late answer', async () => {
  const toast = vi.spyOn(feedback, 'toast')
  online.mockRejectedValue('sendSocketMessage:fail')
  signInAt(page, 'c1', { classid: 5 })
  await vi.advanceTimersByTimeAsync(20000)
  expect(online).toHaveBeenCalledTimes(5)
  expect(toast.mock.lastCall?.[0].title).toBe('服务异常，请稍后再试')
  await answer({ c1: 'pc' })
  expect(cmd).toHaveBeenCalledOnce()
})

it('whoever signs out, or scans again, takes the first scan back', async () => {
  signInAt(page, 'c1', { username: 'lin' })
  $uStore('vuex_user.userInfo', {})
  await answer({ c1: 'pc' })
  expect(cmd).not.toHaveBeenCalled()

  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  signInAt(page, 'c1', { username: 'lin' })
  signInAt(page, 'c2', { username: 'lin' })
  await answer({ c1: 'pc', c2: 'pc' })
  expect(cmd.mock.calls.map(([{ mid }]) => mid)).toEqual(['c2'])
})

it.each([
  ['pc', '显示该二维码的电脑端', true],
  ['device', '显示该二维码的设备', true],
  ['device', '显示该二维码的设备', false],
])('asks before a password goes to a "%s"', async (kind, target, confirm) => {
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm, cancel: !confirm })
  modal.mockClear()
  const data = { username: 'lin', pwd: 'secret' }
  signInAt(page, 'c1', data)
  await answer({ c1: kind })
  expect(modal).toHaveBeenCalledOnce()
  expect(modal.mock.lastCall?.[0].content).toMatch(new RegExp(`“lin”.*${target}`))
  expect(cmd.mock.calls).toEqual(confirm ? [[command(data)]] : [])
})

it.each([
  { username: 'lin', pwd: 'secret' },
  { classid: 5, tmppwd: '1' },
])('a phone gets no password: %o', async (data) => {
  const modal = vi.spyOn(feedback, 'modal').mockClear()
  signInAt(page, 'c1', data)
  await answer({ c1: 'phone' })
  expect([modal.mock.calls, cmd.mock.calls]).toEqual([[], []])
})

import { expect, it, vi } from 'vitest'
import type { Reply } from '@/lib/http'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { $uStore } from '@/store'
import { findRow, readAhead } from '../newest'
import { mountPage } from '../page.fixture'
import { sending } from '../sending'
import { decideOn } from './decision'
import { keepUnsent, unsentOf } from './keep'
import { takeNewest } from './others'

it('shows both texts before one replaces the other, from where they differ', async () => {
  const { page } = mountPage({ data: () => ({ formData: { title: '会议', content: '' } }) })
  const form = page as typeof page & { formData: { title: string; content: string } }
  keepUnsent(form, ['formData'], { about: [7], stored: true })
  dispatchEvent(new Event('keydown'))
  const long = '请各位老师带好听课记录。'.repeat(10)
  form.formData = { title: '周三会议', content: `${long}周三见` }
  await form.$nextTick()
  const sheet = vi.spyOn(feedback, 'actionSheet').mockRejectedValueOnce({ errMsg: 'cancel' })
  const stored = { formData: { title: '<p>周四会议</p>', content: `${long}周四见` } }
  const newest = { read: async () => ({ status: 200, data: stored }), names: { 'formData.title': '标题' } }
  expect(await takeNewest(form, newest)).toBe('unwanted')
  const content =
    '标题\n我的：周三会议\n已保存：周四会议\n\n内容\n我的：…老师带好听课记录。周三见\n已保存：…老师带好听课记录。周四见'
  expect(sheet.mock.lastCall?.[0]).toMatchObject({ content })
  // Who has seen both texts isn't asked again, until there is another one.
  expect(await takeNewest(form, newest)).toBeUndefined()
  expect([form.formData.title, sheet.mock.calls.length]).toEqual(['周三会议', 1])
  stored.formData.title = '周五会议'
  sheet.mockResolvedValueOnce({ errMsg: '', tapIndex: 1 })
  expect(await takeNewest(form, newest)).toBeUndefined()
  expect(form.formData).toEqual({ title: '周五会议', content: `${long}周三见` })
  expect(await takeNewest(form, { read: async () => ({ status: 400, msg: '没有数据' }) })).toBeUndefined()
  expect(await takeNewest(form, { read: async () => ({ status: 500, msg: '' }) })).toMatchObject({
    status: 500,
  })
})

it("keeps others' changes if the user leaves the page while they are read", async () => {
  const { page, close } = mountPage({ data: () => ({ formData: { title: '会议', content: '周三' } }) })
  const form = page as typeof page & { formData: { title: string; content: string } }
  keepUnsent(form, ['formData'], { about: [8], stored: true })
  dispatchEvent(new Event('keydown'))
  form.formData.title = '教研会议'
  await form.$nextTick()
  const read = async () => {
    close()
    return { status: 200, data: { formData: { title: '会议', content: '周四' } } }
  }
  expect(await takeNewest(form, { read })).toBeUndefined()
  expect(form.formData).toEqual({ title: '教研会议', content: '周四' })
})

const READ = { id: 1, content: '水管漏水', views: 2 }
const decision = (data?: typeof READ) => ({
  newest: async () => ({ status: 200, data }),
  factsOf: ({ content }: typeof READ) => ({ 内容: content }),
  decided: { ...READ, content: '已修好' },
  show: vi.fn(),
})

it.each([
  ['is sent for the text that was read', { ...READ, views: 3 }],
  ['is sent where the record is on no list any more', undefined],
  ['is sent again after its answer got lost', { ...READ, content: '已修好' }],
])('a decision %s', async (_, data) => {
  const modal = vi.spyOn(feedback, 'modal')
  const send = vi.fn(async () => ({ status: 200 }))
  expect(await decideOn(READ, decision(data), send)).toEqual({ status: 200 })
  expect(send.mock.calls).toEqual([[data ?? READ]])
  expect(modal).not.toHaveBeenCalled()
})

it('a refused decision shows what somebody else has decided before', async () => {
  const done = { ...READ, content: '已修好' }
  const refused = decision(done)
  const send = async () => ({ status: 400, msg: '已经处理过了' })
  expect(await decideOn(READ, refused, send)).toEqual(await send())
  expect(refused.show.mock.calls).toEqual([[done]])
})

it.each([
  ['keeps to the form', false],
  ['decides on the newest record', true],
])('whoever reads that a text has changed %s', async (_, isSent) => {
  const modal = vi.spyOn(feedback, 'modal')
  modal.mockResolvedValue({ errMsg: '', confirm: isSent, cancel: !isSent })
  const send = vi.fn(async () => ({ status: 200 }))
  const burst = { ...READ, content: '<p>水管爆裂</p>' }
  const changed = decision(burst)
  expect(await decideOn(READ, changed, send)).toEqual(isSent ? { status: 200 } : undefined)
  expect(modal.mock.lastCall?.[0]).toMatchObject({ content: '内容：水管爆裂' })
  expect(changed.show.mock.calls).toEqual([[burst]])
  expect(send.mock.calls).toEqual(isSent ? [[burst]] : [])
})

it('looks for a record among the newest rows, and then further back', async () => {
  const list = vi.fn(async ({ limit }: { limit: number }) => {
    const rows = Array.from({ length: limit }, (_, at) => ({ id: at + 1 }))
    return { status: 200, data: { rows, total: 200 } }
  })
  expect(await findRow('3', list)).toMatchObject({ data: { id: 3 } })
  expect(list).toHaveBeenCalledOnce()
  expect(await findRow('40', list)).toMatchObject({ data: { id: 40 } })
  expect((await findRow('140', list)).data).toBeUndefined()
})

it('a text that was written for an earlier version is sent after another look, and is not asked about again', async () => {
  const { page } = mountPage({ data: () => ({ idea: '' }) })
  keepUnsent(page as typeof page & { idea: string }, ['idea'], { answers: { 内容: '水管漏水' } })
  const modal = vi.spyOn(feedback, 'modal')
  modal.mockClear().mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  const burst = { ...READ, content: '水管爆裂' }
  const send = vi.fn(async () => ({ status: 200 }))
  const withText = { ...decision(burst), decided: undefined, text: unsentOf(page) }
  expect(await decideOn(burst, withText, send)).toBeUndefined()
  expect(await decideOn(burst, withText, send)).toEqual({ status: 200 })
  expect(modal).toHaveBeenCalledOnce()
})

it('a decision that needs the record stops without it', async () => {
  const send = vi.fn()
  const missing = '请假已有变动'
  expect(await decideOn(READ, { ...decision(), missing }, send)).toMatchObject({ msg: missing })
  expect(send).not.toHaveBeenCalled()
})

it('a record that is read during a question is read again if the answer takes long', async () => {
  const now = vi.spyOn(clock, 'now').mockReturnValue(0)
  const read = vi.fn(async () => ({ status: 200, data: READ }))
  const newest = readAhead(read)
  await newest()
  expect(read).toHaveBeenCalledOnce()
  now.mockReturnValue(60_000)
  await newest()
  expect(read).toHaveBeenCalledTimes(2)
  now.mockRestore()
})

it("doesn't take an own change whose reply got lost for somebody else's", async () => {
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
  const { page } = mountPage({ data: () => ({ title: '会议', place: '礼堂' }) })
  const form = page as typeof page & { title: string; place: string }
  keepUnsent(form, ['title', 'place'], { about: [9], stored: true })
  dispatchEvent(new Event('keydown'))
  const send = async (stored: object, reply: Reply) => {
    await form.$nextTick()
    const newest = { read: async () => ({ status: 200, data: stored }) }
    await sending(form, async () => reply, { stays: true, newest })
  }
  Object.assign(form, { title: '周三会议', place: '操场' })
  await send({ title: '会议', place: '礼堂' }, { isLost: true })
  Object.assign(form, { title: '周四会议', place: '礼堂' })
  const sheet = vi.spyOn(feedback, 'actionSheet').mockClear()
  await send({ title: '周三会议', place: '操场' }, { status: 200 })
  expect([form.title, form.place, sheet.mock.calls.length]).toEqual(['周四会议', '礼堂', 0])
})

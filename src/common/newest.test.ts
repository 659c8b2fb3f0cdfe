import { expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { decideOn, takeNewest } from './newest'
import { mountPage } from './page.fixture'
import { keepUnsent } from './unsent'

it('shows the text of the other person before it is replaced', async () => {
  const { page } = mountPage({ data: () => ({ formData: { title: '会议', people: [{ name: '陆子墨' }] } }) })
  const form = page as typeof page & { formData: { title: string } }
  keepUnsent(form, ['formData'], { about: [7], stored: true })
  dispatchEvent(new Event('keydown'))
  form.formData.title = '周三会议'
  await form.$nextTick()
  const modal = vi.spyOn(feedback, 'modal')
  modal.mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  const stored = { formData: { title: '<p>周四会议</p>', people: [] } }
  const newest = { read: async () => ({ status: 200, data: stored }), names: { 'formData.title': '标题' } }
  expect(await takeNewest(form, newest)).toBe('unwanted')
  expect(modal.mock.lastCall?.[0]).toMatchObject({ content: '标题：周四会议' })
  expect(await takeNewest(form, { read: async () => ({ status: 500, msg: '' }) })).toMatchObject({
    status: 500,
  })
})

it.each([
  ['is sent for the text that was read', { id: 1, content: '水管漏水', views: 3 }, true],
  ['is sent where the record is on no list any more', undefined, true],
  ['is sent again after its answer got lost', { id: 1, content: '已修好', views: 2 }, true],
  ['shows a text that has changed instead', { id: 1, content: '水管爆裂', views: 2 }, false],
])('a decision %s', async (_, data, isSent) => {
  const send = vi.fn(async () => ({ status: 200 }))
  const show = vi.fn()
  const factsOf = ({ content }: { content: string }) => ({ 内容: content })
  const newest = async () => ({ status: 200, data })
  const row = { id: 1, content: '水管漏水', views: 2 }
  const decided = { ...row, content: '已修好' }
  const reply = await decideOn(row, { newest, factsOf, decided, show }, send)
  expect(reply).toEqual(isSent ? { status: 200 } : { msg: '内容有变动，请重新查看' })
  expect([send.mock.calls.length, show.mock.calls.length]).toEqual(isSent ? [1, 0] : [0, 1])
})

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

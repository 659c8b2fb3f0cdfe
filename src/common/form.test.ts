import { beforeEach, expect, it, vi } from 'vitest'
import { h } from 'vue'
import { feedback } from '@/runtime/feedback'
import { $uStore } from '@/store'
import { openForm, saveForm } from './form'
import { mountPage } from './page.fixture'

type Report = { type: number; place: string }

beforeEach(() => {
  localStorage.clear()
  $uStore('vuex_user.userInfo', { uniquecode: 'usr1' })
})

it('after a lost answer, another matter is only sent once the user has read what arrived', async () => {
  const fieldsOf = ({ type, place }: Report = { type: 0, place: '' }) => ({ formData: { type, place } })
  const labels = [
    { name: 'type', label: '类型:' },
    { name: 'place', label: '地点' },
  ]
  const rows = { data: () => ({ rows: labels }), methods: { validate: async () => ({}) }, render: () => null }
  const { page } = mountPage({ data: fieldsOf, render: () => h(rows, { ref: 'form' }) })
  const form = page as typeof page & ReturnType<typeof fieldsOf>
  const reports: Report[] = []
  const add = vi.fn(async (report: Report) => {
    reports.push({ ...report })
    return { status: undefined, isLost: true as const, msg: '请检查网络是否正常' }
  })
  openForm(form, {
    about: ['report'],
    fields: fieldsOf,
    record: ({ formData }) => formData,
    add,
    list: async () => ({ status: 200, data: { rows: reports, total: reports.length } }),
    texts: { 'formData.type': (type: number) => ['水电', '设备'][type] },
  })
  const fillIn = async (report: Report) => {
    dispatchEvent(new Event('keydown'))
    form.formData = report
    await form.$nextTick()
  }
  await fillIn({ type: 1, place: '操场' })
  await saveForm(form)
  await fillIn({ type: 0, place: '图书馆' })
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  await saveForm(form)
  expect(modal.mock.lastCall?.[0]).toMatchObject({
    content: expect.stringContaining('类型：设备\n地点：操场'),
  })
  expect(add).toHaveBeenCalledOnce()
})

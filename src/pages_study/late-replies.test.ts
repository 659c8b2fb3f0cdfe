import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Component } from 'vue'
import { deferred, mountPage } from '@/common/page.fixture'
import '@/lib'
import { api } from '@/lib/api'
import type { Reply } from '@/lib/http'
import { feedback } from '@/runtime/feedback'
import { $uStore } from '@/store'
import CourseDetail from './incourse/detail.vue'
import { titleMixin } from './outclass/title-mixin'
import { signInTeacher } from './school.fixture'
import Timetable from './timetable/timetable.vue'

beforeEach(signInTeacher)
afterEach(() => vi.restoreAllMocks())

const settle = () => new Promise((resolve) => setTimeout(resolve))

function open<Page>(screen: new () => Page) {
  return mountPage({ extends: screen, render: () => null } as Component).page as Page
}

/**
 * Delays the replies to an operation. The returned function answers the n-th request with data or, without any, as
 * failed.
 */
function hold(
  operation: 'getSchoolInView' | 'getSchoolOutView' | 'timetableView' | 'timetableIndex' | 'timetableitemAdd',
) {
  const requests: ReturnType<typeof deferred<Reply<unknown>>>[] = []
  vi.spyOn(api, operation).mockImplementation(() => {
    const request = deferred<Reply<unknown>>()
    requests.push(request)
    return request.promise
  })
  return (position: number, data?: object) => {
    requests[position].resolve(data ? { status: 200, data } : {})
    return settle()
  }
}

test('a teacher’s version that is no longer chosen is dropped', async () => {
  const answer = hold('getSchoolInView')
  const page = open(CourseDetail)
  page.teachArr = ['1', '2'].map((id) => ({ id, school_name: '', name: id }))
  for (const id of ['1', '2']) {
    page.teachCopy = id
    page.confirm()
  }
  await answer(1, { plan_name: '第二位' })
  await answer(0, { plan_name: '第一位' })
  expect([page.name, page.dataList.plan_name]).toEqual(['2', '第二位'])
})

test('a title that is no longer open is dropped, and one without entries empties the view', async () => {
  const answer = hold('getSchoolOutView')
  const page = open(titleMixin)
  for (const title_id of [1, 2]) page.clickTitleList({ title_id })
  await answer(1, { title_name: '重阳', list: [] })
  await answer(0, { title_name: '清明', list: [{ doc: '踏青' }] })
  expect([page.dataList.title_name, page.entry]).toEqual(['重阳', undefined])
})

test('the reply to a notice doesn’t bring back a timetable that was left', async () => {
  const answer = hold('timetableView')
  const page = open(Timetable)
  Object.assign(page, { records: [{ id: 1 }, { id: 2 }], dataId: 1 })
  page.socketUpdate({ _type: 'Course.TimetableItem', id: 1, clientid: 'other' })
  page.clickList(page.dataList[1])
  await answer(1, { id: 2 })
  await answer(0, { id: 1, title: '新' })
  expect([page.shownId, page.dataList[0].title]).toEqual(['2', '新'])
})

test('a new socket login reloads the timetables, and the one in front outlasts a lost reply', async () => {
  const [answerView, answerIndex] = [hold('timetableView'), hold('timetableIndex')]
  const page = open(Timetable)
  Object.assign(page, { records: [{ id: 1 }, { id: 2 }], dataId: 2 })
  $uStore('vuex_user.clientid', 'again')
  await settle()
  await answerView(0, [{ id: 1, title: '新' }])
  await answerIndex(0)
  expect([page.shownId, page.dataList[0].title]).toEqual(['2', '新'])
})

test('a large school’s timetables are all loaded, page by page', async () => {
  const [answerView, answerIndex] = [hold('timetableView'), hold('timetableIndex')]
  const page = open(Timetable)
  void page.loadActive()
  await answerView(0, [{ id: 1 }])
  const rowsFrom = (first: number, count: number) =>
    Array.from({ length: count }, (_, at) => ({ id: first + at }))
  await answerIndex(0, { rows: rowsFrom(2, 20), total: 43 })
  await answerIndex(1, { rows: rowsFrom(22, 20), total: 43 })
  await answerIndex(2, { rows: rowsFrom(42, 3), total: 43 })
  expect(api.timetableIndex).toHaveBeenCalledTimes(3)
  expect(page.dataList.map(({ id }) => Number(id))).toEqual(rowsFrom(1, 44).map(({ id }) => id))
})

test('a first load that the network lost can be repeated', async () => {
  const answerView = hold('timetableView')
  const page = open(Timetable)
  void page.loadActive()
  await answerView(0)
  expect(page.hasFailed).toBe(true)
  void page.loadActive()
  await answerView(1, [{ id: 1, classname: '七年级1班' }])
  expect([page.hasFailed, page.shownId]).toEqual([false, '1'])
})

test('periods that the network lost on the way stay selected, to be saved with the newest of colleagues', async () => {
  const [answerView, answer] = [hold('timetableView'), hold('timetableitemAdd')]
  const page = open(Timetable)
  Object.assign(page, { records: [{ id: 1, memid: 41, total: 7, nums: 7 }], dataId: 1 })
  await settle()
  Object.assign(page, { dataIndex: [[0, 1]], popFlag: 'addItem' })
  const dialog = () => [page.dataIndex.length, page.popFlag]
  void page.save({ subjectid: '1', memid: '41' })
  await answerView(0, { id: 1 })
  await answer(0)
  // After each attempt, the timetable is read again.
  await answerView(1)
  expect(dialog()).toEqual([1, 'addItem'])
  void page.save({ subjectid: '1', memid: '41' })
  await answerView(2, { id: 1, memid: 41, total: 7, nums: 7, items: [{ numth: 1, numtext: '|3,52|||||' }] })
  await answer(1, { id: 1 })
  expect(dialog()).toEqual([0, ''])
  expect(vi.mocked(api.timetableitemAdd).mock.calls[1]).toMatchObject([
    { items: [{ numtext: '1,41|3,52|||||' }, ...Array(6).fill({ numtext: '' })] },
  ])
})

/** Opens the publisher's panel for an empty period. */
async function openPeriod() {
  const page = open(Timetable)
  const timetable = { id: 1, memid: 41, total: 7, nums: 7 }
  Object.assign(page, { records: [timetable], dataId: 1 })
  await settle()
  page.clickItem([0, 1])
  page.clickAddItem()
  return { page, timetable }
}

test('a publisher is asked before a colleague’s latest lesson is replaced', async () => {
  const [answerView, answer] = [hold('timetableView'), hold('timetableitemAdd')]
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  const { page, timetable } = await openPeriod()
  // The notice arrives while the panel covers the timetable.
  const items = [{ numth: 1, numtext: '3,52||||||' }]
  page.records = [{ ...timetable, items }]
  await settle()
  void page.save({ subjectid: '1', memid: '41' })
  await answerView(0, { ...timetable, items })
  expect(modal.mock.lastCall?.[0]).toMatchObject({ content: '星期一第1节：英语' })
  expect([page.dataIndex.length, page.popFlag]).toEqual([1, 'addItem'])
  expect(api.timetableitemAdd).not.toHaveBeenCalled()
  // By now, the publisher has read it.
  void page.save({ subjectid: '1', memid: '41' })
  await answerView(2, { ...timetable, items })
  await answer(0, { id: 1 })
  expect(modal).toHaveBeenCalledTimes(1)
  expect(page.popFlag).toBe('')
})

test('nothing is saved without the newest timetable, whatever the service answers', async () => {
  vi.spyOn(api, 'timetableView').mockResolvedValue({ status: 400, msg: '没有数据' })
  const send = vi.spyOn(api, 'timetableitemAdd').mockResolvedValue({ status: 200, data: { id: 1 } })
  const { page } = await openPeriod()
  await page.save({ subjectid: '1', memid: '41' })
  expect([page.dataIndex.length, page.popFlag]).toEqual([1, 'addItem'])
  expect(send).not.toHaveBeenCalled()
})

test('a publisher isn’t asked about an own lesson whose reply got lost', async () => {
  const answerView = hold('timetableView')
  const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
  const send = vi.spyOn(api, 'timetableitemAdd').mockResolvedValue({ isLost: true })
  const { page, timetable } = await openPeriod()
  void page.save({ subjectid: '1', memid: '41' })
  await answerView(0, timetable)
  const stored = { ...timetable, items: [{ numth: 1, numtext: '1,41||||||' }] }
  await answerView(1, stored)
  void page.save({ subjectid: '3', memid: '52' })
  await answerView(2, stored)
  expect(modal).not.toHaveBeenCalled()
  expect(send).toHaveBeenCalledTimes(2)
})

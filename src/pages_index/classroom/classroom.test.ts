/*
 * Checks the scanning of a terminal's code and the helpers for a day's lessons without mounting a
 * page. `switchClass` gets a plain object in place of the page, and as `errornum` is kept on it,
 * failures add up over several scans within a test.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { lessonIds, parentWords } from './day'
import { switchClass, type Scanner } from './terminal'

const lastToast = () => vi.mocked(feedback.toast).mock.lastCall?.[0].title
beforeEach(() => void vi.spyOn(feedback, 'toast'))

function scanner(checkOnline: Scanner['$app']['checkOnline'], tmppwd = '310') {
  // Retries at once in a microtask instead of after the delay, so the tests need no fake timers.
  const $later = (retry: () => void) => (queueMicrotask(retry), () => {})
  const [$app, $socket] = [{ checkOnline: vi.fn(checkOnline) }, { cmd: vi.fn() }]
  return { $app, $socket, $later, isLogin: true, errornum: 0, classes: { classid: 14, tmppwd } }
}

test.each([
  ['personLogin+t1', '310', '班级切换中...', 1],
  ['classLogin+gone', '310', '对方不在线', 0],
  ['classLogin+', '310', '不支持该扫码', 0],
  ['airDrop+t1', '310', '不支持该扫码', 0],
  ['classLogin+t1', '', '不支持该扫码', 0],
])('%s with the password "%s": %s', async (code, tmppwd, words, commands) => {
  const page = scanner(async (id) => id === 't1' && 'pad', tmppwd)
  await switchClass(page, code)
  expect([lastToast(), page.$socket.cmd.mock.calls.length]).toEqual([words, commands])
})

// Failures with `errornum` 0 to 3 each raise it and retry; the fifth finds 4 and gives the toast.
// The count isn't reset then, so the next scan asks once and gives up.
test('the fifth failed question gives up, and so does the next one at once', async () => {
  const page = scanner(() => Promise.reject('检测异常'))
  await switchClass(page, 'classLogin+t1')
  await vi.waitFor(() => expect(lastToast()).toBe('服务异常，请稍后再试'))
  expect(page.$app.checkOnline).toHaveBeenCalledTimes(5)
  await switchClass(page, 'classLogin+t1')
  expect(feedback.toast).toHaveBeenCalledTimes(2)
})

// Row 3 belongs to the lesson although its grade is the text '8'. Row 2 has another `mem_id`.
test('the rows of one lesson open together', () => {
  const lesson = { id: 1, grade_id: 8, subject_id: 1, mem_id: 7, describtion: '预习' }
  expect(
    lessonIds(lesson, [lesson, { ...lesson, id: 2, mem_id: 9 }, { ...lesson, id: 3, grade_id: '8' }]),
  ).toBe('1,3')
})

test('a day without likes shows none, not those of the day before', () => {
  const own = { hits: 0, suggester: 'par7', suggest: '多读课文' }
  expect(parentWords([own], 'par7')).toEqual({ coursehits: 0, suggest: '多读课文' })
  expect(parentWords([own, { hits: '3' }], 'par8')).toEqual({ coursehits: 3, suggest: '' })
})

/*
 * Drives an import against scripted ports, without a network, pauses or a random page order. The
 * service's replies are queued and a send takes the next one, so their order decides which step
 * fails. The status text, the result lists and the recorded calls then show where the run stopped.
 */
import { expect, it, vi } from 'vitest'
import { deferred } from '@/common/page.fixture'
import { ALL_DONE, failureLine, ImportRun } from './import'

// Fixes the page order whatever range is asked for, so the expected page lists can be written out.
// The other array helpers, such as `sort`, stay real.
vi.mock('@/lib/arr', async (original) => ({ ...(await original()), random: () => [2, 3, 1] }))

const THREE_PAGES = { status: 200, data: 3 }
const IMPORTED = { status: '200', msg: { row: 2 } }

/**
 * Once the replies are used up, `send` gives `{}`, which the run takes for a lost network.
 */
function runWith(...replies: object[]) {
  const ports = {
    upload: vi.fn(async () => '/uploads/a.xlsx'),
    send: vi.fn(async (_fields: object) => replies.shift() ?? {}),
    wait: async () => {},
    onFinished: vi.fn(),
  }
  return { run: new ImportRun({ name: 'a.xlsx', path: 'blob:a' }, ports), ...ports }
}

it('sends the pages still to go, repeats a throttled one and lists the failed ones by row', async () => {
  const failed = { status: 400, msg: { row: 3, error: '身份证号错误', data: { name: '温以宁' } } }
  const later = { status: 400, msg: { row: 10, error: '姓名为空' } }
  const throttled = { statusCode: 429 }
  // The first throttled reply meets the check, the second page 3, and both requests go out again
  // unchanged. Page 2 fails with row 10, page 3 with row 3, and page 1 succeeds, hence 1/3.
  const { run, send, onFinished } = runWith(throttled, THREE_PAGES, later, throttled, failed, IMPORTED)
  await run.start()
  expect(send.mock.calls.flat()).toMatchObject([
    { act: 'check', url: '/uploads/a.xlsx' },
    { act: 'check' },
    { page: '2,3,1', index: 2 },
    { page: '3,1', index: 3 },
    { page: '3,1', index: 3 },
    { page: '1', index: 1 },
  ])
  expect([run.uptext, ...run.uperror.map(failureLine)]).toEqual([
    '完成上传(1/3)',
    '第3行温以宁：身份证号错误',
    '第10行：姓名为空',
  ])
  expect(onFinished).not.toHaveBeenCalled()
})

it.each([
  [[{ status: 200, data: 0 }], '失败：没有导入的数据', true],
  [[{}], '失败：无法分析上传文件', true],
  [[THREE_PAGES, {}], '失败：网络中断，已导入0/3名学生', true],
  [[THREE_PAGES, { status: 200 }], '失败：无法上传', true],
  [[THREE_PAGES, { msg: 7 }], '失败：非法上传', true],
  [[THREE_PAGES, { msg: '班级已满' }], '班级已满', false],
  [[THREE_PAGES, { msg: '完成上传' }], ALL_DONE, true],
])('after %j it ends with %s', async (replies, text, reable) => {
  const { run, send, onFinished } = runWith(...replies)
  await run.start()
  await vi.waitFor(() => expect([run.uptext, run.reable]).toEqual([text, reable]))
  expect(send).toHaveBeenCalledTimes(replies.length)
  expect(onFinished).toHaveBeenCalledTimes(Number(text === ALL_DONE))
})

it('goes on where the line was lost', async () => {
  const lost = { isLost: true, msg: '请检查网络是否正常' }
  // The check is lost first, so the first `resume` analyses again. It then imports page 2 and
  // loses page 3.
  const { run, upload, send } = runWith(lost, THREE_PAGES, IMPORTED, lost, IMPORTED, IMPORTED)
  await run.start()
  await run.resume()
  expect([run.uptext, run.isInterrupted]).toEqual(['失败：网络中断，已导入1/3名学生', true])
  // Forgets the recorded calls but keeps the queued replies, so the next check sees just the
  // second `resume`.
  send.mockClear()
  await run.resume()
  expect(send.mock.calls.flat()).toMatchObject([{ page: '3,1', index: 3 }, { index: 1 }])
  expect([run.uptext, run.isInterrupted, upload.mock.calls.length]).toEqual(['完成上传(3/3)', false, 1])
})

it('names the reason for a failed upload', async () => {
  const { run, upload, send } = runWith()
  upload.mockRejectedValue('文件大小超过限制')
  await run.start()
  expect([run.uptext, send.mock.calls]).toEqual(['失败:文件大小超过限制', []])
})

it('drops the late reply of a cancelled import', async () => {
  const late = deferred<object>()
  const { run, send } = runWith(THREE_PAGES, late.promise)
  const ended = run.start()
  // The page request must be out before the cancel, or there would be no late reply to drop.
  await vi.waitFor(() => expect(send).toHaveBeenCalledTimes(2))
  run.cancel()
  late.resolve(IMPORTED)
  await ended
  expect([run.uptext, run.upsucess, send.mock.calls.length]).toEqual(['取消上传', [], 2])
})

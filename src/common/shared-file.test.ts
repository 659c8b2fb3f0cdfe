import { beforeEach, expect, it, vi } from 'vitest'
import { $base } from '@/config/base'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { transfers } from '@/runtime/net/transfers'
import { pages } from '@/runtime/pages'
import { $uStore } from '@/store'
import { mountPage } from './page.fixture'
import { readSharedFile, takeSharedFile } from './shared-file'

const answer = (confirm: boolean) =>
  vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm, cancel: !confirm })
const shared = (fileName: string) => ({ fileName, filePath: files.address(new Blob(['a']), 'plan.pdf') })
const form = () => ({ $page: mountPage().page.$page, $app: { removeSchemes: vi.fn() }, attachList: [] })

beforeEach(async () => {
  vi.restoreAllMocks()
  await files.ready()
  $uStore('vuex_user', { token: 'secret', userInfo: { uniquecode: 'usr1', school_id: 3 } })
})

it.each([
  [encodeURI(encodeURI('计划.pdf')), '计划.pdf'],
  ['完成50%.pdf', '完成50%.pdf'],
])('reads the name %s', (given, name) => expect(readSharedFile(shared(given))?.name).toBe(name))

it('says when the file is gone, and ignores files while nobody is signed in', () => {
  const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  expect(readSharedFile({ fileName: 'a.pdf', filePath: '_downloads/third/a.pdf' })).toBeUndefined()
  $uStore('vuex_user.userInfo', {})
  expect(readSharedFile(shared('a.pdf'))).toBeUndefined()
  expect(toast).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ title: '未找到文件' }))
})

it("uploads a confirmed file into the page's list, as the member", async () => {
  const modal = answer(true)
  const done = Promise.resolve({ errMsg: '', statusCode: 200, data: { status: 200, url: '/uploads/1.pdf' } })
  const upload = vi.spyOn(transfers, 'upload').mockReturnValue({ done, abort() {} })
  const page = form()
  await takeSharedFile(page, shared('计划.pdf'), 'attachList')
  await vi.waitFor(
    () => expect(page.attachList).toMatchObject([{ name: '计划.pdf', url: '/uploads/1.pdf' }]),
    10_000,
  )
  expect(modal.mock.lastCall?.[0].title).toBe('导入计划.pdf吗')
  expect(upload.mock.lastCall?.[0]).toMatchObject({
    header: { Authorization: 'secret' },
    formData: { mid: 'usr1' },
  })
})

it('clears a declined share, and leaves a share to the page on top', async () => {
  const modal = answer(false)
  const [lower, top] = [form(), form()]
  vi.spyOn(pages, 'current').mockReturnValue({ ...top.$page, fullPath: $base.shares[0] })
  await takeSharedFile(lower, shared('a.pdf'), 'attachList')
  expect(modal).not.toHaveBeenCalled()
  await takeSharedFile(top, shared('a.pdf'), 'attachList')
  expect(top.attachList).toEqual([])
  expect(top.$app.removeSchemes).toHaveBeenCalledOnce()
})

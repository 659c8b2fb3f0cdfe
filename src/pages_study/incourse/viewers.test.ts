import { afterEach, expect, test, vi } from 'vitest'
import { mountPage } from '@/common/page.fixture'
import '@/lib'
import { download, openDocument } from '@/lib/uniapi'
import { feedback } from '@/runtime/feedback'
import { board } from '@/runtime/feedback/board'
import { callHook } from '@/runtime/pages/hooks'
import PdfViewer from './pdfviewer.vue'
import PptViewer from './pptviewer.vue'

vi.mock('@/lib/uniapi', async (original) => ({
  ...(await original()),
  download: vi.fn(),
  openDocument: vi.fn(),
}))

afterEach(() => {
  vi.restoreAllMocks()
  vi.resetAllMocks()
  vi.unstubAllEnvs()
})

test.each([
  ['opens the cached file', undefined, []],
  ['says when the download fails', download, ['文档不存在']],
  ['says when it can’t open the file', openDocument, ['文档不存在']],
])('the system’s viewer %s', async (_, failing, toasts) => {
  const toast = vi.spyOn(feedback, 'toast')
  vi.mocked(download).mockResolvedValue({ tempFilePath: '_doc/a.pdf' } as never)
  vi.mocked(openDocument).mockResolvedValue()
  if (failing) vi.mocked(failing).mockRejectedValue('failed')
  const { page } = mountPage({ extends: PdfViewer, data: () => ({ pdfable: false }), render: () => null })
  callHook(page, 'onLoad', { url: 'https://school.example/a.pdf' })
  callHook(page, 'onReady')
  await new Promise((resolve) => setTimeout(resolve))
  expect(vi.mocked(openDocument).mock.calls[0]?.[0]).toBe(failing === download ? undefined : '_doc/a.pdf')
  expect(board.loading).toBeUndefined()
  expect(toast.mock.calls.map(([{ title }]) => title)).toEqual(toasts)
})

test('an address with "&" and "#" reaches the office viewer whole', () => {
  vi.stubEnv('VITE_OFFICE_VIEWER_URL', 'https://viewer.example/op/embed.aspx')
  const url = 'https://school.example/A&B #1.pptx'
  const { page } = mountPage({ extends: PptViewer, render: () => null })
  callHook(page, 'onLoad', { url })
  const { pathname, searchParams } = new URL(Reflect.get(page, 'url'))
  expect([pathname, searchParams.get('src')]).toEqual(['/op/embed.aspx', url])
})

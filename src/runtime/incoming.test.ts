import type { URLOpenListener } from '@capacitor/app'
import { expect, test, vi } from 'vitest'
import { files } from './files'
import { fileReceiver } from './incoming'

const { listeners, deleteFile } = vi.hoisted(() => ({
  listeners: [] as URLOpenListener[],
  deleteFile: vi.fn(async () => undefined),
}))
const open = (url: string) => listeners.forEach((listener) => listener({ url }))

vi.mock('./shell', () => ({ shell: { hasPlugins: true, platform: 'web', fileUrl: String } }))
vi.mock('@capacitor/filesystem', () => ({ Filesystem: { deleteFile } }))
vi.mock('@capacitor/app', () => ({
  App: {
    addListener: async (_: string, listener: URLOpenListener) => listeners.push(listener),
    getState: async () => open('file:///private/var/mobile/Inbox/%E8%AF%BE%20%E8%A1%A8.pdf'),
  },
}))

test('the file that started the app is kept, and told until it is cleared; links are no files', async () => {
  await files.ready()
  const entry = await files.write('_doc/shared/课 表.pdf', 'pdf')
  const copy = vi.spyOn(files, 'copy').mockResolvedValue(entry)
  const file = { fileName: '课 表.pdf', filePath: files.absolute(entry.path) }
  expect(await fileReceiver.pending()).toEqual(file)
  open('dorrimel://')
  expect(await fileReceiver.pending()).toEqual(file)
  expect(copy.mock.calls).toEqual([['/var/mobile/Inbox/课 表.pdf', '_doc/shared/课 表.pdf']])
  expect(deleteFile).toHaveBeenCalledTimes(1)
  fileReceiver.clear()
  expect(await fileReceiver.pending()).toEqual({})

  open('content://none')
  expect(await fileReceiver.pending()).toEqual({ isLink: true })
  copy.mockRejectedValue({ errMsg: 'the disk is full' })
  open('file:///data/cache/shared/1/a.txt')
  expect(await fileReceiver.pending()).toEqual({})
})

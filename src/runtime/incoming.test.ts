/*
 * Runs the receiver against a mocked shell whose events the test sends itself. It is one long
 * sequence, because `incoming.ts` keeps its state in the module: the file that started the app,
 * the removal of old files, clearing, a slow copy, a link and a failed copy. Each step starts from
 * what the one before left.
 */
import type { URLOpenListener } from '@capacitor/app'
import { expect, test, vi } from 'vitest'
import { clock } from './clock'
import { files } from './files'
import { fileReceiver } from './incoming'

/**
 * Mock factories run before the imports, so what they use has to be hoisted too.
 */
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
    // Reports the file before it resolves, which is the order that `listen` relies on.
    getState: async () => open('file:///private/var/mobile/Inbox/%E8%AF%BE%20%E8%A1%A8.pdf'),
  },
}))

test('the file that started the app is kept, and told until it is cleared; links are no files', async () => {
  await files.ready()
  // Months count from 0: it is 1 September, so the file of 1 July is past its 30 days.
  vi.spyOn(clock, 'now').mockReturnValue(Date.UTC(2026, 8, 1))
  const old = await files.write(`_doc/shared/${Date.UTC(2026, 6, 1)}/old.pdf`, 'pdf')
  const entry = await files.write(`_doc/shared/${clock.now()}/课 表.pdf`, 'pdf')
  const copy = vi.spyOn(files, 'copy').mockResolvedValue(entry)
  const file = { fileName: '课 表.pdf', filePath: files.absolute(entry.path) }
  expect(await fileReceiver.pending()).toEqual(file)
  open('dorrimel://')
  expect(await fileReceiver.pending()).toEqual(file)
  expect(copy.mock.calls).toEqual([['/var/mobile/Inbox/课 表.pdf', entry.path]])
  // `pending` doesn't wait for the removal of old files, so poll for it.
  await vi.waitFor(async () => expect(await files.exists(old.path)).toBe(false))
  expect(files.exists(entry.path)).toBe(true)
  expect(deleteFile).toHaveBeenCalledTimes(1)
  fileReceiver.clear()
  expect(await fileReceiver.pending()).toEqual({})

  // Android announces a file before it has finished copying it.
  open('content://coming')
  const slow = fileReceiver.pending()
  open('file:///data/cache/shared/1/film.mp4')
  expect(await slow).toMatchObject({ fileName: 'film.mp4' })

  open('content://none')
  expect(await fileReceiver.pending()).toEqual({ isLink: true })
  copy.mockRejectedValue({ errMsg: 'the disk is full' })
  open('file:///data/cache/shared/1/a.txt')
  expect(await fileReceiver.pending()).toEqual({})
})

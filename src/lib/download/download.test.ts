/*
 * Runs the download code against a real HTTP server on the loopback address, so that queue,
 * transfer and storage are tested together. The server picks its answer by the start of the path
 * and notes file requests in `asked`, which shows whether a file was fetched or taken from the
 * folder. The folders are emptied before each test, but the queue and the time of the last grant
 * live in module variables and outlast it.
 */
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { clock } from '@/runtime/clock'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { permissions } from '@/runtime/permissions'
import {
  cancelDownload,
  download,
  downloadAll,
  getDownload,
  startDownload,
  systemDownload,
  type DownloadItem,
  type DownloadRecord,
} from '../download'

let server: Server
let address = ''
let asked: string[] = []

beforeAll(async () => {
  server = createServer(async ({ method, url = '' }, response) => {
    response.setHeader('access-control-allow-origin', '*')
    if (method === 'OPTIONS') return response.end()
    asked.push(url)
    if (url.startsWith('/missing')) return response.writeHead(404).end('no such file')
    if (url.startsWith('/odd')) return response.writeHead(418).end()
    // The first 512 of 2048 bytes make 25 percent, the figure that the progress tests expect. The
    // other 1536 follow after a pause, so that the first part can be reported by itself.
    response.setHeader('content-length', 2048)
    response.write('x'.repeat(512))
    // Left open on purpose: the download stays first in line until it is cancelled.
    if (url.startsWith('/endless')) return
    // Closes the connection with 1536 promised bytes outstanding, which the client has to treat as
    // a failure, not as a short file.
    if (url.startsWith('/half')) return setTimeout(() => response.destroy(), 20)
    await new Promise((resolve) => setTimeout(resolve, 20))
    response.end('x'.repeat(1536))
  })
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`
})

afterAll(() => server.close())

beforeEach(async () => {
  asked = []
  vi.spyOn(permissions, 'request').mockResolvedValue('granted')
  await files.ready()
  for (const root of ['_downloads', '_documents'])
    for (const { path } of files.list(root)) await files.remove(path)
})

describe('where a file goes', () => {
  // `filepath: true` means the usual folder, and a query is cut off the name. '作业' has no
  // extension, so it takes 'pdf' from the URL; '/mine' is put below _downloads. Names that contain
  // a path, encoded or not, keep only their last part.
  it.each([
    ['/a.pdf', { filepath: true as const }, '_downloads/download/a.pdf'],
    ['/a.pdf?v=1', {}, '_downloads/a.pdf'],
    ['/a.pdf', { filepath: 'documents', subpath: 'a', subPath: 'b/' }, '_documents/a/b/a.pdf'],
    ['/a.pdf', { filepath: '_downloads/download', filename: '作业' }, '_downloads/download/作业.pdf'],
    ['/a.pdf', { filepath: '/mine', filename: null }, '_downloads/mine/a.pdf'],
    ['/x/%E4%BD%9C%E4%B8%9A%2F..%2Fb.pdf', {}, '_downloads/b.pdf'],
    ['/a.pdf', { filename: '../../evil.sh' }, '_downloads/evil.sh'],
  ])('%s with %o', async (path, options, place) => {
    const record = await startDownload(address + path, options)
    expect(record).toMatchObject({
      statusCode: 200,
      state: 4,
      progress: 100,
      size: 2048,
      tempFilePath: place,
    })
    expect(record.path).toBe(files.absolute(place))
    expect((await files.read(place)).size).toBe(2048)
  })

  it('refuses what has no name or leaves the folders', async () => {
    await expect(startDownload('')).rejects.toEqual({ message: 'url不能为空' })
    await expect(startDownload(`${address}/a`)).rejects.toEqual({ message: '文件扩展名不能为空' })
    await expect(startDownload(`${address}/a.pdf`, { subpath: '../..' })).rejects.toEqual({
      message: '非法路径',
    })
    expect(asked).toEqual([])
  })
})

it('reports an existing file, and with overwrite keeps it until the new one is complete', async () => {
  await files.write('_downloads/a.pdf', 'old')
  const onProgress = vi.fn()
  expect(await startDownload(`${address}/a.pdf`, {}, onProgress)).toMatchObject({ size: 3, progress: 100 })
  expect(onProgress).toHaveBeenCalledOnce()
  expect(asked).toEqual([])

  // The fixed name makes both URLs aim at a.pdf, so the broken transfer would damage the old file
  // if it were written before it was complete.
  const half = { filename: 'a.pdf', overwrite: true }
  await expect(startDownload(`${address}/half.pdf`, half)).rejects.toMatchObject({
    message: '请检查网络是否正常',
  })
  expect(await files.readText('_downloads/a.pdf')).toBe('old')
  expect(await startDownload(`${address}/a.pdf`, half)).toMatchObject({ size: 2048 })
})

it('leaves nothing behind when the answer is not the whole file', async () => {
  for (const [path, message] of [
    ['/missing.pdf', '文件不存在'],
    ['/odd.pdf', '未知错误（状态码：418）'],
    ['/half.pdf', '请检查网络是否正常'],
  ]) {
    await expect(download(address + path)).rejects.toMatchObject({ message, errMsg: message })
  }
  expect(files.list('_downloads')).toEqual([])
})

it('reports its progress, and is steered by what the callback answers', async () => {
  const seen: DownloadRecord[] = []
  await systemDownload(`${address}/a.pdf`, '_downloads/b.pdf', (record) => void seen.push(record))
  expect(seen[0]).toMatchObject({
    name: 'b.pdf',
    state: 3,
    progress: 25,
    totalSize: 2048,
    downloadedSize: 512,
  })
  expect(seen.at(-1)).toMatchObject({ state: 4, progress: 100 })

  // Both answers abort at the first event, and only the message tells the caller whether to start
  // again. Nothing is written, because the stop is checked before the file is stored.
  for (const [answer, message] of [
    [false, '放弃下载'],
    [-1, '重新下载'],
  ]) {
    const onProgress = vi.fn(() => answer)
    const stopped = systemDownload(`${address}/a.pdf`, '_downloads/c.pdf', onProgress)
    await expect(stopped).rejects.toMatchObject({ message, errMsg: message, progress: 25 })
    expect(onProgress).toHaveBeenCalledOnce()
  }
  expect(files.exists('_downloads/c.pdf')).toBe(false)
})

it('asks for the permission to store once in two hours', async () => {
  const now = vi.spyOn(clock, 'now')
  const request = vi.mocked(permissions.request)
  const at = async (hours: number) => {
    now.mockReturnValue(Date.parse('2030-01-01') + hours * 3600000)
    request.mockClear()
    await startDownload(`${address}/a.pdf`).catch(() => undefined)
    return request.mock.calls.length
  }
  // The first date lies well past any grant made on the real clock, so that call has to ask. At
  // 1.9 hours the grant still holds and isn't renewed, so 2.1 hours counts from the first one and
  // asks again.
  expect([await at(0), await at(1.9), await at(2.1)]).toEqual([1, 0, 1])

  request.mockResolvedValue('denied')
  const hideLoading = vi.spyOn(feedback, 'hideLoading')
  now.mockReturnValue(Date.parse('2031-01-01'))
  await expect(startDownload(`${address}/a.pdf`)).rejects.toEqual({ message: '未授权存储权限' })
  expect(hideLoading).toHaveBeenCalled()
  // With `ask` false the permission isn't checked, so this resolves although the request would
  // still be denied.
  await startDownload(`${address}/a.pdf`, {}, undefined, undefined, false)
})

it('runs one after the other and cancels by tag', async () => {
  const run = (name: string, tag: string) => startDownload(`${address}/${name}.pdf`, { tag })
  const first = run('endless', 'homework')
  const second = run('b', 'homework')
  const third = run('c', 'notice')
  const outcomes = Promise.allSettled([first, second, third])
  // Cancelling must hit a transfer that is under way, so wait until the server has seen it. The
  // other two are still waiting, as one download runs at a time.
  await vi.waitFor(() => expect(asked).toEqual(['/endless.pdf']))
  expect(getDownload().map(({ fileName }) => fileName)).toEqual(['endless.pdf', 'b.pdf', 'c.pdf'])
  cancelDownload('homework')
  expect((await outcomes).map(({ status }) => status)).toEqual(['rejected', 'rejected', 'fulfilled'])
  // b gets its turn only to be rejected, so its request is never sent, and c follows.
  expect(asked).toEqual(['/endless.pdf', '/c.pdf'])
  expect(getDownload()).toEqual([])
})

describe('downloadAll', () => {
  const run = (screen: object, items: Parameters<typeof downloadAll>[0]) =>
    new Promise<number[]>((resolve) => {
      const ended: number[] = []
      // Works for a comma-separated string: two URLs give 1, and the promise resolves when the
      // second item ends, well or badly.
      const last = String(items).split(',').length - 1
      const end = (_: unknown, index: number) => {
        ended.push(index)
        if (ended.length > last) resolve(ended)
      }
      downloadAll.call(screen, items, {}, undefined, undefined, end, end)
    })

  it('keeps the list in the screen and goes on after a failure', async () => {
    const screen: { downFileArr?: DownloadItem[] } = {}
    await run(screen, `${address}/missing.pdf,${address}/b.mp4`)
    expect(screen.downFileArr).toMatchObject([
      { progress: -1, msg: '文件不存在' },
      { progress: 100, tempFilePath: '_downloads/b.mp4', poster: '/uploads/screenshot/b.mp4-1.jpg' },
    ])
    // Both URLs are in the list already, the failed one too, so a second call adds and fetches
    // nothing. The 30 ms give a stray request time to arrive.
    asked = []
    downloadAll.call(screen, `${address}/missing.pdf,${address}/b.mp4`)
    await new Promise((resolve) => setTimeout(resolve, 30))
    expect(asked).toEqual([])
  })

  it('keeps what happens to the list meanwhile, and goes on when a callback fails', async () => {
    vi.spyOn(console, 'error').mockReturnValue()
    const screen: { downFileArr: DownloadItem[] } = { downFileArr: [] }
    const [a, b, c] = ['a', 'b', 'c'].map((name) => `${address}/${name}.pdf`)
    const onDone = vi.fn(() => {
      throw new Error('a fault of the screen')
    })
    downloadAll.call(screen, `${a},${b}`, {}, undefined, undefined, onDone)
    downloadAll.call(screen, c, {}, undefined, undefined, onDone)
    // Replaces the array while a is still loading. Its result then has no entry to go to, so the
    // two expected calls are those for b and c.
    screen.downFileArr = screen.downFileArr.filter(({ url }) => url !== a)
    await vi.waitFor(() => expect(onDone).toHaveBeenCalledTimes(2))
    await vi.waitFor(() =>
      expect(screen.downFileArr).toMatchObject([
        { url: b, progress: 100 },
        { url: c, progress: 100 },
      ]),
    )
  })

  it('never lets progress fall, and passes over what is complete, unless it is the last', async () => {
    const screen: { downFileArr: DownloadItem[] } = { downFileArr: [] }
    const [a, b, c] = ['a', 'b', 'c'].map((name) => `${address}/${name}.pdf`)
    // a is complete and passed over. c is complete too, but as the last item it is fetched again
    // so that its end is reported. b starts at 60, so the event at 25 percent must leave it at 60.
    const items = [
      { url: a, progress: 100 },
      { url: b, progress: 60 },
      { url: c, progress: 100 },
    ]
    const seen: (number | undefined)[] = []
    const onDone = vi.fn()
    const onProgress = () => void seen.push(screen.downFileArr[1].progress)
    downloadAll.call(screen, items, {}, undefined, onProgress, onDone)
    await vi.waitFor(() => expect(onDone.mock.calls.map(([, index]) => index)).toEqual([1, 2]))
    expect(asked).toEqual(['/b.pdf', '/c.pdf'])
    expect(Math.min(...seen.map(Number))).toBe(60)
  })

  it('says what is wrong with its items', () => {
    const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
    for (const items of [[], [{ name: 'a' }], null]) downloadAll.call({}, items)
    expect(toast.mock.calls.map(([{ title }]) => title)).toEqual([
      '没有下载数据',
      '确保url指向下载路径',
      '没有下载数据',
    ])
  })
})

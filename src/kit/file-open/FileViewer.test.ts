/*
 * Mounts the file viewer and checks what it shows, tells its parent and asks of the device for
 * different targets. The network, permissions, toasts, web pages and file opening are replaced by
 * spies before each test. Downloads end only when a test says so: each one is put into
 * `downloads`, and the test takes it out by its place, reports progress and ends it. `place`
 * mounts the viewer and collects its events in `news`, in the order they come. It also sets
 * `shown`, which is closed after each test, so a test must call `place`.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { $base } from '@/config/base'
import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import type { NetReply } from '@/runtime/net'
import { transfers } from '@/runtime/net/transfers'
import { pages } from '@/runtime/pages'
import { permissions } from '@/runtime/permissions'
import { webView } from '@/runtime/web-view'
import { show } from '../testing'
import { runsAsApp } from './addresses'
import FileViewer from './FileViewer.vue'

// Its buttons import styles, which only browsers can load.
vi.mock('../imager/qor-imager.vue', () => ({ __esModule: true, default: { render: () => null } }))

const SCHOOL = 'https://school.example'
const CDN = 'https://cdn.example'

/**
 * A download that the viewer has started and that the test controls. `report` takes received bytes
 * out of 100, so the number is also the percentage.
 */
interface Transfer {
  url: string
  report(received: number): void
  end(reply: Partial<NetReply> & { blob?: Blob }): void
}

let downloads: Transfer[]
let shown: ReturnType<typeof show>
let toasts: string[]

const arrived = { statusCode: 200, blob: new Blob(['file']) }
// Parts of the app are loaded on demand, which takes a while on a busy machine.
const transfer = (place: number) => vi.waitUntil(() => downloads[place])

beforeEach(async () => {
  // Both addresses are the service's own, so a CDN only plays a part in tests that name one.
  Object.assign($base, { baseUrl: SCHOOL, cdnUrl: SCHOOL })
  downloads = []
  toasts = []
  vi.spyOn(transfers, 'download').mockImplementation(({ url }, onProgress) => {
    // The promise replaces this empty function at once, while it is being created, so `end` and
    // `abort` below call the real one.
    let resolve = (_reply: NetReply & { blob?: Blob }) => {}
    const done = new Promise<NetReply & { blob?: Blob }>((settle) => (resolve = settle))
    downloads.push({
      url,
      report: (received) => onProgress?.({ progress: received, received, total: 100 }),
      end: (reply) => resolve({ errMsg: '', ...reply }),
    })
    return { done, abort: () => resolve({ errMsg: 'aborted' }) }
  })
  vi.spyOn(permissions, 'request').mockResolvedValue('granted')
  vi.spyOn(feedback, 'toast').mockImplementation(({ title }) => void toasts.push(title))
  vi.spyOn(files, 'open').mockResolvedValue()
  vi.spyOn(webView, 'open').mockResolvedValue()
  vi.spyOn(device, 'openUrl').mockResolvedValue()
  vi.spyOn(device, 'dial').mockResolvedValue()
  await files.ready()
  // Tests share addresses such as "/uploads/a.zip", so a file stored by one must not be there for
  // the next.
  for (const { path } of files.list('_downloads')) await files.remove(path)
})
afterEach(() => {
  shown.close()
  // Done here rather than in the test with the fake timer, so that a failure there doesn't leave
  // it to the others.
  vi.useRealTimers()
})

/**
 * Mounts the viewer with a listener for each event. `props` come last, so a test can replace the
 * domain or a listener.
 */
function place(props: Record<string, unknown> = {}) {
  const news: [string, Record<string, unknown>][] = []
  const names = ['Open', 'Close', 'Progress', 'Download', 'Document', 'End']
  const listeners = names.map((name) => [
    `on${name}`,
    (payload: never) => void news.push([name.toLowerCase(), payload]),
  ])
  shown = show(FileViewer, { domain: SCHOOL, ...Object.fromEntries(listeners), ...props })
  return { opener: shown.vm as unknown as InstanceType<typeof FileViewer>, news }
}

it('closes a viewer that a dead spot keeps away, and opens it later', async () => {
  // Unlike `vi.mock`, this isn't moved to the top. It works because the viewer imports the audio
  // list only when it is needed.
  vi.doMock('../audio-list/qor-audio-list.vue', () => {
    throw new Error('no network')
  })
  const { opener } = place()
  opener.previewAudio('/a.mp3,/b.mp3')
  // The type is set as soon as a list is opened, so an empty one means that the viewer has closed
  // again.
  await vi.waitUntil(() => !opener.filetype)
  expect(toasts).toEqual(['请检查网络是否正常'])
  vi.doUnmock('../audio-list/qor-audio-list.vue')
  opener.previewAudio('/a.mp3,/b.mp3')
  await vi.waitUntil(() => shown.host.querySelector('.player'))
  expect(opener.filetype).toBe('audios')
})

describe('a tap', () => {
  it.each([
    ['/uploads/a.MP3', 'audio', `${SCHOOL}/uploads/a.MP3`],
    ['/uploads/a.mp4', 'video', `${SCHOOL}/uploads/a.mp4`],
    ['/uploads/a.docx', 'document', `${SCHOOL}/uploads/a.docx`],
    ['/uploads/a.wmv', 'video', `${SCHOOL}/uploads/a.wmv`],
    ['_doc/a.mp3', 'audio', '_doc/a.mp3'],
    ['_doc/a.pdf', 'document', ''],
  ])('on %s shows %s', async (target, filetype, url) => {
    const { opener } = place()
    opener.open(target)
    expect([opener.filetype, opener.url]).toEqual([filetype, url])
    // "_doc/a.pdf" is already on the phone: its `url` stays empty, and there is no download to
    // wait for.
    if (filetype === 'document' && url) expect((await transfer(0)).url).toBe(url)
  })

  // Both start in the video player. After an error, the WMV file is downloaded as a document
  // instead, while the MP4 file stays where it is.
  it.each([
    ['wmv', 'document'],
    ['mp4', 'video'],
  ])('on a %s that the player fails on ends as %s', async (extension, filetype) => {
    const { opener } = place()
    opener.open(`/uploads/a.${extension}`)
    const video = await vi.waitUntil(() => document.querySelector('video'))
    video.dispatchEvent(new Event('error'))
    expect(opener.filetype).toBe(filetype)
    if (filetype === 'document') expect((await transfer(0)).url).toBe(`${SCHOOL}/uploads/a.wmv`)
  })

  it('on a link opens a page or calls', async () => {
    const { opener } = place()
    opener.open('https://news.example/a.pdf?page=1')
    await opener.openWeb('news.example')
    expect(webView.open).toHaveBeenNthCalledWith(1, 'https://news.example/a.pdf?page=1')
    expect(webView.open).toHaveBeenNthCalledWith(2, 'http://news.example')
    // The index 1 chooses the second entry, the external browser. As that one fails, there is a
    // toast, and the count of pages opened inside the app stays at 2.
    const choose = vi.spyOn(feedback, 'actionSheet').mockResolvedValue({ errMsg: '', tapIndex: 1 })
    vi.mocked(device.openUrl).mockRejectedValue({ errMsg: 'no browser' })
    await opener.openWeb('news.example', true)
    expect(choose.mock.lastCall?.[0].itemList).toEqual(['内部浏览器', '外部浏览器'])
    expect([toasts, vi.mocked(webView.open).mock.calls.length]).toEqual([['打开失败'], 2])
    opener.open('tel:13800138000')
    expect(device.dial).toHaveBeenCalledWith('13800138000')
  })

  // The refusals are for an empty target, for a remote file without a domain, and for a local file
  // without an extension.
  it.each([
    ['', {}, '文件路径不能为空'],
    ['/uploads/a.pdf', { domain: '' }, '请配置域名domain'],
    ['_doc/README', {}, '不支持该文件打开'],
  ])('on "%s" with %o says why not', (target, props, words) => {
    place(props).opener.open(target)
    expect(toasts).toEqual([words])
  })

  it('never gives a page or a drawing the rights of the app', async () => {
    const own = (path: string) => location.origin + path
    // The check has to see through upper case, a query, a fragment and encoding: "%68" is "h", so
    // "/a.%68tml" is "/a.html".
    const dangerous = ['/a.html', '/a.HTM?x=1', '/a.%68tml', '/a.svg#b', '/a.xml'].map(own)
    expect(dangerous.filter((address) => !runsAsApp(address))).toEqual([])
    // These may open as pages: the first two have no extension for active content, and the last
    // has another origin.
    expect([own('/news'), own('/a.pdf'), `${CDN}/a.html`].filter(runsAsApp)).toEqual([])
    const { opener } = place({ domain: location.origin })
    // Such a file is downloaded and handed to `files.open`, even though a page was asked for.
    await opener.openWeb(own('/uploads/a.html'))
    ;(await transfer(0)).end(arrived)
    await vi.waitUntil(() => vi.mocked(files.open).mock.calls.length)
    expect(webView.open).not.toHaveBeenCalled()
  })
})

describe('a list', () => {
  it('of pictures starts at the one meant, whatever else it holds', async () => {
    const { opener, news } = place()
    // The position counts in the list as given: 2 is "/c.png", which moves to 1 once "/a.doc" is
    // left out. The comma at the end adds no item.
    opener.openImages('/a.doc,/b.jpg,/c.png,', 2)
    await vi.waitUntil(() => opener.filetype)
    await shown.set({})
    const url = [`${SCHOOL}/b.jpg`, `${SCHOOL}/c.png`]
    expect(news).toEqual([['open', { flag: 'image', url, current: 1 }]])
    opener.openImages('/a.doc')
    opener.openImages([])
    expect(toasts).toEqual(['图片不符合格式', '图片路径不能为空'])
  })

  it('of pictures and videos knows their posters', () => {
    const { opener } = place()
    // The entry without an address is dropped, but the others keep their old positions 1 and 2 as
    // ids. `current` is the position among those that are left, so "/uploads/b.mp4" is 1.
    opener.open({ medias: [{ url: '' }, '/a.jpg', { path: '/uploads/b.mp4' }], current: '/uploads/b.mp4' })
    const poster = `${SCHOOL}/uploads/screenshot/b.mp4-1.jpg`
    expect([opener.medias, opener.current]).toEqual([
      [
        { url: `${SCHOOL}/a.jpg`, id: 1, poster: '' },
        { path: '/uploads/b.mp4', url: `${SCHOOL}/uploads/b.mp4`, id: 2, poster },
      ],
      1,
    ])
    // One unsuitable file refuses the whole list, whereas entries without an address count as an
    // empty list.
    void opener.previewMedia('/a.jpg,/b.pdf')
    void opener.previewMedia([{ url: '' }])
    expect(toasts).toEqual(['多媒体不符合格式', '多媒体路径不能为空'])
  })

  it('of sounds keeps their names', () => {
    const { opener } = place()
    // A `current` of digits is a position, even as text.
    opener.open({ audios: ['/a.mp3', { src: '/b.mp3', name: '第二课' }], current: '1' })
    expect(opener.audios[1]).toEqual({ src: `${SCHOOL}/b.mp3`, id: 1, poster: '', name: '第二课' })
    expect([opener.filetype, opener.current]).toEqual(['audios', 1])
    opener.previewAudio('/a.mp3,/b.mp4')
    expect(toasts).toEqual(['音频路径不符合格式'])
  })

  it('of pictures may open in the preview of the app', async () => {
    const preview = vi.spyOn(feedback, 'previewImage').mockResolvedValue({ errMsg: 'previewImage:ok' })
    const { opener, news } = place({ previewapi: true })
    const told = vi.fn()
    opener.open('/a.jpg', told)
    await vi.waitUntil(() => told.mock.calls.length)
    expect(preview.mock.lastCall?.[0]).toMatchObject({ urls: [`${SCHOOL}/a.jpg`], current: 0 })
    // The callback gets the preview's reply. The viewer itself stays out of it and emits no event.
    expect([told.mock.lastCall, news]).toEqual([[{ errMsg: 'previewImage:ok' }], []])
  })
})

describe('a document', () => {
  it('shows how far it is, opens and leaves', async () => {
    // Only `setTimeout` is faked, so that the test decides when the progress ring disappears.
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    const { opener, news } = place()
    opener.open({ url: '/uploads/1/e885.docx', name: '春游计划.docx' })
    const { report, end } = await transfer(0)
    // The first download has begun, so its percentage is already 1. That is enough to refuse a
    // second one.
    opener.open('/uploads/2/plan.docx')
    expect(toasts).toEqual(['等待下载完成'])
    // The 20 is below the 40 already shown and is ignored, so the ring never runs backwards.
    for (const received of [40, 20, 60]) report(received)
    end(arrived)
    await vi.waitUntil(() => news.at(-1)?.[0] === 'document')
    const path = '_downloads/download/uploads/1/e885/春游计划.docx'
    expect(files.open).toHaveBeenCalledWith(path, { fileType: 'docx' })
    // Each event is reduced to its progress, else its path, else its name. The first 100 is the
    // last progress event. The second is the "download" event, whose record has a progress too.
    // The payloads of "end" and "document" have neither field, so their names remain.
    expect(news.map(([name, { progress, tempFilePath }]) => progress ?? tempFilePath ?? name)).toEqual([
      ...['open', 40, 60, 100, 'end', 100, 'document'],
    ])
    // This is `DOWNLOAD_REST`, after which `rest` clears the type and the percentage.
    vi.advanceTimersByTime(500)
    expect([opener.filetype, opener.percent]).toEqual(['', 0])
  })

  it('of the type PDF stays until it is closed', async () => {
    const back = vi.spyOn(pages, 'onClose')
    const { opener, news } = place()
    opener.open('/uploads/plan.pdf')
    ;(await transfer(0)).end(arrived)
    await vi.waitUntil(() => news.at(-1)?.[0] === 'document')
    expect([opener.filetype, opener.pdf]).toEqual(['document', '_downloads/download/uploads/plan/plan.pdf'])
    expect(files.open).not.toHaveBeenCalled()
    // Calls what the viewer registered last for closing, as if the user went back. Nothing else
    // ends a PDF, because `rest` keeps the type while `pdf` is set.
    back.mock.lastCall?.[0]()
    expect([opener.filetype, opener.pdf]).toEqual(['', ''])
    expect(news.at(-1)).toEqual(['close', { flag: 'document', url: `${SCHOOL}/uploads/plan.pdf` }])
  })

  it('comes from the service itself when the CDN fails, and so do those after it', async () => {
    const { opener } = place({ cdn: CDN })
    opener.open('/uploads/a.zip')
    ;(await transfer(0)).end({ statusCode: 502 })
    ;(await transfer(1)).end({ statusCode: 404 })
    // After the failure the percentage stays at 1 until `rest` clears it. Opening the next file
    // earlier would only show the toast about waiting.
    await vi.waitUntil(() => !opener.percent)
    // Although this address names the CDN, the viewer remembers that the CDN failed and goes
    // straight to the service.
    opener.open(`${CDN}/uploads/b.zip`)
    await transfer(2)
    expect(downloads.map(({ url }) => url)).toEqual([
      `${CDN}/uploads/a.zip`,
      `${SCHOOL}/uploads/a.zip`,
      `${SCHOOL}/uploads/b.zip`,
    ])
    // Only the last error is reported.
    expect(toasts).toEqual(['文件不存在'])
  })

  it('that nobody waits for any more opens nothing and disturbs nothing', async () => {
    const { opener } = place()
    opener.open('/uploads/a.zip')
    const { end } = await transfer(0)
    opener.close()
    opener.open('/uploads/a.mp3')
    end(arrived)
    // Longer than the 500 ms of `DOWNLOAD_REST`, so a cancelled download that still cleared the
    // type would have closed the sound by now.
    await new Promise((resolve) => setTimeout(resolve, 600))
    expect([opener.filetype, vi.mocked(files.open).mock.calls]).toEqual(['audio', []])
  })
})

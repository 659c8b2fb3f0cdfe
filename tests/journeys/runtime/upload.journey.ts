/*
 * Sends files through the app's own `$fn` functions inside the page, and checks how an upload
 * reports progress, stops and restarts, and how a video shrinks. The file choosers are answered
 * from outside the page, so their listeners have to be in place before the page opens one.
 */
import { expect } from 'vitest'
import { PASSWORD } from '../../../service/seed/index.ts'
import { journey } from '../journey.ts'

const PHOTO = { name: '作业.jpg', mimeType: 'image/jpeg', buffer: Buffer.alloc(300_000, 'photo') }
/**
 * Throughput is in bytes per second, and -1 means no limit. The photo's 300,000 bytes thus take
 * about a second, long enough for several progress reports.
 */
const SLOW_LINE = { offline: false, latency: 20, downloadThroughput: -1, uploadThroughput: 300_000 }

journey('a photo goes out over a slow line, stops on request and starts afresh', async ({ phone }) => {
  const { page } = phone
  await phone.open('/pages/mine/mine')
  await page.waitForFunction(() => '$fn' in globalThis)
  const line = await page.context().newCDPSession(page)
  await line.send('Network.emulateNetworkConditions', SLOW_LINE)
  page.once('filechooser', (chooser) => void chooser.setFiles(PHOTO))

  const sent = await page.evaluate(async (password) => {
    const signIn = await fetch(`/api/Unit.Member/pwdLogin?nick=teacher&pwd=${password}`)
    const header = { Authorization: (await signIn.json()).token }
    const options = { url: `${location.origin}/api/Base/upload`, header }
    // `chooseFileWeb` opens the file chooser, which then gets the photo.
    const { tempFilePaths } = await $fn.uniapi.chooseFileWeb({ type: 'image' }, location.origin)
    // Runs one upload. Up to 50 percent the callback returns undefined; above that, each report
    // takes the next wish: `true` goes on, `false` stops, -1 starts again. A failure becomes text,
    // so the three outcomes can be returned together.
    const send = async (wishes: unknown[]) => {
      const seen: number[] = []
      const outcome = await $fn
        .upload(tempFilePaths[0], options, ({ progress }) => {
          seen.push(progress)
          return progress > 50 ? wishes.shift() : undefined
        })
        .then(
          ({ data }) => data.url,
          (reason) => String(reason),
        )
      return { outcome, seen }
    }
    const on = Array<boolean>(100).fill(true)
    // The runs follow one another. The first takes entries out of `on` itself, so the last one
    // spreads what is left of the 100.
    return { whole: await send(on), stopped: await send([false]), afresh: await send([-1, ...on]) }
  }, PASSWORD)

  expect(sent.whole.outcome).toMatch(/^\/uploads\/.+\.jpg$/)
  expect(sent.whole.seen.length).toBeGreaterThan(3)
  expect(sent.whole.seen.at(-1)).toBe(100)
  expect(sent.stopped.outcome).toBe('上传失败')
  expect(sent.afresh.outcome).toMatch(/^\/uploads\/.+\.jpg$/)
  // Counts the drops in progress. In 30, 60, 10, 40, 100 only the 10 lies below its predecessor,
  // which means one restart. The first report is compared with 0.
  expect(sent.afresh.seen.filter((progress, index, all) => progress < (all[index - 1] ?? 0))).toHaveLength(1)
})

journey('a video is made smaller before it is sent', async ({ phone }) => {
  const { page } = phone
  await phone.open('/pages/mine/mine')
  await page.waitForFunction(() => '$fn' in globalThis)
  const film = await page.evaluate(async () => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
    const context = canvas.getContext('2d')!
    const recorder = new MediaRecorder(canvas.captureStream(), { videoBitsPerSecond: 20e6 })
    const parts: Blob[] = []
    recorder.ondataavailable = ({ data }) => parts.push(data)
    recorder.start()
    // Random squares compress badly, so the recording gets large. With 30 ms after each of the 60
    // frames it lasts at least 1.8 seconds.
    for (let frame = 0; frame < 60; frame++) {
      for (let spot = 0; spot < 300; spot++) {
        context.fillStyle = `hsl(${Math.random() * 360} 80% 50%)`
        context.fillRect(Math.random() * 1280, Math.random() * 720, 20, 20)
      }
      await new Promise((resolve) => setTimeout(resolve, 30))
    }
    // The recorder hands over its last data before `onstop`, so `parts` is complete after this
    // wait.
    const stopped = new Promise((resolve) => (recorder.onstop = resolve))
    recorder.stop()
    await stopped
    // A blob can't be returned from the page, so it travels as text and is decoded from Base64
    // outside.
    return $fn.file.blobToDataURL(new Blob(parts))
  })
  const buffer = Buffer.from(film.slice(film.indexOf(',') + 1), 'base64')
  page.once('filechooser', (chooser) => {
    void chooser.setFiles({ name: 'sport.webm', mimeType: 'video/webm', buffer })
  })
  const chosen = await page.evaluate(() => $fn.uniapi.chooseVideo({ compressed: true }))
  // 1280×720 shrinks to three quarters in both directions, which keeps the shape of the picture.
  expect(chosen.tempFiles).toMatchObject([{ name: 'sport.mp4', width: 960, height: 540 }])
  expect(chosen.tempFiles[0]?.size).toBeLessThan(buffer.length)
})

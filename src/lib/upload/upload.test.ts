/*
 * Tests uploads by form, through the object store and in lists, against a service that is started
 * and signed in to before each test. `answer` and `grant` set what the service replies on one
 * route, and `reportProgress` scripts the progress of transfers that otherwise really run. The
 * native uploader is played by a mock that `bring` installs. Tests that need overlapping work
 * raise the service's delay, so that transfers are still open when the scripted events arrive.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { net } from '@/runtime/net'
import { transfers } from '@/runtime/net/transfers'
import { plugins, type ObjectStoreUploader } from '@/runtime/plugins'
import { startService } from '../../../service'
import { PASSWORD } from '../../../service/seed'
import { s3UploaderFile, upload, uploadAll, type UploadItem, type UploadOptions } from '../upload'

let running: Awaited<ReturnType<typeof startService>>
let options: UploadOptions

// The token from this sign-in goes into the header of the options that the tests pass on.
beforeEach(async () => {
  running = await startService()
  const signIn = await fetch(`${running.url}/api/Unit.Member/pwdLogin?nick=teacher&pwd=${PASSWORD}`)
  const { token } = await signIn.json()
  options = {
    url: `${running.url}/api/Base/upload`,
    header: { Authorization: token },
    formData: { unit_id: 3 },
  }
})
// The test that cuts the line has closed the service already, so `close` has to bear a second
// call.
afterEach(() => running.close())

/**
 * The content defaults to the name, which makes size and digest predictable: "张三.jpg" has two
 * characters of 3 bytes and four of 1 byte in UTF-8, so 10 bytes.
 */
const picked = (name: string, content = name) => files.address(new Blob([content]), name)
const answer = (body: object | string, httpStatus = 200) =>
  running.service.answer('POST /Base/upload', { body, httpStatus })

/** Reports this progress while a transfer is running, since the test browser itself reports none. */
function reportProgress(...percents: number[]) {
  // Taken before the spy is installed. Calling `transfers.upload` inside the mock would call the
  // mock again.
  const send = transfers.upload
  return vi.spyOn(transfers, 'upload').mockImplementation((settings, onProgress) => {
    // The progress callback isn't handed on, so that just the scripted percentages reach it.
    const transfer = send(settings)
    let stopped = false
    // Each transfer works through its own copy, so a restarted upload reports from the first
    // percentage again.
    const rest = [...percents]
    const report = () => {
      const progress = rest.shift()
      if (stopped || progress === undefined) return
      onProgress?.({ progress, sent: progress, total: 100 })
      // The next report is scheduled after the callback has returned, so an abort from within the
      // callback stops the ones that follow.
      setTimeout(report)
    }
    // The first report has to wait until this function has returned: the callback in `sendForm`
    // uses `transfer`, which has no value before that.
    setTimeout(report)
    const abort = () => {
      stopped = true
      transfer.abort()
    }
    return { done: transfer.done, abort }
  })
}

describe('upload', () => {
  it('stores the file and tells the service what it knows of it, each file on its own', async () => {
    const send = vi.spyOn(transfers, 'upload')
    const names = ['张三.jpg', 'b.tar.gz.png', '没有扩展名']
    // The third upload is meant to fail, and `Promise.all` would then hide the results of the
    // other two.
    const results = await Promise.allSettled(names.map((name) => upload(picked(name), options)))
    expect(results).toMatchObject([
      { value: { statusCode: 200, data: { status: 200, url: expect.stringMatching(/^\/uploads\/.*jpg$/) } } },
      { value: { data: { progress: 100 } } },
      { reason: '不支持该类型上传' },
    ])
    // The calls are keyed by file name, since uploads that run side by side may reach the transfer
    // in any order.
    const fields = Object.fromEntries(send.mock.calls.map(([{ fileName, formData }]) => [fileName, formData]))
    expect(fields).toEqual({
      '张三.jpg': {
        unit_id: 3,
        extension: 'jpg',
        schoolid: 3,
        md5: await files.digest(new Blob(['张三.jpg'])),
        size: 10,
      },
      'b.tar.gz.png': expect.objectContaining({ md5: await files.digest(new Blob(['b.tar.gz.png'])) }),
      没有扩展名: { unit_id: 3 },
    })
    // The extra fields belong to one file each. If they were written into the caller's options,
    // they would leak into the next upload.
    expect(options.formData).toEqual({ unit_id: 3 })

    // An empty path is accepted if a file object comes with the options, and the object's own name
    // is used.
    await upload('', { ...options, file: new File(['x'], 'own.txt') }, false)
    expect(send.mock.lastCall?.[0]).toMatchObject({ fileName: 'own.txt', formData: { unit_id: 3 } })
  })

  // The poster depends on the address in the reply, not on the picked file, which is "b.mp4" in
  // each row. The extension may be in capitals, and a status that is a text counts as success too.
  it.each([
    [{ status: '200', url: '/uploads/a/b.MP4' }, true, '/uploads/screenshot/b.MP4-1.jpg'],
    [{ status: '200', url: '/uploads/a/b.mp4' }, false, undefined],
    [{ status: 200, url: '/uploads/a/b.mp4' }, () => '/own.jpg', '/own.jpg'],
    [{ status: 200, url: '/uploads/a/b.jpg' }, true, undefined],
  ])('%o with poster %s has the poster %s', async (reply, poster, expected) => {
    answer(reply)
    expect((await upload(picked('b.mp4'), { ...options, poster })).data.poster).toBe(expected)
  })

  it('says why a file was not stored', async () => {
    // A known part of the error text decides first, then the service's `msg`, then the general
    // text. A 200 status isn't enough: an empty reply, a web page or a reply without an address
    // still means that nothing was stored.
    const cases: [body: object | string, httpStatus: number, text: string][] = [
      ['<h1>Request Entity Too Large</h1>', 413, '文件大小超过限制'],
      ['File type not supported', 500, '不支持该类型上传'],
      ['', 502, '上传失败'],
      ['', 200, '上传失败'],
      ['<html>Wi-Fi sign-in</html>', 200, '上传失败'],
      [{ status: 200, msg: '' }, 200, '上传失败'],
      [{ status: 400, msg: '空间已满' }, 200, '空间已满'],
      [{ status: 400 }, 200, '上传失败'],
    ]
    for (const [body, httpStatus, text] of cases) {
      answer(body, httpStatus)
      // The second argument of `expect` names the case in the output if it fails.
      await expect(upload(picked('a.jpg'), options), JSON.stringify(body)).rejects.toBe(text)
    }
    await expect(upload(picked('a.jpg'))).rejects.toBe('url is empty')
    await expect(upload('', options)).rejects.toBe('path is empty')
    await expect(upload('_downloads/gone.jpg', options)).rejects.toBe('上传失败')

    // Without a `status`, the reply belongs to another kind of service, and its text comes back
    // unparsed.
    answer({ code: 0, path: '/x' })
    const foreign = await upload(picked('a.jpg'), options, false)
    expect(foreign).toMatchObject({ statusCode: 200, data: '{"code":0,"path":"/x"}' })
  })

  it('is steered by its progress callback', async () => {
    // Holds the reply back, so that the scripted reports arrive while the transfer is still open.
    running.service.delay = 60
    const send = reportProgress(10, 50, 99, 100)
    const seen: number[] = []
    // Records each percentage and returns the wish at 50 percent alone, so a cancelled or
    // restarted run shows as 10, 50.
    const watch = (wish: unknown) => (event: { progress: number }) => {
      seen.push(event.progress)
      return event.progress === 50 ? wish : undefined
    }
    await expect(upload(picked('a.jpg'), options, watch(false))).rejects.toBe('上传失败')
    // `splice(0)` also empties the list, so that the next check starts from nothing.
    expect(seen.splice(0)).toEqual([10, 50])

    let wish = -1
    // Asks for one restart. At the first 50 percent the callback returns -1 and `wish` becomes 0.
    // At the second it returns 0, which is neither -1 nor false, so the upload goes on.
    const once = (event: { progress: number }) => watch(wish)(event) && wish++
    expect(await upload(picked('a.jpg'), options, once)).toMatchObject({ data: { progress: 100 } })
    expect(seen).toEqual([10, 50, 10, 50, 99, 100])
    // One transfer was cancelled, and the restarted upload took two.
    expect(send).toHaveBeenCalledTimes(3)
  })

  // The indicator belongs to videos from 99 percent on, so the picture shows none. Both videos
  // show it, but a shared count lets just the last one hide it.
  it('shows that the service works on a video, until the last one is through', async () => {
    const [loading, hideLoading] = [vi.spyOn(feedback, 'loading'), vi.spyOn(feedback, 'hideLoading')]
    running.service.delay = 50
    reportProgress(98, 99, 100)
    await Promise.all([
      upload(picked('a.mp4'), options),
      upload(picked('b.jpg'), options),
      upload(picked('c.mp4'), options),
    ])
    expect(loading.mock.calls).toEqual([[{ title: '正在转码' }], [{ title: '正在转码' }]])
    // Hiding waits for a short timer after the last video, so it can't have happened yet at this
    // point.
    expect(hideLoading).not.toHaveBeenCalled()
    await vi.waitFor(() => expect(hideLoading).toHaveBeenCalledOnce())
  })

  it('fails when the line is cut on the way', async () => {
    running.service.delay = 5000
    const sending = upload(picked('a.jpg'), options)
    // The expectation is attached before the line is cut. Otherwise the rejection could come while
    // nothing handles it.
    const outcome = expect(sending).rejects.toBe('上传失败')
    // Gives the request time to get under way before the service closes.
    await new Promise((resolve) => setTimeout(resolve, 50))
    await running.close()
    await outcome
  })
})

describe('the object store', () => {
  const credentials = {
    url: 'x/y.jpg',
    endpoint: 'e',
    bucket: 'b',
    access: 'a',
    secret: 's',
    securitytoken: 't',
  }
  const grant = (data: unknown, status = 200) =>
    running.service.answer('GET /Base/getObsTempAK', { body: { status, msg: '', data } })
  // Makes the plugin lookup return a fake uploader and gives back its mock, so that a test can
  // read what was passed to it.
  const bring = (transfer: ObjectStoreUploader['upload']) => {
    const uploader = { upload: vi.fn(transfer) }
    vi.spyOn(plugins, 'objectStoreUploader').mockReturnValue(uploader)
    return uploader.upload
  }

  it('takes the file, is told where it lies, and reports to the service', async () => {
    const transfer = bring(async (_, onReport) => {
      onReport({ code: 2, data: 'id' })
      onReport({ code: 1, data: { percent: 40, transferredBytes: 4, totalBytes: 10 } })
      onReport({ code: 0 })
    })
    grant(credentials)
    const request = vi.spyOn(net, 'request')
    const onProgress = vi.fn()
    expect(await s3UploaderFile(picked('y.jpg'), options, onProgress)).toEqual({
      statusCode: 200,
      data: { status: 200, url: '/obs/x/y.jpg' },
    })
    expect(transfer.mock.calls[0][0]).toMatchObject({
      accessKey: 'a',
      objectKey: 'x/y.jpg',
      sessionToken: 't',
    })
    expect(transfer.mock.calls[0][0].filePath).toMatch(/\/y\.jpg$/)
    // The last event joins the numbers of the second report with the id of the first. The final
    // report has code 0 and settles the upload without a progress event.
    expect(onProgress).toHaveBeenLastCalledWith({
      progress: 40,
      totalBytesSent: 4,
      totalBytesExpectedToSend: 10,
      uploadId: 'id',
    })
    // The first request asks for the credentials, and the second repeats its fields together with
    // the final address.
    expect(request.mock.calls.map(([{ data }]) => data)).toEqual([
      expect.objectContaining({ extension: 'jpg', size: 5 }),
      expect.objectContaining({ extension: 'jpg', fileurl: '/obs/x/y.jpg' }),
    ])
    // The copy made for the uploader, and its directory, must be gone afterwards.
    expect(files.list('_doc/apptemp')).toEqual([])
  })

  // An address without an endpoint means that the service has the file already, so the flow ends
  // before the uploader is used.
  it('has nothing to send when the service knows the file', async () => {
    const transfer = bring(vi.fn())
    grant({ url: '/obs/x/y.jpg' })
    const request = vi.spyOn(net, 'request')
    expect((await upload(picked('y.jpg'), options)).data.url).toBe('/obs/x/y.jpg')
    expect(request.mock.lastCall?.[0].timeout).toBe(180000)
    expect(transfer).not.toHaveBeenCalled()
  })

  it('takes the file object given, not what lies at the path', async () => {
    await files.write('_doc/other.txt', 'other')
    const transfer = bring(async (_, onReport) => onReport({ code: 0 }))
    grant(credentials)
    await upload('_doc/other.txt', { ...options, file: new File(['own'], 'own.txt') })
    // The path under "apptemp" shows that the given object was copied there, although a different
    // file lies at the path.
    expect(transfer.mock.calls[0][0].filePath).toMatch(/apptemp.*own\.txt$/)
  })

  it('gives way to the form, whatever goes wrong', async () => {
    // Has to come before `bring`, while there is no uploader yet.
    await expect(s3UploaderFile(picked('a.jpg'), options)).rejects.toMatch(/^不支持:未引入原生./)
    bring(async (_, onReport) => onReport({ code: -1, msg: '网络中断' }))
    // If several fields are missing, the first in the order of the required ones is named: the
    // bucket here, not the secret. Just the last row has full credentials and reaches the failing
    // uploader.
    const cases: [unknown, string][] = [
      [null, '请求密钥失败:数据为空'],
      ['text', '请求密钥失败:数据错误'],
      [{ ...credentials, bucket: '', secret: '' }, '请求密钥失败:桶不存在'],
      [{ ...credentials, securitytoken: undefined }, '请求密钥失败:STS token不存在'],
      [credentials, '网络中断'],
    ]
    for (const [data, text] of cases) {
      grant(data)
      await expect(s3UploaderFile(picked('a.jpg'), options)).rejects.toBe(text)
      // The same failure inside `upload` stays hidden: the file goes to the service as a form
      // instead.
      expect((await upload(picked('a.jpg'), options)).data.url).toMatch(/^\/uploads\//)
    }
    await expect(s3UploaderFile('', options)).rejects.toBe('不合法文件')
    await expect(s3UploaderFile(picked('a'), options)).rejects.toBe('不合法文件')
    await expect(s3UploaderFile(picked('a.'), options)).rejects.toBe('没有扩展名')
    await expect(s3UploaderFile(picked('a.jpg'), { url: '/api' })).rejects.toBe('url is error')
  })
})

describe('uploadAll', () => {
  interface Screen {
    uploadFileArr: UploadItem[]
  }
  const run = (screen: Screen, items: Parameters<typeof uploadAll>[0], onFail?: (item: UploadItem) => void) =>
    new Promise<unknown>((resolve) => {
      // The call whose second argument is `true` ends the run and carries the whole list. For
      // other calls the promise stays open.
      const onDone = (item: unknown, index: unknown) => index === true && resolve(item)
      uploadAll.call(screen, items, options, undefined, undefined, onDone, onFail)
    })

  it('goes on after a failure; a file that failed may be sent again, a stored one is not', async () => {
    const screen: Screen = { uploadFileArr: [] }
    const items = [{ path: picked('a.exe') }, { tempFilePath: picked('b.jpg'), name: 'b' }]
    const list = await run(screen, items)
    expect(list).toMatchObject([
      { progress: -1, msg: '不支持该类型上传' },
      { progress: 100, name: 'b', url: expect.stringContaining('/uploads/') },
    ])
    expect(screen.uploadFileArr).toEqual(list)

    // The spy is set after the first run, so it counts the transfers of the second one alone: just
    // the file that had failed.
    const send = vi.spyOn(transfers, 'upload')
    answer({ status: 200, url: '/uploads/a.exe' })
    await run(screen, items)
    expect(send).toHaveBeenCalledOnce()
    expect(screen.uploadFileArr[0]).toMatchObject({ progress: 100, msg: '', url: '/uploads/a.exe' })
  })

  it('keeps what happens to the list meanwhile', async () => {
    running.service.delay = 30
    reportProgress(10, 20, 30)
    const screen: Screen = { uploadFileArr: [] }
    const [a, b, c] = ['a.jpg', 'b.jpg', 'c.jpg'].map((name) => picked(name))
    const onFail = vi.fn()
    const runs = Promise.all([run(screen, `${a},${b}`, onFail), run(screen, c)])
    // Replaces the array while both runs are under way. They have to find their items in the
    // current list, and must neither bring the removed one back nor report it as failed.
    screen.uploadFileArr = screen.uploadFileArr.filter(({ path }) => path !== a)
    await runs
    expect(screen.uploadFileArr).toMatchObject([
      { path: b, progress: 100, url: expect.any(String) },
      { path: c, progress: 100, url: expect.any(String) },
    ])
    expect(onFail).not.toHaveBeenCalled()
  })

  it('says what is wrong with its items', () => {
    const toast = vi.spyOn(feedback, 'toast').mockReturnValue()
    const screen: Screen = { uploadFileArr: [] }
    for (const items of [[], [{ name: 'a' }], undefined]) uploadAll.call(screen, items, options)
    uploadAll.call(screen, 'a.jpg')
    expect(toast.mock.calls.map(([{ title }]) => title)).toEqual([
      '没有上传数据',
      'path is empty',
      '没有上传数据',
      '没有上传url',
    ])
    // The item of the last call stays in the list even though it couldn't be sent for lack of an
    // address.
    expect(screen.uploadFileArr).toEqual([{ path: 'a.jpg' }])
  })
})

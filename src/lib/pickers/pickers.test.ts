import { beforeEach, describe, expect, it, vi, type MockInstance } from 'vitest'
import { device } from '@/runtime/device'
import { feedback } from '@/runtime/feedback'
import { files } from '@/runtime/files'
import { media } from '@/runtime/media'
import { pages, type NavigateOptions } from '@/runtime/pages'
import { permissions } from '@/runtime/permissions'
import { plugins, type NativeFilePicker } from '@/runtime/plugins'
import * as pickers from '../pickers'
import type { PickedFile, PickOptions } from './options'

/** A file that only claims to be large, since creating a real one takes seconds. */
const file = (name: string, size = 10) =>
  Object.defineProperty(new File([name], name), 'size', { value: size })
let pick: MockInstance<typeof media.pick>
let toast: MockInstance<typeof feedback.toast>
const CANCELLED = { errMsg: expect.stringContaining('fail cancel') }

function onSystem(osName: string) {
  vi.spyOn(device, 'facts').mockReturnValue({ ...device.facts(), osName, appId: 'app.school' })
}

beforeEach(async () => {
  pick = vi.spyOn(media, 'pick').mockResolvedValue([file('a.jpg')])
  toast = vi.spyOn(feedback, 'toast').mockReturnValue()
  vi.spyOn(permissions, 'request').mockResolvedValue('granted')
  vi.spyOn(media, 'videoInfo').mockResolvedValue({ path: '', duration: 3, width: 16, height: 9 })
  await files.ready()
})

describe('photos and videos', () => {
  it.each<[PickOptions, Parameters<typeof pickers.chooseImage>[2], object]>([
    [{}, '', { accept: 'image/*', multiple: true, capture: undefined }],
    [{ count: 1 }, '', { multiple: false }],
    [{ sourceType: ['album', 'camera'] }, '', { capture: undefined }],
    [{ sourceType: ['album', 'camera'] }, 'camera', { multiple: false, capture: 'environment' }],
    [{ sourceType: ['camera'], camera: 'front' }, '', { capture: 'user' }],
    [{ sourceType: ['camera'] }, 'album', { capture: undefined }],
  ])('%o from "%s" opens %o', async (options, source, expected) => {
    await pickers.chooseImage(options, '', source)
    expect(pick).toHaveBeenLastCalledWith(expect.objectContaining(expected))
  })

  it('asks for the camera only where an app has to', async () => {
    vi.spyOn(permissions, 'check').mockResolvedValue('prompt')
    await pickers.chooseImage({ sourceType: ['camera'] })
    expect(permissions.request).not.toHaveBeenCalled()
    vi.spyOn(device, 'isNative', 'get').mockReturnValue(true)
    await pickers.chooseImage({ sourceType: ['camera'] })
    expect(vi.mocked(permissions.request).mock.calls).toEqual([['camera']])
  })

  it('leaves out what is too large and says so', async () => {
    const limit = 10485760
    pick.mockResolvedValue([file('a.jpg', limit), file('b.jpg', limit + 1), file('c.jpg')])
    const { tempFiles, tempFilePaths } = await pickers.chooseImage({ maxsize: limit })
    expect(tempFiles.map(({ name, type }) => [name, type])).toEqual([
      ['a.jpg', 'image'],
      ['c.jpg', 'image'],
    ])
    expect(tempFilePaths).toEqual(tempFiles.map(({ path }) => path))
    expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '移除大于:10.00M' }))

    pick.mockResolvedValue([file('b.jpg', limit + 1)])
    await expect(pickers.chooseImage({ maxsize: limit })).rejects.toBe('限制大小:10.00M')
    expect((await pickers.chooseImage({ count: 1 })).tempFiles).toHaveLength(1)
  })

  it('makes pictures smaller on request, but no moving ones; what fails is taken as it is', async () => {
    const small = files.address(new Blob(['123']), 'a.jpg')
    const compress = vi.spyOn(media, 'compressImage').mockResolvedValue({ errMsg: '', tempFilePath: small })
    pick.mockResolvedValue([file('a.png'), file('b.gif')])
    const { tempFiles } = await pickers.chooseImage({ compressed: true })
    expect(tempFiles).toMatchObject([
      { name: 'a.jpg', size: 3, path: small },
      { name: 'b.gif', size: 10 },
    ])
    compress.mockRejectedValue({ errMsg: 'no' })
    expect((await pickers.chooseImage({ sizeType: ['compressed'] })).tempFiles[0].size).toBe(10)
  })

  it('settles when nothing was chosen, also for those who gave callbacks', async () => {
    pick.mockRejectedValue({ errMsg: 'chooseFile:fail cancel' })
    for (const choose of [
      pickers.chooseImage,
      pickers.chooseVideo,
      pickers.chooseFile,
      pickers.chooseAudio,
    ]) {
      await expect(choose()).rejects.toEqual(CANCELLED)
    }
    const fail = vi.fn()
    await pickers.chooseImage({ success: vi.fn(), fail }).catch(() => undefined)
    expect(fail).toHaveBeenCalledWith(CANCELLED)
  })

  it('hands a video over with its facts', async () => {
    pick.mockResolvedValue([file('v.mp4')])
    expect((await pickers.chooseVideo()).tempFiles).toMatchObject([
      { name: 'v.mp4', type: 'video', duration: 3, width: 16, height: 9 },
    ])
  })
})

describe('files', () => {
  it.each<[keyof typeof pickers & `choose${string}`, PickOptions, RegExp]>([
    ['chooseFile', {}, /^$/],
    ['chooseFile', { extension: '.xlsx,.abc' }, /^\.xlsx,application\/.*sheet,\.abc$/],
    ['chooseFile', { type: 'compress' }, /^\.zip,application\/zip,\.rar/],
    ['chooseFile', { type: 'file' }, /^\.pdf,(?!.*(mp3|jpg)).*\.zip.*\.txt/],
    ['chooseFile', { type: 'image' }, /^image\/\*$/],
    ['chooseAudio', {}, /^\.mp3,audio\/mpeg/],
    ['chooseMedia', { mediaType: ['audio'] }, /^audio\/\*$/],
    ['chooseMedia', { mediaType: ['image', 'video'] }, /^$/],
    ['chooseMedia', { mediaType: ['video'] }, /^video\/\*$/],
  ])('%s of %o asks for %s', async (name, options, accept) => {
    await pickers[name](options)
    expect(pick.mock.lastCall?.[0]?.accept).toMatch(accept)
  })

  it("asks for the phone's files before a shell's own picker shows them", async () => {
    onSystem('android')
    const picker = {
      isHaveSecurityScopeGrant: vi.fn().mockResolvedValue({ result: 'no' }),
      reqCustomPickerPermission: vi.fn().mockResolvedValue({ code: 0 }),
      showNativePicker: vi.fn(),
      showPicker: vi.fn().mockResolvedValue({
        code: 0,
        files: [
          {
            filePath: '/storage/a',
            fileName: 'x',
            fileRealName: 'a.pdf',
            fileSize: '7',
            fileExtension: 'pdf',
          },
        ],
      }),
    } satisfies NativeFilePicker
    vi.spyOn(plugins, 'nativeFilePicker').mockReturnValue(picker)
    const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: true, cancel: false })
    const options = { extension: ['.pdf'], native: false, size: 5, success: vi.fn() }

    expect((await pickers.chooseFile(options)).tempFiles).toEqual([
      { path: 'file:///storage/a', name: 'a.pdf', size: 7, type: 'pdf' },
    ])
    expect(modal).toHaveBeenCalledWith(expect.objectContaining({ title: '需要文件访问权限' }))
    expect(picker.showPicker.mock.lastCall?.[0]).toMatchObject({
      navTitle: '文件选择',
      mimeType: 'application/pdf',
      securityPackageName: 'app.school',
      filter: { fileSize: '5', fileExtension: ['pdf'] },
    })
    expect(picker.showPicker.mock.lastCall?.[0]).not.toHaveProperty('success')

    picker.showNativePicker.mockResolvedValue({ code: 1 })
    await expect(pickers.chooseFile()).rejects.toEqual(CANCELLED)
    picker.reqCustomPickerPermission.mockResolvedValue({ code: 2, detail: '系统拒绝' })
    await expect(pickers.chooseFile()).rejects.toEqual({ errMsg: 'chooseFile:fail 系统拒绝' })
    expect(toast).toHaveBeenLastCalledWith(expect.objectContaining({ title: '系统拒绝', duration: 3000 }))
    modal.mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
    await expect(pickers.reqStoragePermission()).rejects.toBe('拒绝授权')
    onSystem('ios')
    await expect(pickers.reqStoragePermission()).resolves.toBe(true)
  })
})

describe('the page for files', () => {
  const emit = vi.fn()
  let opened: NavigateOptions = {}
  const answerWith = (chosen: PickedFile[]) => opened.events?.selectFile?.(chosen)
  beforeEach(() => {
    vi.spyOn(pages, 'navigateTo').mockImplementation(async (options) => {
      opened = options
      return { errMsg: '', eventChannel: { emit } as never }
    })
  })

  it.each<[string, PickOptions, unknown]>([
    ['android', { type: 'image' }, 'image/*'],
    ['android', { extension: ['pdf'] }, 'application/pdf'],
    ['ios', { extension: ['jpg', 'audio/*'] }, 'audio/*'],
    ['windows', { extension: '.pdf,.txt' }, ['pdf', 'txt']],
  ])('on %s is asked by %o for %s', async (osName, options, extension) => {
    onSystem(osName)
    const choice = pickers.chooseFileWeb(options, 'http://school')
    await vi.waitFor(() =>
      expect(emit).toHaveBeenLastCalledWith('chooseFileWeb', expect.objectContaining({ extension })),
    )
    expect(opened).toMatchObject({
      url: '/uni_modules/qor-ui/pages/input',
      query: { domain: 'http://school' },
    })
    const chosen = [{ path: 'blob:x', name: 'a', size: 1, type: '' }]
    answerWith(chosen)
    expect((await choice).tempFiles).toEqual(chosen)
  })

  it('takes every kind of choice, and settles when it is closed without one', async () => {
    const choice = pickers.chooseMedia({}, 'http://school', 'webview')
    await vi.waitFor(() => expect(emit).toHaveBeenCalled())
    answerWith([])
    await expect(choice).rejects.toEqual(CANCELLED)
    await expect(pickers.chooseFileWeb({ type: 'image' })).rejects.toBe('domain is not set')
    await expect(pickers.chooseFileWeb({}, 'http://school')).rejects.toBe('option is not set')
  })
})

describe('compressing', () => {
  it('reads the quality in every form', async () => {
    const image = vi
      .spyOn(media, 'compressImage')
      .mockResolvedValue({ errMsg: '', tempFilePath: '_doc/x.jpg' })
    const qualities = ['low', 'high', 5, '70', 'best', undefined]
    for (const quality of qualities) await pickers.compressImage('a.jpg', { quality, rotate: 'x' })
    expect(image.mock.calls.map(([, options]) => options?.quality)).toEqual([50, 90, 10, 70, 80, 80])

    const video = vi
      .spyOn(media, 'compressVideo')
      .mockResolvedValue({ errMsg: '', tempFilePath: 'b', size: 3 })
    for (const quality of [90, 70, 40, 'best', 'high']) await pickers.compressVideo('a.mp4', { quality })
    expect(video.mock.calls.map(([, options]) => options?.quality)).toEqual([
      'high',
      'medium',
      'low',
      'medium',
      'high',
    ])
    expect(await pickers.compressVideo('a.mp4')).toMatchObject({
      tempFilePath: 'b',
      srcpath: 'a.mp4',
      size: 3,
    })
    await expect(pickers.compressImage('')).rejects.toBe('path is empty')
  })
})

describe('facts and keeping', () => {
  it('tells what is known of a file, and rejects for one that is gone', async () => {
    await files.write('_downloads/download/1.pdf', 'text')
    const info = await pickers.getFileInfo(
      '_downloads/download/1.pdf',
      'https://school/uploads/作业.docx?v=1',
    )
    expect(info).toEqual({
      size: 4,
      filePath: '_downloads/download/1.pdf',
      url: 'https://school/uploads/作业.docx?v=1',
      name: '作业.docx',
      mine: expect.stringContaining('wordprocessingml'),
      type: 'document',
    })
    expect(await pickers.getFileInfo('_downloads/download/1.pdf', { type: 3, name: 'n' })).toMatchObject({
      type: 'document',
      name: 'n',
    })
    await expect(pickers.getFileInfo('')).rejects.toEqual({ errMsg: 'fail', msg: 'path is empty' })
    for (const path of ['_downloads/gone.pdf', 'https://school/a.pdf']) {
      await expect(pickers.getFileInfo(path)).rejects.toHaveProperty('errMsg')
    }
  })

  it('previews pictures and keeps the one that is pressed', async () => {
    const preview = vi.spyOn(feedback, 'previewImage').mockResolvedValue({ errMsg: 'ok' })
    const save = vi.spyOn(files, 'saveToAlbum').mockResolvedValue('')
    await pickers.previewImage('/a.jpg,/b.jpg')
    const { urls, longPressActions } = preview.mock.calls[0][0]
    expect([urls, longPressActions?.itemList]).toEqual([['/a.jpg', '/b.jpg'], ['保存图像']])
    longPressActions?.success?.({ index: 1, tapIndex: 0 })
    await vi.waitFor(() =>
      expect(toast).toHaveBeenCalledWith(expect.objectContaining({ title: '保存到相册' })),
    )
    expect(save).toHaveBeenCalledWith('/b.jpg')
    await expect(pickers.previewImage([])).rejects.toBe('urls is empty')
  })

  it('keeps a picture in the album and any other file beside those of its name', async () => {
    const save = vi.spyOn(files, 'saveToAlbum').mockResolvedValue('/gallery/a.jpg')
    const temporary = (name: string) => files.address(new Blob([name]), name)
    expect(await pickers.saveFile('file:///a.jpg')).toEqual({ savedFilePath: 'file:///a.jpg' })
    expect(await pickers.saveFile(temporary('a.jpg'))).toEqual({ savedFilePath: '/gallery/a.jpg' })
    expect(save).toHaveBeenCalledOnce()

    const places = []
    for (const name of ['first.pdf', 'second.pdf']) {
      const { savedFilePath } = await pickers.saveFile(temporary(name), 'https://school/uploads/plan.pdf')
      places.push(savedFilePath)
    }
    expect(places).toEqual(['_downloads/download/plan.pdf', '_downloads/download/plan(1).pdf'])
    expect(await files.readText(places[1])).toBe('second.pdf')
    expect((await pickers.saveFile(places[0])).savedFilePath).toBe(places[0])
    expect((await pickers.saveFile(temporary('b.jpg'), '', true)).savedFilePath).toBe(
      '_downloads/download/b.jpg',
    )
    await expect(pickers.saveFile('')).rejects.toEqual({ errMsg: 'fail', msg: 'path is empty' })
  })
})

/*
 * Runs the converter component and the functions behind it without real pictures. Decoder and
 * canvas are replaced: decoding yields a bitmap of `size`, drawing is recorded in `drawn`, and
 * `toBlob` returns a small blob. The tests then compare file names, results and the progress told
 * so far.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { files } from '@/runtime/files'
import { media } from '@/runtime/media'
import { show } from '../testing'
import { pictureType, toJpeg } from './convert'
import QorImgconvert from './qor-imgconvert.vue'

const drawn = vi.fn()
let size: { width: number; height: number } | undefined
let shown: ReturnType<typeof show>

/**
 * `told` returns all progress values since opening, so later expectations include the earlier
 * ones.
 */
function open(props = {}) {
  const progress = vi.fn()
  shown = show(QorImgconvert, { onProgress: progress, ...props })
  const told = () => progress.mock.calls.flat()
  return { converter: shown.vm as unknown as InstanceType<typeof QorImgconvert>, told }
}

/**
 * The content defaults to the name, so by content such a file is neither HEIC nor WebP.
 */
const address = (name: string, content = name) => files.address(new Blob([content]), name)
const names = (paths: string[]) => paths.map((path) => path.replace(/.*\//, ''))

beforeEach(() => {
  size = { width: 3000, height: 2000 }
  // Content that starts with 'broken' can't be decoded. As it isn't HEIC either, `decode` passes
  // the error on and doesn't load its library.
  vi.stubGlobal('createImageBitmap', async (blob: Blob) => {
    if ((await blob.text()).startsWith('broken')) throw new Error('unreadable')
    return { ...size, close: vi.fn() }
  })
  const context = {
    fillRect: () => drawn('ground'),
    // Drops the bitmap and keeps x, y, width and height.
    drawImage: (...values: unknown[]) => drawn(...values.slice(1)),
  }
  vi.spyOn(HTMLCanvasElement.prototype, 'getContext').mockReturnValue(context as never)
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((give, type) =>
    give(size ? new Blob(['new'], { type }) : null),
  )
  // Only paths that contain png or jpg count as readable pictures.
  vi.spyOn(media, 'imageInfo').mockImplementation(async (path) => {
    if (!/png|jpg/.test(path)) throw { errMsg: 'getImageInfo:fail' }
    return { path, width: 1, height: 1 }
  })
})
afterEach(() => {
  shown?.close()
  drawn.mockReset()
  vi.unstubAllGlobals()
})

// 3000 × 2000 at a width of 750 gives a height of 2000 * 750 / 3000 = 500. The ground must be
// filled first, or it would cover the picture. A picture that needs no conversion only reports
// 100.
it('draws a foreign picture on white, as wide as pictures go out, and leaves the others alone', async () => {
  const { converter, told } = open()
  const { status, msg, data } = await converter.heicAsync(address('IMG_1.HEIC'))
  expect([status, msg, ...names([data])]).toEqual([true, '转换成功', 'IMG_1.jpg'])
  expect((await files.blobOf(data)).type).toBe('image/jpeg')
  expect(drawn.mock.calls).toEqual([['ground'], [0, 0, 750, 500]])
  expect(told()).toEqual([25, 50, 75, 100])
  expect(await converter.heicAsync('/a.png')).toEqual({ status: true, msg: '转换成功', data: '/a.png' })
  expect(told()).toEqual([25, 50, 75, 100, 100])
  expect(await toJpeg('/a.png')).toBe('/a.png')
})

// An Error arrives as JSON text, while the text thrown for a missing blob arrives unchanged.
it('rejects with the reason', async () => {
  const { converter } = open({ outImageType: 'png', acceptType: 'gif' })
  const broken = converter.heicAsync(address('a.gif', 'broken'))
  await expect(broken).rejects.toEqual({ status: false, msg: '{"errMsg":"unreadable"}' })
  size = { width: 30, height: 20 }
  expect(names([(await converter.heicAsync(address('a.gif'))).data])).toEqual(['a.png'])
  vi.spyOn(HTMLCanvasElement.prototype, 'toBlob').mockImplementation((give) => give(null))
  await expect(converter.heicAsync(address('a.gif'))).rejects.toEqual({ status: false, msg: '转换失败' })
  await expect(converter.heicListAsync([])).rejects.toMatchObject({ status: false })
})

// Each of the five files has a share of 20, and each of the four steps adds 5. The third fails
// after reading, so 45 is followed by 60. The last is named jpg but has WebP content, so it is
// converted too.
it('converts a list in its order; a failed picture stays, what is none goes', async () => {
  const { converter, told } = open()
  const list = [
    address('1.heic'),
    address('2.jpg'),
    address('3.webp', 'broken'),
    address('4.txt'),
    address('5.jpg', 'RIFF1234WEBP'),
  ]
  const { data } = await converter.heicListAsync(list)
  expect(names(data)).toEqual(['1.jpg', '2.jpg', '3.webp', '5.jpg'])
  expect([data[1], data[2]]).toEqual([list[1], list[2]])
  expect(told()).toEqual([0, 5, 10, 15, 20, 20, 40, 45, 60, 80, 85, 90, 95, 100, 100])
})

// Bytes 4 to 7 must be 'ftyp' and the brand must follow. RIFF alone isn't enough, since WAVE files
// start with it too.
it.each([
  ['\0\0\0\x1cftypheic', 'heic'],
  ['\0\0\0\x18ftypmif1', 'heic'],
  ['\0\0\0\x18ftypmp42', ''],
  ['RIFF\x10\0\0\0WEBPVP8 ', 'webp'],
  ['RIFF\x10\0\0\0WAVEfmt ', ''],
  ['', ''],
])('tells a picture by its content: %j', async (content, type) => {
  expect(await pictureType(new Blob([content]))).toBe(type)
})

/*
 * Tests the media functions without a real file chooser, camera or microphone. The choosing tests
 * go through `media`, so the code is fetched on the first call, and they send the field's events
 * themselves. Sizes and text decoding are checked directly as plain functions. The recording tests
 * replace the browser's recorder, its permission prompt and the timers, so that each test decides
 * when they act.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { feedback } from './feedback'
import { media } from './media'
import { decodeText } from './media/codes'
import { fitSize } from './media/pictures'
import { Recorder, type Recording } from './media/recorder'

describe('choosing files', () => {
  const field = () => document.querySelector<HTMLInputElement>('input[type=file]')
  // The field appears only after `pick` was loaded, so wait for it.
  const openField = () => vi.waitUntil(field)

  beforeEach(() => {
    vi.spyOn(HTMLInputElement.prototype, 'click').mockReturnValue()
  })

  it('gives what was chosen and leaves nothing behind', async () => {
    const choice = media.pick({ accept: 'image/*', multiple: true, capture: 'environment' })
    const input = await openField()
    expect([input.accept, input.multiple, input.getAttribute('capture')]).toEqual([
      'image/*',
      true,
      'environment',
    ])
    const file = new File(['x'], 'a.png')
    // A field's `files` doesn't accept an array, so a property of the element itself hides the
    // built-in one.
    Object.defineProperty(input, 'files', { value: [file] })
    input.dispatchEvent(new Event('change'))
    expect(await choice).toEqual([file])
    expect(field()).toBeNull()
  })

  it('rejects a cancelled choice, and one that a new choice takes the place of', async () => {
    const first = media.pick()
    const second = media.pick()
    await expect(first).rejects.toEqual({ errMsg: 'chooseFile:fail cancel' })
    ;(await openField()).dispatchEvent(new Event('cancel'))
    await expect(second).rejects.toEqual({ errMsg: 'chooseFile:fail cancel' })
  })

  it('asks for another tap where the browser has forgotten the first', async () => {
    // While this throws, `show` returns false, and `open` asks for a tap instead of giving up at
    // once.
    const showPicker = vi.fn<() => void>(() => {
      throw new DOMException('', 'NotAllowedError')
    })
    Object.assign(HTMLInputElement.prototype, { showPicker })
    const modal = vi.spyOn(feedback, 'modal').mockResolvedValue({ errMsg: '', confirm: false, cancel: true })
    await expect(media.pick()).rejects.toEqual({ errMsg: 'chooseFile:fail cancel' })
    modal.mockImplementation(async () => {
      // The tap makes the browser willing again, so the second `show` succeeds.
      showPicker.mockReturnValue()
      return { errMsg: '', confirm: true, cancel: false }
    })
    const choice = media.pick()
    // The choice now stays pending until the field reports something. Cancelling before the
    // chooser opened would not test the second attempt.
    await vi.waitUntil(() => showPicker.mock.results.at(-1)?.type === 'return')
    field()?.dispatchEvent(new Event('cancel'))
    await expect(choice).rejects.toEqual({ errMsg: 'chooseFile:fail cancel' })
    // It was put on the shared prototype, where it would outlast this test.
    Reflect.deleteProperty(HTMLInputElement.prototype, 'showPicker')
  })
})

// With one side given, the other follows from the ratio 4:3; with both, the ratio is ignored. The
// last picture has 48 million pixels, three times the limit of 16 million, so both sides shrink by
// √(1/3) ≈ 0.577: 8000 becomes 4619 and 6000 becomes 3464.
it.each([
  [{ width: 4000, height: 3000 }, {}, { width: 4000, height: 3000 }],
  [{ width: 4000, height: 3000 }, { width: 400 }, { width: 400, height: 300 }],
  [{ width: 4000, height: 3000 }, { height: 300 }, { width: 400, height: 300 }],
  [
    { width: 4000, height: 3000 },
    { width: 100, height: 100 },
    { width: 100, height: 100 },
  ],
  [{ width: 8000, height: 6000 }, {}, { width: 4619, height: 3464 }],
])('draws a picture of %j with %j at %j', (picture, wanted, size) => {
  expect(fitSize(picture, wanted)).toEqual(size)
})

it('reads codes in either Chinese character set', () => {
  expect(decodeText(new TextEncoder().encode('张三'))).toBe('张三')
  // These bytes aren't valid UTF-8, as 0xc5 can't follow 0xd5, so the strict decoder throws and GB
  // 18030 is used.
  expect(decodeText(Uint8Array.of(0xd5, 0xc5, 0xc8, 0xfd))).toBe('张三')
})

class FakeMediaRecorder {
  static isTypeSupported = (type: string) => type === 'audio/webm'
  mimeType = 'audio/webm;codecs=opus'
  ondataavailable = (_event: { data: Blob }) => {}
  onstart = () => {}
  onpause = () => {}
  onresume = () => {}
  onstop = () => {}
  start = () => this.onstart()
  pause = () => this.onpause()
  resume = () => this.onresume()
  stop() {
    // The data comes before `onstop`, as in browsers. "sound" has 5 bytes, the file size expected
    // below.
    this.ondataavailable({ data: new Blob(['sound']) })
    this.onstop()
  }
}

describe('recording', () => {
  const release = vi.fn()
  let allow = () => {}
  let recorder: Recorder
  let takes: Recording[]
  let errors: unknown[]

  beforeEach(() => {
    vi.useFakeTimers()
    vi.stubGlobal('MediaRecorder', FakeMediaRecorder)
    release.mockClear()
    const stream = { getTracks: () => [{ stop: release }] }
    // The request stays open until `allow` is called. `allow` does this only after `start` has
    // asked for the microphone; before that, it is still an older function.
    const getUserMedia = () => new Promise((resolve) => (allow = () => resolve(stream)))
    vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } })
    recorder = new Recorder()
    takes = []
    errors = []
    recorder.on('stop', (take) => takes.push(take))
    recorder.on('error', (error) => errors.push(error))
  })
  afterEach(() => {
    vi.useRealTimers()
    vi.unstubAllGlobals()
  })

  it('stops at the longest take, not counting the pauses', async () => {
    const started = recorder.start({ duration: 5000 })
    allow()
    await started
    vi.advanceTimersByTime(3000)
    recorder.pause()
    vi.advanceTimersByTime(60000)
    recorder.resume()
    // 3000 ms before the pause and 1999 ms after it make 4999 ms; the next millisecond completes
    // the 5000.
    vi.advanceTimersByTime(1999)
    expect(takes).toHaveLength(0)
    vi.advanceTimersByTime(1)
    expect(takes).toMatchObject([
      { duration: 5000, fileSize: 5, tempFilePath: expect.stringMatching(/\.webm$/) },
    ])
    expect(release).toHaveBeenCalledOnce()
  })

  it('never begins when it was stopped before the person allowed it', async () => {
    const started = recorder.start()
    recorder.stop()
    allow()
    await started
    expect(release).toHaveBeenCalledOnce()
    // Long enough for a timer that was left running to show itself by a take or an error.
    vi.advanceTimersByTime(120000)
    expect([takes, errors]).toEqual([[], []])
  })

  it('tells of a refused microphone', async () => {
    vi.stubGlobal('navigator', { mediaDevices: { getUserMedia: () => Promise.reject(new Error('refused')) } })
    await recorder.start()
    expect(errors).toEqual([{ errMsg: 'record:fail refused' }])
  })
})

/*
 * Runs the recorder component against a fake `MediaRecorder` and fake time, so that minutes of
 * recording take no real time. The tests press its buttons, let time pass with `wait` and compare
 * `told`, the list of emitted events with the length of each part in seconds. Permission, toasts
 * and questions are mocked, and `confirm` prepares the answer to a question before the button that
 * asks it is pressed.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { pages } from '@/runtime/pages'
import { permissions } from '@/runtime/permissions'
import { show } from '../testing'
import QorRecord from './qor-record.vue'

/** In ms. How long the phone takes to deliver a recording. */
let handover = 0
let sound = 'sound'

/**
 * Starts at once, but delivers its data and then `onstop` only after `handover`. Both `sound` and
 * `handover` are read when `stop` is called, so a test has to change them before that.
 */
class FakeMediaRecorder {
  static isTypeSupported = () => true
  mimeType = 'audio/mp4'
  ondataavailable = (_event: { data: Blob }) => {}
  onstart = () => {}
  onstop = () => {}
  start = () => this.onstart()
  stop() {
    const data = new Blob([sound])
    setTimeout(() => {
      this.ondataavailable({ data })
      this.onstop()
    }, handover)
  }
}

let told: unknown[]
let shown: ReturnType<typeof show>
const toasts = () => vi.mocked(feedback.toast).mock.calls.map(([{ title }]) => title)
const tap = (name: string) => shown.find(`[aria-label=${name}]`).click()
const press = (text: string) =>
  [...shown.host.querySelectorAll('button')].find((button) => button.textContent === text)?.click()
/**
 * The asynchronous variant also lets pending promises continue between timers, so `wait(0)` is
 * enough to get past an `await` in the component.
 */
const wait = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
/**
 * Answers one question only. An answer that isn't used up would be given to the next question
 * instead.
 */
const confirm = (yes: boolean) =>
  vi.spyOn(feedback, 'modal').mockResolvedValueOnce({ errMsg: '', confirm: yes, cancel: !yes })

async function open(props: object = {}) {
  const seconds = ({ duration }: { duration: number }) => Math.round(duration / 1000)
  // An event without parts is recorded as its bare name, one with parts as the name followed by
  // their seconds, such as `['end', 5, 3]`.
  const tell = (name: string) => (takes?: { duration: number }[]) =>
    told.push(takes ? [name, ...takes.map(seconds)] : name)
  shown = show(QorRecord, {
    onBegin: tell('begin'),
    onEnd: tell('end'),
    onCancel: tell('cancel'),
    onBack: tell('back'),
    ...props,
  })
  await wait(0)
}

beforeEach(() => {
  told = []
  handover = 0
  sound = 'sound'
  vi.useFakeTimers()
  vi.stubGlobal('MediaRecorder', FakeMediaRecorder)
  const getUserMedia = async () => ({ getTracks: () => [] })
  vi.stubGlobal('navigator', { ...navigator, userAgent: '', mediaDevices: { getUserMedia } })
  vi.spyOn(permissions, 'request').mockResolvedValue('granted')
  vi.spyOn(feedback, 'toast').mockReturnValue()
})
afterEach(async () => {
  shown.close()
  // Lets outstanding handovers finish while the fake timers and stubs are still in place.
  await wait(10)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('hands over what was said before and after a pause, and of later recordings too', async () => {
  await open()
  tap('开始录音')
  await wait(5)
  tap('暂停录音')
  await wait(60)
  tap('开始录音')
  await wait(3)
  // 5 + 3 seconds: the minute of the pause isn't counted.
  expect(shown.find('time').textContent).toBe('00:00:08')
  press('保存')
  await wait(1)
  tap('开始录音')
  await wait(2)
  press('保存')
  await wait(1)
  // Going on after a pause reports "begin" again. The second "end" hands over the earlier parts as
  // well, not just the new one.
  expect(told).toEqual(['begin', 'begin', ['end', 5, 3], 'begin', ['end', 5, 3, 2]])
})

it('goes on when the recorder ends a long take by itself', async () => {
  await open()
  tap('开始录音')
  await wait(25 * 60)
  press('保存')
  await wait(1)
  // 25 minutes are 1500 seconds, which arrive as parts of 600, 600 and 300, with a "begin" for
  // each.
  expect(told).toEqual(['begin', 'begin', 'begin', ['end', 600, 600, 300]])
})

it('keeps nothing of less than a second', async () => {
  await open()
  tap('开始录音')
  await wait(0.9)
  press('保存')
  await wait(1)
  // The recording had begun, so "begin" is reported, but no "end" follows.
  expect([told, toasts()]).toEqual([['begin'], ['录音最短要求1秒']])
})

it('pauses at the longest time and takes no more until that is saved', async () => {
  await open({ maxTime: 5000 })
  tap('开始录音')
  await wait(9)
  tap('开始录音')
  // One toast in all, although the limit was reached and the button was then pressed again. The
  // part saved below has 5 seconds, not the 9 that passed.
  expect(toasts()).toEqual(['已经达到最大录音时长'])
  press('保存')
  await wait(0)
  tap('开始录音')
  await wait(1)
  expect(told).toEqual(['begin', ['end', 5], 'begin'])
})

it('saves what it has when the recorder fails at the end', async () => {
  await open()
  tap('开始录音')
  await wait(4)
  tap('暂停录音')
  await wait(1)
  tap('开始录音')
  await wait(4)
  sound = ''
  press('保存')
  await wait(1)
  // The second 4 seconds are lost, but the part from before the pause is still handed over.
  expect(told.at(-1)).toEqual(['end', 4])
})

it('forgets a cancelled recording, however late its sound comes', async () => {
  await open()
  tap('开始录音')
  await wait(7)
  // Set before the recording is cancelled, as the delay is fixed when the recorder stops. The
  // first answer is no, so the recording goes on until the second question.
  handover = 2000
  confirm(false)
  press('取消')
  await wait(1)
  confirm(true)
  press('取消')
  await wait(0)
  tap('开始录音')
  await wait(5)
  // Makes the next sound arrive at once, within the second that is waited for after saving.
  handover = 0
  press('保存')
  await wait(1)
  // The recorder only became free after two seconds.
  expect(told).toEqual(['begin', 'cancel', 'begin', ['end', 3]])
})

it('asks before the phone’s back key drops a recording', async () => {
  const onClose = vi.spyOn(pages, 'onClose')
  await open()
  expect(onClose).not.toHaveBeenCalled()
  tap('开始录音')
  await wait(2)
  for (const yes of [false, true]) {
    confirm(yes)
    // Reads the latest handler in each round, because it is registered a second time after the
    // refusal. Before the first recording there is none.
    onClose.mock.lastCall?.[0]()
    await wait(0)
  }
  expect(onClose).toHaveBeenCalledTimes(2)
  expect(told).toEqual(['begin', 'cancel'])
})

it('says why it can’t record', async () => {
  vi.mocked(permissions.request).mockResolvedValue('denied')
  await open()
  tap('开始录音')
  const reason = '请在设置中启用麦克风权限'
  expect([told, toasts()]).toEqual([[], [reason, reason]])
})

it('deletes a take and has it back', async () => {
  await open({ list: true, nav: true })
  tap('开始录音')
  await wait(2)
  press('保存')
  await wait(1)
  // This is the entry of the component's own list, so `delVoice` marks the part that the list
  // shows.
  const [take] = shown.vm.recordArr as { del: boolean }[]
  const longPress = () => (shown.vm.delVoice as (...given: unknown[]) => Promise<void>)(take, 0)
  const back = async () => {
    confirm(true)
    tap('返回')
    await wait(0)
  }
  confirm(true)
  await longPress()
  expect(shown.host.textContent).toContain('第1录音删除')
  shown.find('.list button').click()
  expect(toasts()).toEqual(['已经删除,可长按恢复'])
  await back()
  // Restoring asks no question, so no answer is prepared here.
  await longPress()
  await back()
  // While the part is deleted, "back" carries no parts; once restored, its 2 seconds are included
  // again.
  expect(told.slice(-2)).toEqual([['back'], ['back', 2]])
})

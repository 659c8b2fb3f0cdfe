/*
 * Runs the sound player against FakeAudio on a fake clock, so that loading turns, timeouts and
 * toasts can be stepped through by the millisecond. A test usually mounts a player with `hear`,
 * lets the fake sound arrive, fail or end, and then looks at the fake element, the emitted events
 * or the toast spy. Mounted players go into `shown`, which is emptied after each test, because a
 * player left in the shared registry would change when later ones load. The last tests check the
 * style and number helpers without mounting anything.
 */
import { defineComponent, h } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { $base } from '@/config/base'
import { events } from '@/runtime/events'
import { feedback } from '@/runtime/feedback'
import { audioRegistry } from '../solo'
import { show } from '../testing'
import { bubbleLength, boxStyle, speakerAngle, type SoundLook } from './look'
import QorAudio from './qor-audio.vue'
import { clockText, nextRate } from './sound'
import { FakeAudio } from './sound.fixture'

/**
 * A player that isn't pushed here stays mounted, and the registry check in `afterEach` fails.
 */
const shown: ReturnType<typeof show>[] = []

/** Mounts a player, and lets it load. */
async function hear(props: Record<string, unknown> = {}) {
  const player = show(QorAudio, { src: '/uploads/a.mp3', ...props })
  shown.push(player)
  // Read right after mounting, when the player has just made its element. A later change of the
  // sound can make another one, so `audio` may then be the old element.
  const audio = FakeAudio.last
  // The new player has already registered itself, so one is subtracted: the third of three waits
  // 2000 ms. A first player advances by 0, which is still needed to fire its timer.
  vi.advanceTimersByTime(1000 * (audioRegistry.size - 1))
  await player.set({})
  return { ...player, audio, vm: player.vm as unknown as InstanceType<typeof QorAudio> }
}

let toast: ReturnType<typeof vi.spyOn>

beforeEach(() => {
  vi.useFakeTimers()
  FakeAudio.install()
  toast = vi.spyOn(feedback, 'toast').mockReturnValue()
})
afterEach(() => {
  for (const player of shown.splice(0)) player.close()
  // A leftover entry would postpone the next test's first load by a second and keep its player
  // from starting by itself.
  expect(audioRegistry.size).toBe(0)
  // Comes after the closing, so that unmounting players clear their timers on the same fake clock
  // that made them.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

describe('loading', () => {
  // Because the provided container is a Map, the three players count each other there instead of
  // in the global registry.
  const trio = (container: Map<string, unknown>) =>
    defineComponent({
      provide: () => ({ AudioContainer: container }),
      render: () => ['a', 'b', 'c'].map((name) => h(QorAudio, { src: `/${name}.mp3`, autoplay: true })),
    })

  it('goes from player to player, and several never start by themselves', () => {
    const container = new Map()
    shown.push(show(trio(container)))
    // The steps add up to 0, 999, 1000 and 2000 ms. The players found 0, 1 and 2 others when they
    // were mounted, so their turns come at 0, 1000 and 2000 ms.
    const counts = [0, 999, 1, 1000].map((time) => {
      vi.advanceTimersByTime(time)
      return FakeAudio.loaded.length
    })
    expect(counts).toEqual([1, 1, 2, 3])
    // All three are registered before the first turn comes, so even the first one counts three
    // players and may not start.
    expect(FakeAudio.loaded.map(({ autoplay }) => autoplay)).toEqual([false, false, false])
    // Taken off the list first, so that `afterEach` doesn't close it a second time.
    shown.pop()?.close()
    expect(container.size).toBe(0)
  })

  it('starts a lonely player that should start by itself, from where it should', async () => {
    const play = vi.fn()
    const { audio, vm } = await hear({ autoplay: true, startTime: 4, onPlay: play })
    audio.arrive()
    expect(audio.currentTime).toBe(4)
    const detail = { src: `${$base.baseUrl}/uploads/a.mp3`, duration: 10, currentTime: 4, index: 0 }
    expect(play).toHaveBeenCalledExactlyOnceWith({ detail })
    expect(vm.playing).toBe(true)
  })

  it('takes sources that differ in their stamp for the same, and remembers lengths', async () => {
    const { audio, set, vm } = await hear({ src: '/a.mp3?v=1', startTime: 30, totaltime: '7.9' })
    expect(vm.duration).toBe(7)
    audio.arrive(20)
    await set({ src: '/a.mp3?v=2' })
    await set({ src: '' })
    // Without its stamp the address is unchanged, and an empty address ends in an error event
    // before the element is touched.
    expect(FakeAudio.made).toHaveLength(1)

    await set({ src: '/b.mp3' })
    expect([audio.src, FakeAudio.last.src]).toEqual(['', `${$base.baseUrl}/b.mp3`])
    // Nothing is remembered for this sound, so its length comes from `totaltime`, and the start at
    // 30 is cut down to 7.9.
    expect([vm.duration, vm.currentTime]).toEqual([7.9, 7.9])
    await set({ src: '/a.mp3' })
    // The length of 20 that arrived earlier takes precedence over `totaltime`, and the start is
    // now cut to 20.
    expect([vm.duration, vm.currentTime]).toEqual([20, 20])
  })

  it('waits until it is in view, or somebody wants to hear it', async () => {
    let report = (_: object[]) => {}
    const observe = vi.fn()
    const Observer = class {
      constructor(callback: typeof report) {
        report = callback
      }
      /**
       * One mock serves all observers, so its calls are in mounting order: 0 is `seen`, 1 is
       * `asked` and 2 is `late`.
       */
      observe = observe
      unobserve = vi.fn()
    }
    vi.stubGlobal('IntersectionObserver', Observer)
    const [seen, asked] = [await hear({ observerable: true }), await hear({ observerable: true })]
    await asked.set({ src: '/b.mp3' })
    const late = await hear({ observerable: true })
    // Far longer than any turn, but the timer for a turn only starts once the player is near the
    // visible part.
    vi.advanceTimersByTime(60000)
    expect(FakeAudio.loaded).toHaveLength(0)

    const came = vi.fn()
    events.once(seen.vm.audioid, came)
    report([{ isIntersecting: true, target: observe.mock.calls[0][0] }])
    vi.advanceTimersByTime(0)
    expect([seen.audio.src, came.mock.calls.length]).toEqual([`${$base.baseUrl}/uploads/a.mp3`, 1])
    // Never reported as visible: the wish to play alone reveals the player and loads the address
    // that was set in the meantime.
    asked.vm.play()
    expect(asked.audio.src).toBe(`${$base.baseUrl}/b.mp3`)

    report([{ isIntersecting: true, target: observe.mock.calls[2][0] }])
    // Changing the sound in the meantime must not delay it further.
    await late.set({ src: '/c.mp3' })
    // Two players were mounted before it, hence 2000 ms. While `viewable` is false, `setAudio`
    // returns before it clears the setup timer, so the turn that has begun stays valid.
    vi.advanceTimersByTime(2000)
    expect(late.audio.src).toBe(`${$base.baseUrl}/c.mp3`)
  })
})

describe('a wish to play', () => {
  it('is granted before its turn, waits for its own sound only, and silences the rest', async () => {
    const first = await hear()
    first.audio.arrive()
    first.vm.play()
    // Mounted without `hear`, which would let its turn come. Here the tap has to start the
    // loading.
    const second = show(QorAudio, { src: '/b.mp3', mode: 'trumpet' })
    shown.push(second)
    second.find('.audio').click()
    const { last } = FakeAudio
    expect([first.audio.paused, last.src, last.paused]).toEqual([true, `${$base.baseUrl}/b.mp3`, true])

    const third = await hear()
    third.audio.arrive()
    // The third sound became ready, but only the second player has `playWanted` set, and its own
    // sound is still on its way.
    expect(last.paused).toBe(true)
    last.arrive()
    expect(last.paused).toBe(false)
  })

  it('needs no more than a phone loads by itself', async () => {
    const { audio, vm } = await hear()
    audio.duration = 10
    // Only the length is known and nothing more has arrived. That must be enough, since phones may
    // load the rest only once playback starts.
    audio.tell('loadedmetadata')
    vm.play()
    expect(audio.paused).toBe(false)
  })

  it('yields to the next one while it still waits', async () => {
    const [slow, quick] = [await hear(), await hear()]
    slow.vm.play()
    quick.audio.arrive()
    quick.vm.play()
    // A waiting player reports itself as not paused, so the quick one pauses it too. That clears
    // `playWanted`, and the late arrival starts nothing.
    slow.audio.arrive()
    expect([slow.audio.paused, quick.audio.paused]).toEqual([true, false])
  })

  it('leaves the others alone when it should', async () => {
    const [one, other] = [await hear(), await hear({ nosolo: true })]
    for (const { audio, vm } of [one, other]) {
      audio.arrive()
      vm.play()
    }
    expect(one.audio.paused).toBe(false)
  })

  it('is told about a long wait, not about a short one', async () => {
    const { vm, audio } = await hear()
    vm.play()
    vi.advanceTimersByTime(299)
    expect(toast).not.toHaveBeenCalled()
    vi.advanceTimersByTime(1)
    // `play` first schedules its own toast about waiting, but `checkAudio` replaces it within the
    // delay. The second one passes no duration.
    expect(toast).toHaveBeenCalledExactlyOnceWith({ title: '加载中', icon: 'error', duration: undefined })
    const hide = vi.spyOn(feedback, 'hideToast').mockReturnValue()
    audio.arrive()
    vm.stop()
    expect(hide).toHaveBeenCalledOnce()
  })

  it('says when there is nothing to hear, and plays what comes later', async () => {
    const error = vi.fn()
    const { vm, set } = await hear({ src: '', onError: error })
    expect(error).toHaveBeenCalledExactlyOnceWith({ detail: { code: 10003, errMsg: '文件错误' } })
    vm.play()
    // With no address, toasts aren't delayed. `play` shows one for the unknown length first, so
    // only the last call counts here.
    expect(toast).toHaveBeenLastCalledWith(expect.objectContaining({ title: '无音频文件' }))
    await set({ src: '/b.mp3' })
    FakeAudio.last.arrive()
    expect(FakeAudio.last.paused).toBe(false)
  })

  it('repeats a sound as long as it loops', async () => {
    const { audio, vm } = await hear({ loop: true })
    audio.arrive()
    vm.play()
    audio.end()
    // After the end, the same element waits for its sound to arrive once more before it goes on.
    expect(audio.paused).toBe(true)
    audio.arrive()
    expect(audio.paused).toBe(false)
  })
})

describe('errors', () => {
  // Each row holds the browser's error code, then the code and text that are passed on. The order
  // isn't kept: 3 becomes 10004 and 4 becomes 10003. An unlisted code such as 99 gives -1.
  it.each([
    [1, 10001, '系统错误'],
    [2, 10002, '网络错误'],
    [3, 10004, '格式错误'],
    [4, 10003, '文件错误'],
    [99, -1, '加载失败'],
  ])('the browser’s %i is %i, also right after the start', async (code, errCode, errMsg) => {
    const error = vi.fn()
    const { audio, find, set } = await hear({ onError: error })
    audio.fail(code)
    await set({})
    expect(error).toHaveBeenCalledExactlyOnceWith({ detail: { errCode, errMsg } })
    expect(find('.status').textContent).toBe(errMsg)

    find('.status').click()
    await set({})
    // A tap on the message loads again with a new element, as `resetAudio` destroys the old one.
    expect(FakeAudio.last).not.toBe(audio)
    expect(find('.status').textContent).toBe('加载中')
  })

  it('says why a sound that should start by itself stays silent, such as a voice message without a network', async () => {
    const { audio } = await hear({ autoplay: true, hidden: true })
    // On a slow network, it may still come.
    vi.advanceTimersByTime(3000)
    // The timeout has called `fail` without a code by now, which shows a toast only if somebody
    // asked for the sound.
    expect(toast).not.toHaveBeenCalled()
    // Being offline changes the reason: code 4 would otherwise be reported as 文件错误.
    vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    audio.fail(4)
    expect(toast).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ title: '网络错误' }))
  })

  it('counts a sound as failed after three seconds, but still takes it when it comes', async () => {
    const [error, ended, canplay] = [vi.fn(), vi.fn(), vi.fn()]
    const { audio, vm } = await hear({ onError: error, onEnded: ended, onCanplay: canplay })
    vm.play()
    vi.advanceTimersByTime(3000)
    expect(error).toHaveBeenCalledExactlyOnceWith({ detail: { errCode: -1, errMsg: '加载失败' } })
    expect(toast).toHaveBeenLastCalledWith(expect.objectContaining({ title: '加载失败' }))
    audio.arrive()
    // `playWanted` outlives the timeout, so the late sound clears the error and starts.
    expect([vm.audioerr, audio.paused, canplay.mock.calls.length]).toEqual(['', false, 1])
    expect(ended).not.toHaveBeenCalled()
  })
})

describe('the controls', () => {
  it.each([true, false])('a seek holds the glyph and goes on only if it played (%s)', async (wasPlaying) => {
    const { audio, find, set, vm } = await hear()
    audio.arrive(60)
    if (wasPlaying) vm.play()
    await set({})
    const slider = find('input') as HTMLInputElement
    const slide = async (seconds: number, event: string) => {
      slider.value = String(seconds)
      slider.dispatchEvent(new Event(event))
      await set({})
    }
    const glyph = vm.btntype
    await slide(20, 'input')
    await slide(42, 'input')
    // Holding the slider pauses the sound, but the button keeps its icon as long as `seektime` is
    // set.
    expect([audio.paused, vm.btntype, vm.currentTime]).toEqual([true, glyph, 42])
    // The earlier seek ends while the finger is still moving.
    audio.tell('seeked')
    expect(audio.paused).toBe(true)
    await slide(42, 'change')
    expect(audio.currentTime).toBe(42)
    audio.tell('seeked')
    await set({})
    // The second `input` finds the sound already paused. `seekplay` still remembers from the first
    // one whether it was playing.
    expect([audio.paused, vm.btntype]).toEqual([!wasPlaying, wasPlaying ? 'pause' : 'play'])
  })

  it('a tap on the knob, which changes nothing, stops nothing', async () => {
    const { audio, find, set, vm } = await hear()
    audio.arrive(60)
    vm.play()
    await set({})
    // Browsers fire only these events.
    for (const event of ['input', 'lostpointercapture']) find('input').dispatchEvent(new Event(event))
    audio.tell('seeked')
    audio.reach(5)
    // Positions are ignored during a seek, so the 5 shows that the seek is over.
    expect([audio.paused, vm.currentTime]).toEqual([false, 5])
  })

  it('one tap is one click', async () => {
    const click = vi.fn()
    const { audio, find, set, vm } = await hear({ controls: true, onClick: click })
    audio.arrive()
    await set({})
    // Vue ignores taps from the moment in which the button was rendered.
    vi.advanceTimersByTime(1)
    find('.play .icon').click()
    expect([click.mock.calls, audio.paused]).toEqual([[[]], false])
    find('[aria-label=音量]').click()
    await set({})
    vi.advanceTimersByTime(1)
    find('.panel').click()
    // Still the one click from the play button: neither opening the volume control nor tapping its
    // panel adds another.
    expect(click).toHaveBeenCalledOnce()
    // While the volume control is open, a tap only closes it.
    find('.play').click()
    await set({})
    expect([vm.popshow, audio.paused]).toEqual([false, false])
  })

  it('volume, silence and speed', async () => {
    const volumechange = vi.fn()
    const { audio, vm } = await hear({ onVolumechange: volumechange })
    const types = [71, 70, 1, 0].map((value) => {
      vm.changeVolume({ detail: { value } })
      return vm.volumetype
    })
    expect(types).toEqual(['volume', 'volume1', 'volume1', 'mute'])
    // After the slider was moved down to 0, a tap gives full volume. After a tap has muted 30, the
    // next one brings back 30.
    vm.clickVolume2()
    expect(audio.volume).toBe(1)
    vm.changeVolume({ detail: { value: 30 } })
    vm.clickVolume2()
    expect([audio.volume, audio.muted]).toEqual([0, true])
    vm.clickVolume2()
    expect(volumechange.mock.lastCall?.[0]).toMatchObject({ detail: { volume: 0.3 } })
    vm.changeRate()
    expect(audio.playbackRate).toBe(1.25)
    // The speeds go round in a circle, and an unknown one such as 7 leads back to 1.
    expect([1.25, 1.5, 2, 0.5, 0.8, 7].map(nextRate)).toEqual([1.5, 2, 0.5, 0.8, 1, 1])
  })
})

it('a bubble without a sound of its own makes none, shows what plays and tells of taps', async () => {
  const click = vi.fn()
  const bubble = show(QorAudio, {
    src: '/a.mp3',
    mode: 'trumpet',
    noaudio: true,
    totaltime: 8,
    onClick: click,
  })
  shown.push(bubble)
  vi.advanceTimersByTime(60000)
  bubble.find('.audio').click()
  await bubble.set({ isplay: true, totaltime: 9 })
  // A silent player returns from `mounted` before it makes an element or registers, so it takes no
  // turn from others.
  expect([FakeAudio.made, audioRegistry.size, click.mock.calls.length]).toEqual([[], 0, 1])
  expect(bubble.find('.audio').textContent).toContain('9"')
  expect(bubble.host.querySelector('.speaker.playing')).not.toBeNull()
  await bubble.set({ isplay: false })
  expect(bubble.host.querySelector('.speaker.playing')).toBeNull()
})

// Each look is laid over the normal mode with a length of 10 seconds, and only the listed
// properties are compared.
it.each<[Partial<SoundLook>, object]>([
  [
    { mode: 'trumpet', direction: 'left' },
    { flexDirection: 'row-reverse', minWidth: '60px' },
  ],
  [
    { mode: 'trumpet', direction: 'bottom' },
    { flexDirection: 'column-reverse', minHeight: '60px' },
  ],
  [
    { mode: 'mini', size: 80, controls: true },
    { width: '80px', minWidth: '5em' },
  ],
  [
    { margin: '10 0 4', border: '1 solid red' },
    { margin: '10px 0 4px', border: '1px solid red' },
  ],
  [
    { hidden: true, styles: { color: 'red' } },
    { display: 'none', color: 'red' },
  ],
])('%j looks like %j', (look, style) =>
  expect(boxStyle({ mode: 'normal', ...look }, 10, '')).toMatchObject(style),
)

it('lengths, angles and times', () => {
  // 10 seconds give 150 + 10 * 10 = 250. The limit of 520 is reached at exactly 37 seconds.
  expect([10, 37, 38, 600].map((seconds) => bubbleLength(seconds, ''))).toEqual(
    [250, 520, 520, 520].map((size) => `calc(${size} * var(--rpx))`),
  )
  expect(bubbleLength(10, '加载中')).toBe('7em')
  expect((['right', 'bottom', 'left', 'top', ''] as const).map(speakerAngle)).toEqual([0, 270, 180, 90, 180])
  // Fractions are cut off, and minutes don't turn into hours: 3725 seconds are 62 minutes and 5
  // seconds.
  expect([0, 9.9, 3725].map(clockText)).toEqual(['00:00', '00:09', '62:05'])
})

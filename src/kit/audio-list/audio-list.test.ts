/*
 * Drives the audio list player with a fake audio element and fake timers, so that loading, failing
 * and ending happen exactly when a test says so. Each test opens a player, lets tracks arrive, end
 * or fail, and reads from the latest fake element which track is loaded and whether it plays. The
 * functions that name tracks and draw random ones are tested directly at the end.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { feedback } from '@/runtime/feedback'
import { device } from '@/runtime/device'
import { FakeAudio } from '../audio/sound.fixture'
import { audioRegistry } from '../solo'
import { show } from '../testing'
import QorAudioList from './qor-audio-list.vue'
import { pickRandom, trackName } from './tracks'

const list = ['a', 'b', 'c'].map((name) => ({ src: `https://school/${name}.mp3` }))
/**
 * Replaced at each opening, so that the cleanup closes the latest player even if a test fails
 * halfway.
 */
let close = () => {}

async function open(props: Record<string, unknown> = {}) {
  const player = show(QorAudioList, { list, ...props })
  close = player.close
  // Runs the timers that are due without delay, before a test touches the player.
  vi.advanceTimersByTime(0)
  await player.set({})
  return { ...player, vm: player.vm as unknown as InstanceType<typeof QorAudioList> }
}

/** The track that was last requested from the browser, and whether it is playing. */
const heard = () => `${/(\w).mp3/.exec(FakeAudio.last.src)?.[1]}${FakeAudio.last.paused ? '' : ' plays'}`

beforeEach(() => {
  vi.useFakeTimers()
  FakeAudio.install()
  vi.spyOn(feedback, 'toast').mockReturnValue()
})
afterEach(() => {
  // Closes the player first, while the fake timers and globals are still in place.
  close()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('goes round in both directions, and plays on only if it played', async () => {
  // '7' lies outside the three tracks. The step back lands on c, index 2, as it would from the
  // first track.
  const change = vi.fn()
  const { vm } = await open({ current: '7', onChange: change })
  // Players on other pages may be registered as well.
  audioRegistry.set('other', { paused: true, pause: vi.fn() })
  FakeAudio.last.arrive(20)
  vm.clickPrev()
  FakeAudio.last.arrive(30)
  expect([heard(), change.mock.lastCall]).toEqual(['c', [{ src: list[2].src, duration: 20, index: 2 }]])
  vm.play()
  vm.clickNext()
  // Tap "next" again before the track is loaded.
  vm.clickNext()
  // Two steps from c lead over a to b. The wish to play outlives a, which never arrived.
  FakeAudio.last.arrive()
  expect(heard()).toBe('b plays')
  audioRegistry.delete('other')
})

it.each([
  ['loop', 'a plays', 'b plays'],
  ['single', 'c plays', 'c plays'],
  ['random', 'b plays', 'a plays'],
])('after the last track in the mode %s', async (mode, next, afterThat) => {
  // With 0.99, the draw from c gives b, and then a, the only one not yet heard.
  vi.spyOn(Math, 'random').mockReturnValue(0.99)
  await open({ mode, current: 2 })
  FakeAudio.last.arrive()
  void FakeAudio.last.play()
  const tracks = [next, afterThat].map(() => {
    // The end of a track requests the next one, which has to arrive before it can play.
    FakeAudio.last.end()
    FakeAudio.last.arrive()
    return heard()
  })
  expect(tracks).toEqual([next, afterThat])
})

it('passes over a track that fails, if somebody listens, and gives up after a whole round', async () => {
  const { vm } = await open()
  // Waiting this long without an arrival gives the error text, but the player stays at a because
  // nobody has pressed play.
  vi.advanceTimersByTime(9000)
  expect([heard(), vm.audioerr]).toEqual(['a', '加载失败'])
  vm.play()
  const tracks = [1, 2, 3, 4].map(() => {
    FakeAudio.last.fail(2)
    vi.advanceTimersByTime(3000)
    return heard()
  })
  // The failures of a and b each move on by one. That of c completes the round of three, so
  // further failures change nothing.
  expect(tracks).toEqual(['b', 'c', 'c', 'c'])
})

it('shows its tracks, and goes to the one that is tapped', async () => {
  const { vm, find, host, set } = await open({ list: [...list, { src: '/x/', name: '' }] })
  vm.clickList()
  await set({})
  vi.advanceTimersByTime(1)
  const lines = [...host.querySelectorAll<HTMLElement>('.tracks button')]
  // The last track has neither a name nor a file name, so it is called by its position, 3.
  expect(lines.map((line) => line.textContent?.trim())).toEqual(['a', 'b', 'c', '第3音频'])
  lines[1].click()
  await set({})
  expect([heard(), find('[aria-current]').textContent?.trim()]).toEqual(['b', 'b'])
  vi.advanceTimersByTime(300)
  expect(vm.listshow).toBe(false)
})

it('follows a changed list, not one that only looks new', async () => {
  const { set } = await open()
  FakeAudio.last.arrive()
  void FakeAudio.last.play()
  // A new array with the same tracks doesn't interrupt a.
  await set({ list: [...list] })
  expect(heard()).toBe('a plays')
  await set({ list: list.slice(1) })
  // Now a is gone, so the player loads b, but doesn't start it.
  expect(heard()).toBe('b')
})

it('tells of its modes; the slider rests on Android', async () => {
  const mode = vi.fn()
  const { vm, find, set } = await open({ onMode: mode })
  for (let tap = 0; tap < 3; tap++) vm.clickMode()
  expect(mode.mock.calls).toEqual([[{ mode: 'random' }], [{ mode: 'single' }], [{ mode: 'loop' }]])
  FakeAudio.last.arrive()
  await set({})
  expect(find('input').hasAttribute('disabled')).toBe(false)
  // The next opening overwrites `close`, so the first player has to be closed here.
  close()
  // The spy still calls the real function while the spread is evaluated, so only `osName` differs.
  vi.spyOn(device, 'facts').mockReturnValue({ ...device.facts(), osName: 'android' })
  const android = await open()
  FakeAudio.last.arrive()
  await android.set({})
  expect(android.find('input').hasAttribute('disabled')).toBe(true)
})

// A given name wins. Otherwise the file name counts, without its query and last extension, so
// 'b.c.mp3?v=1.2' becomes 'b.c'.
it.each([
  [{ src: '/a/b.mp3', name: '歌' }, '歌'],
  [{ src: 'https://school/a/b.c.mp3?v=1.2' }, 'b.c'],
  [{ src: 'blob:https://school/1-2#/take.wav' }, 'take'],
  [{ src: '/a/take' }, 'take'],
  [{ src: '/a/' }, '第0音频'],
])('%j is called %s', (track, name) => expect(trackName(track, 0)).toBe(name))

it('brings every track before one comes back', () => {
  // Of three tracks, only 2 is unheard, so the draw is certain. Once all three have been heard,
  // the record starts afresh.
  expect(pickRandom([1, 0], 3)).toEqual({ index: 2, heard: [1, 0] })
  expect(pickRandom([2, 1, 0], 3).heard).toEqual([])
})

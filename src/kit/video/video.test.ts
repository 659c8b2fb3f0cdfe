/*
 * Checks the styles of the video's box, then the player in a browser that plays nothing. A set of
 * the playing elements replaces the browser's state, and most media events are fired by hand, so a
 * test decides what happens and in which order. Players share a registry outside the component, so
 * each test closes those it shows; one left open could still affect the next test.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest'
import { device } from '@/runtime/device'
import { media } from '@/runtime/media'
import { videoRegistry } from '../solo'
import { show } from '../testing'
import { videoStyle, type VideoLook } from './look'
import QorVideo from './qor-video.vue'

const usual: VideoLook = { width: '100%', height: 'auto', ratio: '16:9', radius: '0px', styles: {} }

// Compares only the named fields. '4:' splits into '4' and '', and the latter counts as 0, so the
// usual 16 / 10 applies.
it.each<[string, Partial<VideoLook>, object]>([
  ['16:9', {}, { width: '100%', aspectRatio: '16 / 9', minHeight: '200px' }],
  ['4:3 beats a height', { ratio: '4:3', width: 400, height: 50 }, { width: '400px', aspectRatio: '4 / 3' }],
  ['a height without a ratio', { ratio: '', height: 240 }, { height: '240px' }],
  ['neither', { ratio: '4:' }, { aspectRatio: '16 / 10' }],
  ['all there is', { ratio: 'fill', width: 300 }, { width: '100%', height: '100%', minHeight: '200px' }],
  ['its own style last', { styles: { width: '50%', minHeight: 0 } }, { width: '50%', minHeight: 0 }],
])('takes the room of %s', (_, look, style) => expect(videoStyle({ ...usual, ...look })).toMatchObject(style))

describe('player', () => {
  type Shown = ReturnType<typeof show>
  const video = (shown: Shown) => shown.find('video') as HTMLVideoElement
  const happens = (shown: Shown, event: string) => video(shown).dispatchEvent(new Event(event))
  const src = 'https://school/a.mp4'

  // The test browser plays nothing, so tests set the state themselves.
  let playing: Set<HTMLMediaElement>
  beforeEach(() => {
    playing = new Set()
    const { prototype } = HTMLMediaElement
    vi.spyOn(prototype, 'paused', 'get').mockImplementation(function (this: HTMLMediaElement) {
      return !playing.has(this)
    })
    // Also fires `play`, as a browser does, since only this event can tell the player of a start
    // made on the element itself.
    vi.spyOn(prototype, 'play').mockImplementation(async function (this: HTMLMediaElement) {
      playing.add(this)
      this.dispatchEvent(new Event('play'))
    })
    vi.spyOn(prototype, 'pause').mockImplementation(function (this: HTMLMediaElement) {
      playing.delete(this)
    })
  })

  it('loads nothing before it plays when it has a poster, and draws one only when it has none', () => {
    const capture = vi.spyOn(media, 'captureFrame').mockResolvedValue('')
    const shown = show(QorVideo, { src, poster: 'https://school/a.jpg' })
    expect(video(shown).getAttribute('preload')).toBe('none')
    happens(shown, 'loadedmetadata')
    expect(capture).not.toHaveBeenCalled()
    shown.close()

    const bare = show(QorVideo, { src })
    expect(video(bare).getAttribute('preload')).toBe('metadata')
    happens(bare, 'loadedmetadata')
    expect(capture).toHaveBeenCalledExactlyOnceWith(src)
    bare.close()
  })

  it('takes an address for nothing but an address', () => {
    // Pasted into HTML, the quote would end `src` and begin a second attribute; set as a value, it
    // stays part of the address.
    const evil = 'https://school/a.mp4" onerror="alert(1)'
    const shown = show(QorVideo, { src: evil })
    expect(video(shown).getAttribute('src')).toBe(evil)
    expect(video(shown).hasAttribute('onerror')).toBe(false)
    shown.close()
  })

  it('has the controls that are left', async () => {
    const shown = show(QorVideo, { src, controls: true, hideFullscreenBtn: true })
    expect(video(shown).controls).toBe(true)
    expect(video(shown).getAttribute('controlslist')).toBe('nodownload noplaybackrate nofullscreen')
    // `controlslist` has no word for the play button, so hiding it takes away all controls.
    await shown.set({ hidePlayBtn: true })
    expect(video(shown).controls).toBe(false)
    shown.close()
  })

  it('follows `isplay` once it changes, and its calls', async () => {
    const shown = show(QorVideo, { src, isplay: true, initialTime: 30 })
    const player = shown.vm as unknown as InstanceType<typeof QorVideo>
    expect(playing.size).toBe(0)
    // `isplay` was true from the start and nothing played, so it has to become false before true
    // is a change.
    await shown.set({ isplay: false })
    await shown.set({ isplay: true })
    expect(playing.size).toBe(1)

    player.seek(7)
    // A rate of 3 is ignored, while 1.5 is taken even as a text.
    player.playbackRate(3)
    expect(video(shown).playbackRate).toBe(1)
    player.playbackRate('1.5')
    expect([video(shown).playbackRate, video(shown).currentTime]).toEqual([1.5, 7])

    player.stop()
    // Asked of a stopped player, this position waits: 7 stays until the metadata has loaded, then
    // 12 applies rather than the initial 30.
    player.seek(12, true)
    expect(video(shown).currentTime).toBe(7)
    player.play()
    happens(shown, 'loadedmetadata')
    expect(video(shown).currentTime).toBe(12)
    shown.close()
    // Closing has to pause the video and take it out of the registry, which would otherwise
    // outlive the element.
    expect([playing.size, videoRegistry.size]).toEqual([0, 0])
  })

  it('silences the others when it starts', () => {
    // The second start pauses the first video. The third has `nosolo`, so it starts without
    // pausing the second.
    const players = [{}, {}, { nosolo: true }].map((props) => show(QorVideo, { src, ...props }))
    for (const shown of players) void video(shown).play()
    expect(players.map((shown) => playing.has(video(shown)))).toEqual([false, true, true])
    for (const shown of players) shown.close()
  })

  it('offers to go on where the network broke off', async () => {
    const shown = show(QorVideo, { src, controls: true })
    const element = video(shown)
    // Goes back to 0 as a browser does on loading, so the 42 at the end can only come from what
    // the player remembered.
    const load = vi.spyOn(element, 'load').mockImplementation(() => {
      element.currentTime = 0
      happens(shown, 'loadstart')
    })
    element.currentTime = 42
    // `error` can only be read, so an own property hides it; 2 is the code for a network error.
    Object.defineProperty(element, 'error', { value: { code: 2 } })
    happens(shown, 'error')
    await shown.set({})
    shown.find('button').click()
    await shown.set({})
    expect([load.mock.calls.length, element.currentTime, playing.size]).toEqual([1, 42, 1])
    expect(shown.host.querySelector('button')).toBeNull()
    shown.close()
  })

  it('is a mere picture of a video when it may not listen', async () => {
    const click = vi.fn()
    const play = vi.fn()
    const frame = vi.spyOn(media, 'captureFrame').mockResolvedValue('data:image/png,frame')
    const shown = show(QorVideo, { src, listenable: false, onClick: click, onPlay: play })
    happens(shown, 'loadedmetadata')
    await vi.waitUntil(() => video(shown).getAttribute('poster') === 'data:image/png,frame')
    frame.mockRestore()
    await shown.set({ isplay: true })
    happens(shown, 'play')
    vi.useFakeTimers()
    video(shown).click()
    // `Gestures` holds a click back for 200 ms, so timers have to run before a count of 0 means
    // anything.
    vi.runAllTimers()
    vi.useRealTimers()
    expect([click, play].map(({ mock }) => mock.calls.length)).toEqual([0, 0])
    expect([playing.size, videoRegistry.size]).toEqual([0, 0])
    shown.close()
  })

  it('lets a wide video turn an upright phone while it fills the screen', () => {
    const turn = vi.spyOn(device, 'lockOrientation').mockResolvedValue()
    const told = vi.fn()
    const shown = show(QorVideo, { src, direction: 'portrait', onFullscreenchange: told })
    // Forgets what was told while mounting; only the two changes below count.
    told.mockReset()
    const element = video(shown)
    Object.defineProperties(element, { videoWidth: { value: 640 }, videoHeight: { value: 360 } })
    for (const filling of [true, false]) {
      element.webkitDisplayingFullscreen = filling
      happens(shown, filling ? 'webkitbeginfullscreen' : 'webkitendfullscreen')
    }
    // 640 by 360 is wide, so any orientation is allowed until the video leaves full screen; then
    // the `direction` of the props applies again. The event tells how the phone is held, which
    // stays upright here.
    expect(turn.mock.calls).toEqual([['any'], ['portrait']])
    expect(told.mock.calls.map(([{ detail }]) => detail)).toEqual([
      { fullScreen: true, direction: 'vertical' },
      { fullScreen: false, direction: 'vertical' },
    ])
    shown.close()
  })
})

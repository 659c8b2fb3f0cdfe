import { assetUrl } from '../assets'
import { clock } from '../clock'
import { failure } from './failure'

export interface ImageFacts {
  path: string
  /** In pixels, as the picture is displayed: a photo taken upright is higher than wide. */
  width: number
  height: number
}

export interface SoundFacts {
  path: string
  /** In seconds. */
  duration: number
}

export type VideoFacts = ImageFacts & SoundFacts

/** In ms. A file that takes longer to load isn't going to. */
const LOAD_TIMEOUT = 20000
/** A position in seconds beyond the end of any recording. */
const FAR_AWAY = 1e9

export async function imageInfo(path: string): Promise<ImageFacts> {
  const image = new Image()
  image.src = assetUrl(path)
  await image.decode().catch((error) => {
    throw failure('getImageInfo', error)
  })
  return { path, width: image.naturalWidth, height: image.naturalHeight }
}

/** Waits for an event. Rejects if the element can't load its source. */
export function once(element: HTMLMediaElement, event: string): Promise<void> {
  return new Promise((resolve, reject) => {
    const timer = clock.setTimeout(() => reject(new Error('timeout')), LOAD_TIMEOUT)
    const end = (settle: () => void) => () => {
      clock.clearTimeout(timer)
      settle()
    }
    element.addEventListener(event, end(resolve), { once: true })
    element.addEventListener(
      'error',
      end(() => reject(new Error('not a file that can be played'))),
      { once: true },
    )
  })
}

export async function load<T extends HTMLMediaElement>(element: T, path: string): Promise<T> {
  const loaded = once(element, 'loadedmetadata')
  element.preload = 'metadata'
  element.muted = true
  element.src = assetUrl(path)
  await loaded
  // The length of a new recording is only known after seeking to its end.
  if (element.duration === Infinity) {
    const found = once(element, 'durationchange')
    element.currentTime = FAR_AWAY
    await found
  }
  return element
}

export function release(element: HTMLMediaElement): void {
  element.removeAttribute('src')
  element.load()
}

export async function videoInfo(path: string): Promise<VideoFacts> {
  const video = document.createElement('video')
  try {
    const { duration, videoWidth, videoHeight } = await load(video, path)
    return { path, duration, width: videoWidth, height: videoHeight }
  } catch (error) {
    throw failure('getVideoInfo', error)
  } finally {
    release(video)
  }
}

export async function audioInfo(path: string): Promise<SoundFacts> {
  const audio = new Audio()
  try {
    const { duration } = await load(audio, path)
    return { path, duration }
  } catch (error) {
    throw failure('getAudioInfo', error)
  } finally {
    release(audio)
  }
}

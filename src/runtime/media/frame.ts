import { clock } from '../clock'
import { load, once, release } from './facts'
import { failure } from './failure'

/** In seconds. Later than the start, as videos often begin with a black frame. */
const TELLING_MOMENT = 1
/** In ms. A frame that was found may only be there to draw a moment later. */
const DRAW_DELAY = 200

/** Returns '' if there is no frame to draw: the canvas then stays transparent. */
function drawVideo(video: HTMLVideoElement): string {
  const canvas = document.createElement('canvas')
  canvas.width = video.videoWidth
  canvas.height = video.videoHeight
  const context = canvas.getContext('2d')
  context?.drawImage(video, 0, 0)
  return context?.getImageData(0, 0, 1, 1).data[3] ? canvas.toDataURL('image/png') : ''
}

/**
 * A frame of a video as a data address; '' if there is none. Fails if the video's host doesn't allow reading it (CORS).
 */
export async function captureFrame(src: string, time = TELLING_MOMENT): Promise<string> {
  const video = document.createElement('video')
  video.crossOrigin = 'anonymous'
  try {
    if (!src) throw new Error('src is empty')
    await load(video, src)
    if (!video.videoWidth) return ''
    const shown = once(video, 'seeked')
    video.currentTime = time
    await shown
    const frame = drawVideo(video)
    if (frame) return frame
    await new Promise<void>((resolve) => clock.setTimeout(resolve, DRAW_DELAY))
    return drawVideo(video)
  } catch (error) {
    throw failure('captureFrame', error)
  } finally {
    release(video)
  }
}

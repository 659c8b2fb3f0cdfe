/** The data of the event fired when a video's metadata has loaded. */
function videoInfo(video: HTMLVideoElement) {
  // An empty `poster` and a width or height of 0, as a sound-only file has, are falsy, so the
  // spreads below add no field for them.
  const { id, currentSrc, poster, videoWidth, videoHeight, currentTime, duration } = video
  const { autoplay, loop, paused, ended, seeking, volume, muted, playbackRate, controls, hidden } = video
  return {
    id,
    src: currentSrc,
    ...(poster && { poster }),
    ...(videoWidth && { width: videoWidth }),
    ...(videoHeight && { height: videoHeight }),
    ...{ currentTime, duration, autoplay, loop, paused, ended, seeking, volume, muted, playbackRate },
    ...{ controls, hidden },
  }
}

/**
 * A fresh object for each call, so that listeners share none.
 */
const nothing = () => ({})
const position = ({ currentTime }: HTMLVideoElement) => ({ currentTime })

/** The media events that are passed on, with their data. */
export const details = {
  play: nothing,
  pause: nothing,
  ended: nothing,
  canplay: nothing,
  error: nothing,
  waiting: nothing,
  progress: nothing,
  loadstart: nothing,
  loadeddata: nothing,
  timeupdate: position,
  seeking: position,
  seeked: position,
  ratechange: ({ playbackRate }: HTMLVideoElement) => ({ playbackRate }),
  volumechange: ({ volume }: HTMLVideoElement) => ({ volume }),
  loadedmetadata: videoInfo,
}

/**
 * Taken from the table, so a new entry in `details` adds its event to the type and to the list
 * below.
 */
export type MediaEvent = keyof typeof details

export const mediaEvents = Object.keys(details) as MediaEvent[]

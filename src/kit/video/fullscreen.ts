// iPhones only support full screen for videos, with their own functions.
declare global {
  interface HTMLVideoElement {
    webkitSupportsFullscreen?: boolean
    webkitDisplayingFullscreen?: boolean
    webkitEnterFullscreen?(): void
    webkitExitFullscreen?(): void
  }
}

export const SCREEN_EVENTS = ['fullscreenchange', 'webkitbeginfullscreen', 'webkitendfullscreen']

/**
 * A browser may refuse a request, for example without a tap before it. Handled here, that doesn't
 * become an unhandled rejection.
 */
const refused = () => undefined

export function canFillScreen(video: HTMLVideoElement): boolean {
  return document.fullscreenEnabled || Boolean(video.webkitSupportsFullscreen)
}

export function fillsScreen(video: HTMLVideoElement): boolean {
  return document.fullscreenElement === video || Boolean(video.webkitDisplayingFullscreen)
}

export function fillScreen(video: HTMLVideoElement): void {
  if (!canFillScreen(video)) return console.warn('当前浏览器不支持全屏模式')
  // The standard way comes first, the video's own function only where the document allows no full
  // screen.
  if (document.fullscreenEnabled) void video.requestFullscreen().catch(refused)
  else video.webkitEnterFullscreen?.()
}

export function leaveScreen(video: HTMLVideoElement): void {
  // Leaves the document's full screen only if this video fills it, not another element.
  if (document.fullscreenElement === video) void document.exitFullscreen().catch(refused)
  else video.webkitExitFullscreen?.()
}

/** The phone's current orientation. */
export function heldDirection(): 'vertical' | 'horizontal' {
  // 0 and 180 give 'vertical', 90 and 270 'horizontal'; without `screen.orientation` the angle
  // counts as 0.
  const angle = globalThis.screen.orientation?.angle ?? 0
  return angle % 180 ? 'horizontal' : 'vertical'
}

import type { PropType } from 'vue'
import { $base } from '@/config/base'
import { fileTypeGroups } from '@/lib/file'
import type { IndicatorMode } from '../swiper-dot/qor-swiper-dot.vue'

export type Text = string | null

export const USUAL_LAYER = 999
const extensions = (group: string) => ({ type: String, default: fileTypeGroups[group].value.join() })

/** Of `qor-file-open`, which hands them on to its viewer. */
export const viewerProps = {
  /** Of the service. Nothing remote opens without it. */
  domain: { type: String as PropType<Text>, default: () => $base.baseUrl },
  cdn: { type: String as PropType<Text>, default: () => $base.cdns },
  /** The usual indicator in place of a download's ring. */
  downloadtip: Boolean,
  /** What the picture viewer offers. */
  btns: { type: [Boolean, String], default: false },
  penbtns: { type: [Boolean, String], default: false },
  /** Extensions of what opens as a picture, plays as sound and as video. */
  image: extensions('image'),
  audio: extensions('audio'),
  video: extensions('video'),
  zindex: { type: [Number, String], default: USUAL_LAYER },
  /** Of a single sound or video. */
  poster: { type: String as PropType<Text>, default: '' },
  /** Pictures open in the app's own preview. */
  previewapi: Boolean,
  /** Kept for screens that set it. */
  mpauto: Boolean,
  /** The page draws its bar itself, and has no status bar above it. */
  immersed: Boolean,
  /** The page draws its bar itself, and it is covered too. */
  customnav: { type: [Boolean, Number], default: false },
  /** How videos are held once they leave the full screen. */
  direction: { type: String as PropType<'portrait' | 'landscape' | ''>, default: '' },
  /** Of the dots under pictures and videos. */
  mode: { type: String as PropType<IndicatorMode>, default: 'indexes' },
  /** Behind what is shown; "transparent" leaves the page in use. */
  bgcolor: { type: String, default: 'rgba(0,0,0,0.5)' },
}

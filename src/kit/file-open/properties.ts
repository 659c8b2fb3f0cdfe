import type { PropType } from 'vue'
import { $base } from '@/config/base'
import { fileTypeGroups } from '@/lib/file'
import type { IndicatorMode } from '../swiper-dot/qor-swiper-dot.vue'

export type Text = string | null

export const USUAL_LAYER = 999
const extensions = (group: string) => ({ type: String, default: fileTypeGroups[group].value.join() })

/** The properties of `qor-file-open`, which passes them to its viewer. */
export const viewerProps = {
  /** The service's address. Without it, no remote files can be opened. */
  domain: { type: String as PropType<Text>, default: () => $base.baseUrl },
  cdn: { type: String as PropType<Text>, default: () => $base.cdns },
  /** Shows the usual loading indicator rather than a progress ring. */
  downloadtip: Boolean,
  /** The buttons in the picture viewer. */
  btns: { type: [Boolean, String], default: false },
  penbtns: { type: [Boolean, String], default: false },
  /** The extensions of files to open as pictures, sound and video. */
  image: extensions('image'),
  audio: extensions('audio'),
  video: extensions('video'),
  zindex: { type: [Number, String], default: USUAL_LAYER },
  /** The poster for a single sound or video. */
  poster: { type: String as PropType<Text>, default: '' },
  /** Opens pictures in the app's own preview. */
  previewapi: Boolean,
  /** Has no effect. Some screens still set it. */
  mpauto: Boolean,
  /** For pages without a navigation bar or a status bar. */
  immersed: Boolean,
  /** For pages that draw their own navigation bar: whether the viewer covers it. */
  customnav: { type: [Boolean, Number], default: false },
  /** The screen's orientation after leaving full-screen video. */
  direction: { type: String as PropType<'portrait' | 'landscape' | ''>, default: '' },
  /** The style of the dots below pictures and videos. */
  mode: { type: String as PropType<IndicatorMode>, default: 'indexes' },
  /** The background. With "transparent", the page remains usable. */
  bgcolor: { type: String, default: 'rgba(0,0,0,0.5)' },
}

import { defineComponent, type PropType } from 'vue'
import { $base } from '@/config/base'
import { offerPermission } from '@/lib/permission'
import type { PickedFile, PickOptions, PickResult, Source } from '@/lib/pickers/options'
import type { SizeLimits } from '@/lib/shared'
import { showActionSheet, toast } from '@/lib/uniapi'
import { empty } from '@/lib/utils'
import { choiceOf, chooserOptions, openChooser } from './chooser'
import { nounOf, sift } from './sift'
import { KINDS, kindsOffered, sourceOf, SOURCES, sourcesOffered } from './sources'

const MEGABYTE = 1024 * 1024
const PLEASE_WAIT = '请等待上传完成'
export const NO_STORAGE = '请授权存储读取权限'

const PERMISSIONS = { album: '请授权访问相册权限', camera: '请授权访问摄像头权限' }

/** A function that may handle the chosen files itself: then it returns, or resolves with, a non-empty value. */
type Handler = (result: PickResult, options: PickOptions) => unknown
type Sources = string | string[]

/** The arguments, all optional: kind, handler, sources. */
type Call = [kind?: string | Handler, handler?: Handler | Sources, sources?: Sources]

const isHandler = (value: unknown): value is Handler => typeof value === 'function'
const isSources = (value: unknown): value is Sources => typeof value === 'string' || Array.isArray(value)

function choiceIn(call: Call) {
  const [first, ...rest] = call
  // If the method is bound directly to a button, the first argument is the click event.
  const kind = typeof first === 'string' ? first : ''
  return { kind, handler: call.find(isHandler), sources: rest.find(isSources) }
}

/** Shows an action sheet. Resolves with undefined if it is cancelled. */
async function ask<T extends string>(choices: T[], texts: Record<string, string>): Promise<T | undefined> {
  return showActionSheet(choices.map((choice) => texts[choice])).then(
    ({ tapIndex }) => choices[tapIndex],
    () => undefined,
  )
}

/**
 * Lets the user choose files: kind, source, permissions and checks. The component overrides `room`, `isBusy` and
 * `take`.
 */
export const choosingMixin = defineComponent({
  props: {
    /** One of "all", "image", "video", "audio", "document", "compress", "mix" and "file". */
    type: { type: String, default: 'all' },
    limit: { type: [Number, String], default: 9 },
    /** Size limits in bytes: for any file, and by kind. */
    maxsize: { type: [Number, String], default: 300 * MEGABYTE },
    maxes: {
      type: Object as PropType<SizeLimits>,
      default: () => ({
        image: 50 * MEGABYTE,
        audio: 50 * MEGABYTE,
        video: 300 * MEGABYTE,
        file: 300 * MEGABYTE,
      }),
    },
    /** With "image", "video" or "media", only for that chooser. */
    compressed: { type: [Boolean, String], default: false },
    camera: { type: String, default: 'back' },
    /** Further options for the chooser, such as `count`, `extension` or `sourceType`. */
    chooseConfig: { type: Object as PropType<PickOptions>, default: () => ({}) },
    domain: { type: String as PropType<string | null>, default: () => $base.baseUrl },
    /** Also offers choosing files on a web page. */
    webview: Boolean,
    /** The kinds offered by the type "all". */
    choosemode: { type: String, default: 'image,video,file' },
    /** Whether to ask for the source first. A text such as "camera,album" limits the choice. */
    selectmode: { type: [Boolean, String], default: false },
  },
  emits: { choose: (_files: PickedFile[]) => true },
  data: () => ({
    /** The kind of the last choice. */
    currentKind: '',
  }),
  computed: {
    most(): number {
      return Number(this.limit) || 1
    },
  },
  methods: {
    /** How many more files fit. */
    room(): number {
      return this.most
    },
    isBusy(): boolean {
      return false
    },
    take(_files: PickedFile[]): void {},

    /** Whether files can be chosen now. If not, a toast says why. */
    isReady(): boolean {
      if (this.isBusy()) toast(PLEASE_WAIT)
      else if (this.room() <= 0) toast(`限制个数:${this.most}`)
      else return true
      return false
    },

    /** Asks for the kind, then for the source. */
    async choose(...call: Call): Promise<void> {
      if (!this.isReady()) return
      const { kind, handler, sources } = choiceIn(call)
      const kinds = kindsOffered(this.choosemode)
      const isOpen = (kind || this.type) === 'all'
      const chosen =
        isOpen && kinds.length > 1 ? await ask(kinds, KINDS) : isOpen ? kinds[0] : kind || this.type
      if (!chosen) return
      if (this.selectmode) return this.chooseSelect(chosen, handler, sources)
      return this.chooseFile(chosen, handler, sources)
    },

    /** Asks for the source, then opens its chooser. */
    async chooseSelect(...call: Call): Promise<void> {
      if (!this.isReady()) return
      const { kind, handler, sources } = choiceIn(call)
      const offered = sourcesOffered(kind || this.type, { ...this.$props, sources })
      const source = offered.length > 1 ? await ask(offered, SOURCES) : (offered[0] ?? '')
      if (source !== undefined) return this.chooseFile(kind, handler, source)
    },

    /** Opens the chooser without asking. */
    async chooseFile(...call: Call): Promise<void> {
      if (!this.isReady()) return
      const { kind, handler, sources } = choiceIn(call)
      await this.askPermissions()
      this.currentKind = choiceOf(this.$props, kind)
      const source = sourceOf(sources, this.webview)
      const options = chooserOptions(this.$props, this.currentKind, source, this.room())
      const result = await this.pick(options, source)
      if (!result || !empty(await handler?.(result, options))) return
      const { currentKind, type, maxes, most } = this
      const rules = { type, kind: currentKind, maxes, options, limit: most, room: this.room() }
      const files = sift(result.tempFiles, rules)
      if (!files.length) return
      this.$emit('choose', files)
      this.take(files)
    },

    async pick(options: PickOptions, source: Source): Promise<PickResult | undefined> {
      return openChooser(options, source, this.domain).catch((reason) => {
        // Real errors are texts. If the user cancels, the chooser rejects with something else.
        toast(typeof reason === 'string' ? reason : `未选择${nounOf(this.type)}`)
        return undefined
      })
    },

    /** Asks for the permissions. A refusal only shows a text: the chooser itself then says what isn't possible. */
    async askPermissions(): Promise<void> {
      const { sourceType = [] } = this.chooseConfig
      if (!(await offerPermission('storage'))) toast(NO_STORAGE)
      for (const kind of ['album', 'camera'] as const) {
        if (sourceType.includes(kind) && !(await offerPermission(kind))) toast(PERMISSIONS[kind])
      }
    },
  },
})

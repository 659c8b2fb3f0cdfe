import { defineComponent } from 'vue'
import { reportFailure } from '@/common/failure'
import { sameId } from '@/common/list'
import { api } from '@/lib/api'
import { toast } from '@/lib/uniapi'
import { empty, toText } from '@/lib/utils'
import { clock, type Timer } from '@/runtime/clock'
import type { PlayerError } from '@/runtime/media'
import { getFileArr, picturesOf, type Entry, type EntryFile } from '../entry'
import type { ListedTitle, TitleRecord } from './library'
import { titleMixin } from './title-mixin'

type Player = { play(): void; pause(): void }

const PAUSE_BETWEEN_CLIPS = 1000
const NO_DATA = '没有数据'

/** Reduces a title to the entries with pictures and sound, and removes the numbers before their names ("1_2_"). */
function asBook(record: TitleRecord): TitleRecord {
  const list = (record.list ?? [])
    .filter((entry) => picturesOf(entry).length && getFileArr(entry.audio).length)
    .map((entry) => ({ ...entry, describtion: toText(entry.describtion).split('_').pop() }))
  return { ...record, list }
}

/** Reads a module's picture books aloud. The page needs a `qor-audio` (reference `audio`) that plays `src`. */
export const bookMixin = defineComponent({
  mixins: [titleMixin],
  data: () => ({
    /** The entry that is shown. It stays while another book is loading, and if that fails. */
    contentList: {} as Entry,
    audioIndex: 0,
    src: '',
    playing: false,
    /** Whether playing was stopped because a sound has failed. If it was only slow, it may still start by itself. */
    isStalled: false,
    /** What to do at the end of a book: repeat it, or continue with the next one. */
    mode: 'loop' as 'loop' | 'seq',
    titleCache: new Map<string, TitleRecord>(),
    isLoading: false,
    timer: undefined as Timer | undefined,
  }),
  computed: {
    clips(): EntryFile[] {
      return getFileArr(this.entry?.audio)
    },
  },
  watch: {
    titleList() {
      void this.getViewData()
    },
  },
  beforeUnmount() {
    this.stop()
  },
  methods: {
    player() {
      return this.$refs.audio as Player | undefined
    },

    /** Loads a book. `inSequence` means that the user hasn't chosen it, so it is skipped if it has no sound. */
    async getViewData(inSequence = false) {
      if (!this.titleList.length) return
      this.latest.drop()
      this.silence()
      Object.assign(this, { dataList: {}, dataIndex: -1, isLoading: true, hasFailed: false })
      const book = this.titleCache.get(this.id) ?? (await this.latest(this.fetchBook()))
      if (book === undefined) return
      Object.assign(this, { dataList: book ?? {}, isLoading: false, hasFailed: !book })
      if (this.entries.length) return this.clickList(0)
      if (!this.playing) return
      if (book && inSequence) return this.nextBook()
      this.stop()
      toast(book ? NO_DATA : '加载失败')
    },

    /** Returns null if the request has failed. */
    async fetchBook(): Promise<TitleRecord | null> {
      // The user may have opened another book before the reply arrives.
      const { id } = this
      const reply = await api.getSchoolOutView<TitleRecord>(this.target.params)
      if (reportFailure(reply)) return null
      const book = asBook(reply.data ?? {})
      if (book.list?.length) this.titleCache.set(id, book)
      return book
    },

    clickTitleList({ title_id }: ListedTitle, inSequence = false) {
      if (empty(title_id)) return toast(NO_DATA)
      const hasFailed = !this.isLoading && empty(this.dataList)
      if (sameId(title_id, this.id) && !hasFailed) return
      Object.assign(this, { id: toText(title_id), rateValue: 0 })
      void this.getViewData(inSequence)
    },

    clickList(index: number) {
      if (this.isLoading || index === this.dataIndex) return
      if (!this.entries[index]) return toast(NO_DATA)
      this.silence()
      Object.assign(this, { dataIndex: index, audioIndex: 0, rateValue: 0, contentList: this.entries[index] })
      if (this.playing) this.playVoice(0)
    },

    playVoice(position: number) {
      if (!this.entry) return toast(NO_DATA)
      const clip = this.clips[position]
      if (!clip) return toast('音频路径不能为空')
      clock.clearTimeout(this.timer)
      Object.assign(this, { audioIndex: position, playing: true, isStalled: false })
      const link = this.getLinkSrc(clip.url)
      // The player only starts by itself if its source changes.
      if (link === this.src) this.player()?.play()
      else this.src = link
    },

    audioEnd() {
      if (this.playing && this.entry) this.timer = clock.setTimeout(this.playNext, PAUSE_BETWEEN_CLIPS)
    },

    audioError({ detail }: { detail: PlayerError }) {
      if (!this.playing) return
      Object.assign(this, { playing: false, isStalled: true })
      toast(`音频${detail.errMsg}`)
    },

    audioStart() {
      if (this.isStalled) Object.assign(this, { playing: true, isStalled: false })
    },

    playNext() {
      if (this.audioIndex + 1 < this.clips.length) return this.playVoice(this.audioIndex + 1)
      if (this.dataIndex + 1 < this.entries.length) return this.clickList(this.dataIndex + 1)
      if (this.mode === 'loop') this.replay()
      else this.nextBook()
    },

    nextBook() {
      const titleIndex = this.titleList.findIndex(({ title_id }) => sameId(title_id, this.id))
      this.clickTitleList(this.titleList[(titleIndex + 1) % this.titleList.length], true)
    },

    play() {
      if (this.playing) this.stop()
      else this.playVoice(this.audioIndex)
    },

    stop() {
      this.silence()
      this.playing = false
    },

    silence() {
      this.isStalled = false
      clock.clearTimeout(this.timer)
      this.player()?.pause()
    },

    replay() {
      if (!this.entries.length) return toast(NO_DATA)
      this.dataIndex = -1
      this.clickList(0)
    },

    changeMode() {
      this.mode = this.mode === 'loop' ? 'seq' : 'loop'
    },
  },
})

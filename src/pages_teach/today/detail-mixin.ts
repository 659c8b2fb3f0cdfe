import { defineComponent } from 'vue'
import type { Choice } from '@/common/choices'
import { isAuthor } from '@/common/editing'
import { reportFailure } from '@/common/failure'
import { openFile } from '@/common/files'
import { events } from '@/runtime/events'
import { cleanTypes, openWithTypes, type Topic } from './topic'

declare module '@/runtime/events' {
  interface GlobalEvents {
    /** Emitted when a topic was edited from its own page. */
    refreshToday: [isChanged: boolean]
  }
}

/** Loads and edits a topic, for both pages that show one. */
export const detailMixin = defineComponent({
  data: () => ({
    id: '',
    mid: '',
    current: 0,
    todayInfo: undefined as Topic | undefined,
    typeArr: [] as Choice[],
    editFinish: false,
    hasFailed: false,
  }),
  computed: {
    isMine(): boolean {
      return isAuthor({ mid: this.mid })
    },
  },
  onLoad({ id = '', mid = '' }) {
    Object.assign(this, { id, mid })
    void this.getToday()
  },
  onReady() {
    this.eventChannel.on('todayTypes', (types: Choice[]) => (this.typeArr = cleanTypes(types)))
  },
  onUnload() {
    if (this.editFinish) events.emit('refreshToday', true)
  },
  methods: {
    openFile,

    async getToday() {
      this.inited = false
      const reply = await this.$fn.api.getTodayView<Topic>({ id: this.id })
      this.inited = true
      this.hasFailed = reportFailure(reply)
      if (this.hasFailed || !reply.data) return
      this.todayInfo = reply.data
      if (reply.data.title) this.$page.title = reply.data.title
    },

    edit() {
      const updateTodayData = () => {
        this.editFinish = true
        void this.getToday()
      }
      openWithTypes('add', { id: this.id, route: 'detail' }, this.typeArr, { updateTodayData })
    },
  },
})

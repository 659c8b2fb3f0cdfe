/*
 * Keeps the state of a topic page. The query's id and mid are stored before the first load,
 * because the request and the authorship check read them. Types arrive through the event channel
 * and are handed on to the edit page, along with a callback that reloads the topic and marks it as
 * changed.
 */
import { defineComponent } from 'vue'
import type { Choice } from '@/common/choices'
import { isAuthor } from '@/common/editing'
import { openFile } from '@/common/files'
import { readRecord } from '@/common/stored-record'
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
  // Emitting on leaving, not after each edit, gives one event for several edits and none if
  // nothing was edited.
  onUnload() {
    if (this.editFinish) events.emit('refreshToday', true)
  },
  methods: {
    openFile,

    getToday() {
      return readRecord(this, this.$fn.api.getTodayView<Topic>({ id: this.id }), (topic) => {
        this.todayInfo = topic
        if (topic.title) this.$page.title = topic.title
      })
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

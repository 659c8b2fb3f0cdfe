import { defineComponent } from 'vue'
import { reportFailure } from '@/common/failure'
import { latestOnly } from '@/common/latest'
import { sameId } from '@/common/list'
import { currentMember } from '@/lib/http'
import { toText } from '@/lib/utils'
import type { Entry } from '../entry'
import { playReporter, type Target } from '../reactions'
import type { ListedTitle, TitleRecord } from './library'

/** Shared by the pages of library titles: the title, its current entry, and the module's other titles. */
export const titleMixin = defineComponent({
  data: () => ({
    id: '',
    dataList: {} as TitleRecord,
    dataIndex: -1,
    titleList: [] as ListedTitle[],
    rateValue: 0,
    latest: latestOnly(),
    hasFailed: false,
    reportPlay: playReporter(),
  }),
  computed: {
    target(): Target {
      const memcode = currentMember() || toText(this.vuex_classes.uniquecode)
      return { kind: 'title', record: this.dataList, params: { title_id: this.id, memcode } }
    },
    entries(): Entry[] {
      return this.dataList.list ?? []
    },
    entry(): Entry | undefined {
      return this.entries[this.dataIndex]
    },
  },
  onLoad({ id = '', module_name }) {
    this.id = id
    if (module_name) this.$page.title = module_name
    void this.getViewData()
  },
  onReady() {
    this.eventChannel.on('titleList', (titles?: ListedTitle[]) => {
      this.titleList = titles ?? []
    })
  },
  methods: {
    async getViewData() {
      Object.assign(this, { dataList: {}, hasFailed: false })
      this.clickList(0)
      const reply = await this.latest(this.$fn.api.getSchoolOutView<TitleRecord>(this.target.params))
      if (!reply) return
      this.hasFailed = reportFailure(reply)
      if (!this.hasFailed && reply.data) this.dataList = reply.data
    },

    clickTitleList({ title_id }: ListedTitle) {
      this.rateValue = 0
      // If loading the title has failed, try again.
      if (sameId(title_id, this.id) && !this.$fn.empty(this.dataList)) return
      this.id = toText(title_id)
      void this.getViewData()
    },

    clickList(index: number) {
      this.rateValue = 0
      this.dataIndex = index
    },

    addPlay() {
      void this.reportPlay(this.target)
    },
  },
})

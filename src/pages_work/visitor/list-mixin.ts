import { defineComponent } from 'vue'
import { listReply } from '@/common/list'
import { linkedTab, refreshOnNotice } from '@/common/notices'
import type { VisitList } from './lists'
import { toRow, type VisitRow } from './record'

/** Shared by the lists of hosts and visitors: tabs, search, links from messages, and notices from the service. */
export const visitListMixin = defineComponent({
  data: () => ({
    dataList: [] as VisitRow[],
    navIndex: 0,
    badge: 0,
    searchValue: '',
    msgid: '',
    /** The id of the row whose details are shown. */
    unfolded: '',
  }),
  events: {
    'server-message'(notice) {
      if (notice?.type === 'visit' && !this.$fn.empty(notice.total)) refreshOnNotice(this)
    },
  },
  onLoad({ msgid = '' }) {
    this.msgid = msgid
  },
  methods: {
    async loadVisits(
      fields: { page: number; limit: number },
      badge: 'receptno' | 'visitno',
      goneText: string,
    ) {
      const { msgid } = this
      const query = { ...fields, ...(fields.page === 1 && { refresh: 1 }), ...(msgid && { msgid }) }
      const data = await listReply(this, this.$fn.api.getVisitIndex<VisitList>(query))
      if (!data) return
      if (msgid) this.navIndex = linkedTab(data, goneText) ?? this.navIndex
      this.badge = Number(data[badge]) || 0
      this.inited = true
      this.completeData((data.rows ?? []).map(toRow), data.total)
    },

    selectTab(index: number) {
      this.navIndex = index
      if (this.inited) this.msgid = ''
      this.restart()
    },

    restart() {
      this.unfolded = ''
      this.reloadList()
    },
  },
})

import { defineComponent } from 'vue'
import { confirm } from '@/common/dialogs'
import { state, type Open } from '@/store'

export const pageFields = (page: number, limit: number): Open => ({
  page,
  limit,
  ...(page === 1 && { refresh: 1 }),
})

export function memberFields(): Open {
  const { userInfo, school } = state.vuex_user
  return { schoolid: school?.id, memid: userInfo?.mem_id, memcode: userInfo?.uniquecode }
}

/** A list with a `FilterBar`. Pages with something other than a paged list override `getData`. */
export const searchMixin = defineComponent({
  data: () => ({
    /** The position of the open or highlighted row. */
    dataIndex: -1,
    /** The text in the search bar. A long press on a title may put that there, before it is searched for. */
    searchText: '',
    searchValue: '',
    searchFlag: false,
  }),
  methods: {
    getData() {
      this.reloadList()
    },

    search(text: string) {
      this.searchValue = text
      this.getData()
    },

    cancel() {
      this.searchFlag = false
      if (this.searchValue) this.search('')
    },

    async longCopy(title = '') {
      if (this.searchFlag && (await confirm('搜索本标题吗？'))) this.searchText = title
    },
  },
})

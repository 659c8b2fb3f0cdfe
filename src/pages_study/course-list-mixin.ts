import { defineComponent } from 'vue'
import { schoolYears } from '@/common/choices'
import { listReply } from '@/common/list'
import type { Open } from '@/store'
import type { CourseList, CourseRow } from './course-row'
import { chosenFields, filtertext, startFilter, type Filter } from './filter'

/** Search, filter and requests of the course lists. A page that shows something else overrides `getData`. */
export const courseListMixin = defineComponent({
  data: () => ({
    limit: 15,
    dataList: [] as CourseRow[],
    /** The open or highlighted row. */
    dataIndex: -1,
    /** What the bar shows; a long press may put a title there before it is searched for. */
    searchText: '',
    searchValue: '',
    searchFlag: false,
    yearArr: schoolYears().map(({ text }) => text),
    applied: undefined as Filter | undefined,
  }),
  computed: {
    filter(): Filter {
      return this.applied ?? startFilter(this.isGuest ? this.$page.options : undefined)
    },
    filtertext(): string {
      return filtertext(this.filter)
    },
  },
  watch: {
    // The dictionaries and the current class may arrive after the page has opened.
    filtertext() {
      if (!this.applied) this.getData()
    },
  },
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

    confirm(filter: Filter) {
      this.applied = filter
      this.getData()
    },

    listFields(page: number, limit: number): Open {
      const fields = { page, limit, plan_name: this.searchValue, ...chosenFields(this.filter) }
      return page === 1 ? { ...fields, refresh: 1 } : fields
    },

    /** Lessons with their teachers' versions: `share` 1 the school's own, 2 those shared among schools. */
    async getGroups(share: 1 | 2, fields: Open): Promise<CourseList | undefined> {
      if (!this.isLogin) return void this.completeData([])
      const { userInfo, school } = this.vuex_user
      const member = { schoolid: school?.id, memid: userInfo?.mem_id, memcode: userInfo?.uniquecode }
      const request = this.$fn.api.getSchoolInList<CourseList>({ year: 'all', ...fields, ...member, share })
      const data = await listReply(this, request)
      if (!data) return undefined
      this.dataIndex = -1
      if (data.yearArr?.length) this.takeYears(data.yearArr)
      return data
    },

    takeYears(years: string[]) {
      this.yearArr = years
      if (this.applied && !years.includes(this.applied.year)) this.applied = { ...this.applied, year: '' }
    },
  },
})

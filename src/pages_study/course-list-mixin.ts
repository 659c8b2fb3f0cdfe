import { defineComponent } from 'vue'
import { currentClass } from '@/app/membership'
import { schoolYears } from '@/common/choices'
import { listReply } from '@/common/list'
import { empty } from '@/lib/utils'
import type { Open } from '@/store'
import type { CourseList, CourseRow } from './course-row'
import { chosenFields, filtertext, gradeNamed, startFilter, type Filter } from './filter'
import { memberFields, pageFields, searchMixin } from './search-mixin'

/** The filter and requests of course lists. */
export const courseListMixin = defineComponent({
  mixins: [searchMixin],
  data: () => ({
    dataList: [] as CourseRow[],
    yearArr: schoolYears().map(({ text }) => text),
    applied: undefined as Filter | undefined,
    /** The grade with which people without a class start: that of the school's latest lesson, once it is loaded. */
    newestGrade: undefined as string | undefined,
  }),
  computed: {
    filter(): Filter {
      return this.applied ?? startFilter(this.isGuest ? this.$page.options : undefined, this.newestGrade)
    },
    filtertext(): string {
      return filtertext(this.filter)
    },
  },
  watch: {
    // The dictionaries and the class may be loaded after the page.
    filtertext() {
      if (!this.applied) this.getData()
    },
  },
  methods: {
    confirm(filter: Filter) {
      this.applied = filter
      this.getData()
    },

    /** Returns false if the list is about to be reloaded, since the filter has just got its grade. */
    async hasStart(): Promise<boolean> {
      const isKnown = this.applied || this.newestGrade !== undefined || !empty(currentClass())
      if (isKnown || this.isGuest || !this.isLogin) return true
      const newest = { ...pageFields(1, 1), ...memberFields(), share: 1, year: 'all' }
      const data = await listReply(this, this.$fn.api.getSchoolInList<CourseList>(newest))
      if (!data) return false
      this.newestGrade = gradeNamed(data.rows?.[0]?.grade_name)
      if (!this.newestGrade) return true
      await this.$nextTick()
      return false
    },

    listFields(page: number, limit: number): Open {
      return { ...pageFields(page, limit), plan_name: this.searchValue, ...chosenFields(this.filter) }
    },

    /**
     * Loads lessons with the versions of their teachers. `share` is 1 for the own school, 2 for lessons shared by
     * schools.
     */
    async getGroups(share: 1 | 2, fields: Open): Promise<CourseList | undefined> {
      if (!this.isLogin) return void this.completeData([])
      const request = this.$fn.api.getSchoolInList<CourseList>({
        year: 'all',
        ...fields,
        ...memberFields(),
        share,
      })
      const data = await listReply(this, request)
      if (!data) return undefined
      // Further pages are only added below the open row.
      if (fields.page === 1) this.dataIndex = -1
      if (data.yearArr?.length) this.takeYears(data.yearArr)
      return data
    },

    takeYears(years: string[]) {
      this.yearArr = years
      if (this.applied && !years.includes(this.applied.year)) this.applied = { ...this.applied, year: '' }
    },
  },
})

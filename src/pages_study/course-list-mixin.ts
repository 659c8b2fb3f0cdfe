import { defineComponent } from 'vue'
import { currentClass } from '@/app/membership'
import { schoolYears } from '@/common/choices'
import { listReply } from '@/common/list'
import { empty } from '@/lib/utils'
import type { Open } from '@/store'
import type { CourseList, CourseRow } from './course-row'
import { chosenFields, filtertext, gradeNamed, startFilter, type Filter } from './filter'
import { memberFields, pageFields, searchMixin } from './search-mixin'

/** Filter and requests of the course lists. */
export const courseListMixin = defineComponent({
  mixins: [searchMixin],
  data: () => ({
    dataList: [] as CourseRow[],
    yearArr: schoolYears().map(({ text }) => text),
    applied: undefined as Filter | undefined,
    /** Where somebody without a class starts: the grade of the school's newest lesson, once it is known. */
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
    // The dictionaries and the current class may arrive after the page has opened.
    filtertext() {
      if (!this.applied) this.getData()
    },
  },
  methods: {
    confirm(filter: Filter) {
      this.applied = filter
      this.getData()
    },

    /** False when the list loads anew, because the filter has just got its grade. */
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

    /** Lessons with their teachers' versions: `share` 1 the school's own, 2 those shared among schools. */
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

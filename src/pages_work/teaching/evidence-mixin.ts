/** Shared by the pages of projects and items: filter, rule, teachers, and the menu of records. */
import { defineComponent } from 'vue'
import { choose, confirm } from '@/common/dialogs'
import { filterFor, startingFilter, teachingGroups } from '@/common/evaluation/filter'
import type { EvaluateResource } from '@/common/evaluation/records'
import { remove } from '@/common/evaluation/removal'
import { ruleMixin, type RuleQuery } from '@/common/evaluation/rule-mixin'
import {
  evaluatorBySide,
  hasUnit,
  isBureauSide,
  NO_SCHOOL,
  sideMixin,
  unitFields,
} from '@/common/evaluation/side'
import { reportFailure } from '@/common/failure'
import { latestOnly } from '@/common/latest'
import { replaceRow } from '@/common/list'
import { formOf, PREPARATION, type Teacher } from './teaching'

export const evidenceMixin = defineComponent({
  mixins: [sideMixin, ruleMixin],
  data: () => ({
    navTitle: '',
    /** The id of the project, sub-project or item that is shown. */
    evaluate: '',
    school_id: NO_SCHOOL,
    filter: startingFilter(),
    searchValue: '',
    searchFlag: false,
    dataList: [] as EvaluateResource[],
    teachList: [] as Teacher[],
    initTeach: false,
    teachFailed: false,
    latestTeachers: latestOnly(),
  }),
  computed: {
    isBureauSide,
    teachingGroups,
    ruleQuery(): RuleQuery {
      return { school_id: evaluatorBySide(), evaluate: this.evaluate }
    },
    /** The query for the member's own records. */
    recordQuery(): object {
      const { year, semester } = this.filter
      const own = { ...unitFields(this.school_id), mem_id: this.vuex_user.userInfo?.mem_id }
      return { ...own, evaluate: this.evaluate, year, ...(semester !== undefined && { semester }) }
    },
    teachers(): Teacher[] {
      return this.teachList.filter(({ memname }) => memname?.includes(this.searchValue))
    },
  },
  onLoad({ title = '', evaluate, pid = '', school_id }) {
    this.navTitle = this.$page.title = title
    this.evaluate = evaluate || pid
    this.school_id = school_id || NO_SCHOOL
  },
  methods: {
    async getTeachList() {
      if (!hasUnit()) return
      this.initTeach = false
      this.teachList = []
      const query = { ...unitFields(this.school_id), evaluate: this.evaluate, ...this.filter }
      const reply = await this.latestTeachers(this.$fn.api.evaluateResourceteachList<Teacher[]>(query))
      if (!reply) return
      this.initTeach = true
      this.teachFailed = reportFailure(reply)
      if (!this.teachFailed) this.teachList = reply.data ?? []
    },

    goTeacher({ mem_id, memname: name }: Teacher) {
      const { navTitle: title, school_id, evaluate } = this
      const { subject_id, grade_id } = this.filter
      const query = {
        title,
        name,
        mem_id,
        school_id,
        evaluate,
        ...(subject_id && { subject_id }),
        ...(grade_id && { grade_id }),
      }
      this.go(title === PREPARATION ? 'detail' : 'menuList', { query })
    },

    /** Opens the form for a new record. The page receives the result in its `answers`. */
    upload() {
      const { evaluate, navTitle } = this
      this.go(formOf(navTitle), { query: { evaluate, navTitle } })
    },

    /**
     * Shows a saved record in the list, and adapts the filter to it, as it may belong to another year. Call it before
     * reloading the list: until that is done, the record may be opened again.
     */
    followRecord(record: EvaluateResource) {
      replaceRow(this.dataList, record)
      this.filter = filterFor(this.filter, record)
    },

    /** Opens the menu of a record. Deleting is done here; editing is left to the page. */
    async recordMenu({ id }: EvaluateResource, isEditable: boolean): Promise<'deleted' | 'edit' | undefined> {
      const index = await choose(isEditable ? ['删除', '修改'] : ['删除'])
      if (index === 1) return 'edit'
      if (index !== 0 || !(await confirm('确认删除'))) return undefined
      return (await remove(this, { id }, () => this.$fn.api.evaluateResourceDel({ ids: id })))
        ? 'deleted'
        : undefined
    },

    editRecord(form: string, row: EvaluateResource, query: object) {
      this.go(form, {
        query: { id: row.id, navTitle: this.navTitle, ...query },
        success: ({ eventChannel }) => eventChannel.emit('itemData', row),
      })
    },
  },
})

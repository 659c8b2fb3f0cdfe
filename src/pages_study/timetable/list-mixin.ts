import { defineComponent } from 'vue'
import { ownGrades, textOf } from '@/common/choices'
import { confirm } from '@/common/dialogs'
import { reportFailure } from '@/common/failure'
import { latestOnly } from '@/common/latest'
import { removeRow, replaceRow, sameId } from '@/common/list'
import { act, inRow } from '@/common/sending'
import { isMissing, type Paged } from '@/lib/http'
import type { Loose, Open } from '@/store'
import { classArr, getSelf, memAll } from './choices'
import { ACTS, getDataitem, type Act, type Timetable, type TimetableReply } from './record'
import { rowsIn } from '@/common/stored'

const RELOAD_DELAY = 100
/** How many timetables to load besides the current ones. */
const FURTHER_TIMETABLES = 20

const holds = (records: TimetableReply[], id: unknown) => records.some((record) => sameId(record.id, id))

/** The member's timetables, the selected one, and opening their settings. */
export const listMixin = defineComponent({
  data: () => ({
    records: [] as TimetableReply[],
    /** The ids of the current timetables. */
    activeid: [] as (Loose | undefined)[],
    dataId: 0 as Loose | undefined,
    latestList: latestOnly(),
    /** Whether not even the first load was successful. */
    hasFailed: false,
  }),
  computed: {
    memAll,
    /** The timetables with their titles. These are computed, since the contact book may be loaded later. */
    dataList(): Timetable[] {
      const [classes, grades] = [classArr(), ownGrades()]
      return this.records.map((record) => ({
        ...getDataitem(record, classes, grades),
        memname: textOf(this.memAll, record.memid) || record.memname,
      }))
    },
    dataitem(): Timetable | undefined {
      const wanted = this.dataId || this.activeid[0]
      return this.dataList.find(({ id }) => sameId(id, wanted)) ?? this.dataList[this.dataList.length - 1]
    },
  },
  watch: {
    // After the socket has reconnected, notices may have been missed.
    'vuex_user.clientid'(clientid: string) {
      if (clientid) void this.loadActive()
    },
  },
  answers: {
    addTimetable(saved: TimetableReply) {
      this.takeSaved(saved, true)
    },
    copyTimetable(saved: TimetableReply) {
      this.takeSaved(saved, true)
    },
    updateTimetable(saved: TimetableReply) {
      this.takeSaved(saved, false)
    },
  },
  methods: {
    isActive({ id }: TimetableReply): boolean {
      return this.activeid.some((active) => sameId(active, id))
    },

    memberFields(): Open {
      const { mem_id: memid, school_id } = this.vuex_user.userInfo ?? {}
      return { memid, school_id }
    },

    /** The data of a reply; null if the request has failed, or was refused, as where there is no timetable yet. */
    async getTimetableView<Data>(options: Open): Promise<Data | null> {
      if (!this.isLogin) return null
      const reply = await this.$fn.api.timetableView<Data>({
        ...options,
        ...this.memberFields(),
        dataid: this.dataId || 0,
      })
      if (this.$.isUnmounted) return null
      const hasFailed = reportFailure(reply)
      this.inited ||= !hasFailed || isMissing(reply)
      return hasFailed ? null : (reply.data ?? null)
    },

    async loadActive() {
      this.hasFailed = false
      const records = await this.latestList(this.getTimetableView<TimetableReply[]>({ id: 'active' }))
      if (records === undefined) return
      this.hasFailed = !this.inited
      if (!records?.length) return
      // If the reply contains names, it is the complete list.
      if (records[0].classname || records[0].memname) this.records = records
      else if (!(await this.getTimetableIndex(records))) return
      if (!holds(this.records, this.dataId)) this.dataId = records[0].id
    },

    /**
     * Stores the current timetables, and loads the member's others. Returns false if another load has started
     * meanwhile.
     */
    async getTimetableIndex(active: TimetableReply[]): Promise<boolean> {
      this.activeid = active.map(({ id }) => id)
      // Keep the selected timetable, or the member would lose the periods selected in it.
      const shown = this.records.filter((record) => sameId(record.id, this.dataId) && !this.isActive(record))
      this.records = [...active, ...shown]
      const { dataId: dataid = 0 } = this
      for (let page = 1, received = 0; ; page += 1) {
        const query = {
          ...this.memberFields(),
          id: this.activeid.join(),
          page,
          limit: FURTHER_TIMETABLES,
          dataid,
        }
        const reply = await this.latestList(
          this.$fn.api.timetableIndex<Partial<Paged<TimetableReply>>>(query),
        )
        if (!reply) return false
        if (reportFailure(reply)) return true
        const held = page === 1 ? this.records.filter(this.isActive) : this.records
        const rows = rowsIn(reply.data?.rows)
        const fresh = rows.filter(({ id }) => !holds(held, id))
        this.records = [...held, ...fresh]
        received += rows.length
        // Some services send fewer rows on a page than they are asked for.
        if (received >= Number(reply.data?.total ?? 0) || !fresh.length) return true
      }
    },

    reloadSoon() {
      this.$later(() => void this.loadActive(), RELOAD_DELAY)
    },

    openSetting(act: Act, record?: Timetable) {
      const { given } = ACTS[act]
      this.go('setting', {
        query: { act },
        success: ({ eventChannel }) => given && eventChannel.emit(given, record),
      })
    },

    takeSaved(saved: TimetableReply | undefined, isNew: boolean) {
      if (!saved || this.$fn.empty(saved)) return
      const held = this.records.find(({ id }) => sameId(id, saved.id))
      if (held)
        replaceRow(this.records, Object.fromEntries(Object.entries(saved).filter(([field]) => field in held)))
      else if (isNew) this.records.push(saved)
      this.dataId = saved.id
      this.reloadSoon()
    },

    clickEdit(record: Timetable) {
      if (!this.isLogin) return this.$fn.toast('请先登录')
      if (!getSelf(record)) return this.$fn.toast('发布者方可编辑')
      this.openSetting('update', record)
    },

    async clickDel(record: Timetable) {
      if (!this.isLogin) return this.$fn.toast('请先登录')
      if (!getSelf(record) || !(await confirm('确认删除吗？'))) return
      const request = () => this.$fn.api.timetableDelete({ ids: record.id, ...this.memberFields() })
      if (!(await act(inRow(this, record), request, { needsData: true }))) return
      removeRow(this.records, record.id)
      this.dataId = this.records[0]?.id ?? 0
      this.reloadSoon()
    },
  },
})

import { defineComponent } from 'vue'
import { recentRecord, type Arrival } from '@/common/arrival'
import { confirm } from '@/common/dialogs'
import { openFile } from '@/common/files'
import { sameId } from '@/common/list'
import { mergedFiles } from '@/common/merge'
import { canSend } from '@/common/sending'
import { rowsIn } from '@/common/stored'
import type { AttachItem } from '@/kit/attach/item'
import type { Row } from '@/lib/utils'
import type { Loose } from '@/store'
import { ownLeaves, type FieldsOf } from './newest'
import { getItemData, LEAVE_CLASSES, STAFF_LEAVE, type LeaveClass, type LeaveRecord } from './record'

export const SENDING = { btnText: '正在提交...', busy: '请不要频繁操作' }

/** What the forms for a leave and for its extension share. */
export const formMixin = defineComponent({
  data: () => ({
    action: 'add' as 'add' | 'update',
    leaveclass: STAFF_LEAVE as LeaveClass,
    annexList: [] as AttachItem[],
    /** The stored files that `annexList` started with. */
    openedAnnex: [] as AttachItem[],
  }),
  computed: {
    isNew(): boolean {
      return this.action === 'add'
    },
    isStaffLeave(): boolean {
      return this.leaveclass === STAFF_LEAVE
    },
  },
  methods: {
    openFile,

    setTitle(kind: '请假' | '续假') {
      this.$page.title = LEAVE_CLASSES[this.leaveclass].label + kind + (this.isNew ? '' : '[修改]')
    },

    /** Whether the form may be sent: nothing is under way, the user confirms, and no rule is broken. */
    async maySubmit(): Promise<boolean> {
      if (!canSend(this, SENDING)) return false
      return (await confirm('确认提交')) && Boolean(await this.validateForm())
    },

    /** What was typed onto an older list of files is laid over the leave's present one. */
    renewAnnex(annex: AttachItem[]) {
      this.annexList = mergedFiles(annex, this.openedAnnex, this.annexList)
      this.openedAnnex = [...annex]
    },

    /** Finds a new leave of that person whose answer was lost. */
    newLeave(memcode: unknown, isSame: (leave: LeaveRecord) => boolean): Arrival<LeaveRecord> {
      return recentRecord({
        list: () => ownLeaves(this.leaveclass),
        time: ({ create_time }) => create_time,
        isOwn: (leave) => leave.memcode === memcode,
        isSame,
      })
    },

    /** Finds a change whose answer was lost: made again, it might be refused because the approval has begun. */
    changedLeave(
      id: Loose | undefined,
      fieldsOf: FieldsOf,
      holds: (leave: LeaveRecord, sent: Row) => boolean,
    ): Arrival<LeaveRecord> {
      return async () => {
        const { data } = await ownLeaves(this.leaveclass)
        const leave = rowsIn(data?.rows).find((row) => sameId(row.id, id))
        const fields = leave && fieldsOf(getItemData(leave))
        return typeof fields === 'object' && holds(leave!, fields) ? { status: 200, data: leave } : undefined
      }
    },
  },
})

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

/** Shared by the forms for a leave and for its extension. */
export const formMixin = defineComponent({
  data: () => ({
    action: 'add' as 'add' | 'update',
    leaveclass: STAFF_LEAVE as LeaveClass,
    annexList: [] as AttachItem[],
    /** The stored files, with which `annexList` began. */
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

    /** Whether the form can be sent: no request is running, the user confirms, and all fields are valid. */
    async maySubmit(): Promise<boolean> {
      if (!canSend(this, SENDING)) return false
      return (await confirm('确认提交')) && Boolean(await this.validateForm())
    },

    /** Applies unsent changes of the list of files to its current version. */
    renewAnnex(annex: AttachItem[]) {
      this.annexList = mergedFiles(annex, this.openedAnnex, this.annexList)
      this.openedAnnex = [...annex]
    },

    /** For a new leave whose reply got lost: finds out whether it was stored. */
    newLeave(memcode: unknown, isSame: (leave: LeaveRecord) => boolean): Arrival<LeaveRecord> {
      return recentRecord({
        list: () => ownLeaves(this.leaveclass),
        time: ({ create_time }) => create_time,
        isOwn: (leave) => leave.memcode === memcode,
        isSame,
      })
    },

    /** The same for a change. If it were sent again, it might be refused, as the approval may have begun. */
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

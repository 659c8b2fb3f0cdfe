import { defineComponent } from 'vue'
import { NEWEST, recentRecord, type Arrival } from '@/common/arrival'
import { confirm } from '@/common/dialogs'
import { openFile } from '@/common/files'
import { sameId } from '@/common/list'
import { canSend } from '@/common/sending'
import { rowsIn } from '@/common/stored'
import type { AttachItem } from '@/kit/attach/item'
import type { Paged, Reply } from '@/lib/http'
import type { Loose } from '@/store'
import { LEAVE_CLASSES, STAFF_LEAVE, STATUS, type LeaveClass, type LeaveRecord } from './record'

export const SENDING = { btnText: '正在提交...', busy: '请不要频繁操作' }

const OPEN_OR_APPROVED = [STATUS.pending, STATUS.running, STATUS.approved].join()

/** What the forms for a leave and for its extension share. */
export const formMixin = defineComponent({
  data: () => ({
    action: 'add' as 'add' | 'update',
    leaveclass: STAFF_LEAVE as LeaveClass,
    annexList: [] as AttachItem[],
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

    ownLeaves(): Promise<Reply<Paged<LeaveRecord>>> {
      return this.$fn.api.leaveIndex({
        ...NEWEST,
        flag: 'leave',
        leaveclass: this.leaveclass,
        status: OPEN_OR_APPROVED,
        memcode: this.vuex_user.userInfo?.uniquecode,
        cachetime: 0,
      })
    },

    /** Finds a new leave of that person whose answer was lost. */
    newLeave(memcode: unknown, isSame: (leave: LeaveRecord) => boolean): Arrival<LeaveRecord> {
      return recentRecord({
        list: this.ownLeaves,
        time: ({ create_time }) => create_time,
        isOwn: (leave) => leave.memcode === memcode,
        isSame,
      })
    },

    /** Finds a change whose answer was lost: made again, it might be refused because the approval has begun. */
    changedLeave(id: Loose | undefined, isSame: (leave: LeaveRecord) => boolean): Arrival<LeaveRecord> {
      return async () => {
        const { data } = await this.ownLeaves()
        const leave = rowsIn(data?.rows).find((row) => sameId(row.id, id) && isSame(row))
        return leave && { status: 200, data: leave }
      }
    },
  },
})

import { defineComponent } from 'vue'
import { confirm } from '@/common/dialogs'
import { openFile } from '@/common/files'
import { canSend, sending } from '@/common/sending'
import type { AttachItem } from '@/kit/attach/item'
import { succeeded, type Reply } from '@/lib/http'
import { LEAVE_CLASSES, STAFF_LEAVE, type LeaveClass } from './record'

const SENDING = { btnText: '正在提交...', busy: '请不要频繁操作' }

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

    /** The reply when it was a success; the form then stays locked. A refusal is shown. */
    async send(request: () => Promise<Reply>): Promise<Reply | undefined> {
      const reply = await sending(this, request, SENDING)
      if (!reply || (succeeded(reply) && !this.$fn.empty(reply.data))) return reply
      this.isSending = false
      this.$fn.toast(reply.msg)
      return undefined
    },
  },
})

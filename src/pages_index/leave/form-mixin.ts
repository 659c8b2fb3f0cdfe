import { defineComponent } from 'vue'
import { confirm } from '@/common/dialogs'
import { openFile } from '@/common/files'
import { saveForm } from '@/common/forms/form'
import { looksSame } from '@/common/forms/merge'
import { canSend } from '@/common/sending'
import type { AttachItem } from '@/kit/attach/item'
import type { Reply } from '@/lib/http'
import type { PageEvent } from '@/runtime/pages/types'
import { LEAVE_CLASSES, STAFF_LEAVE, type LeaveClass, type LeaveRecord, type LeaveRow } from './record'

const SENDING = { btnText: '正在提交...', busy: '请不要频繁操作' }

interface Saving {
  noticeTime?: number
  /** What the question before it names. */
  details?: string
}

/** Shared by the forms for a leave and for its extension. */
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

    async save(event: PageEvent, notice: string, { noticeTime, details }: Saving = {}) {
      if (!canSend(this, SENDING) || !(await confirm('确认提交', details))) return
      await saveForm(this, { ...SENDING, needsData: true, event, notice, noticeTime })
    },
  },
})

interface Filled {
  formData: object
  annexList: AttachItem[]
}

/**
 * Sends a change, unless the leave already is as the form has it: an earlier request has arrived, and a second one might
 * be refused, as the approval may have begun.
 */
export async function changeLeave(
  leave: LeaveRow,
  [stored, form]: [Filled, Filled],
  send: () => Promise<Reply<LeaveRecord>>,
): Promise<Reply<LeaveRecord>> {
  const valuesOf = ({ formData, annexList }: Filled) => [
    formData,
    annexList.map(({ url, name }) => [url, name]),
  ]
  return looksSame(valuesOf(stored), valuesOf(form)) ? { status: 200, data: leave } : send()
}

/** What the two evidence forms share. The page fills `formData` when a record comes on `itemData`. */
import { defineComponent } from 'vue'
import { getAttachList } from '@/common/attachments'
import { ownGrades, ownSubjects } from '@/common/choices'
import { isDone, WAITING } from '@/common/editing'
import { attachField, currentTerm, semesterList, type EvaluateResource } from '@/common/evaluation/records'
import { hasUnit, ownerFields } from '@/common/evaluation/side'
import { canSend, closePage, sending } from '@/common/sending'
import type { AttachItem } from '@/kit/attach/item'
import { succeeded } from '@/lib/http'

export const formMixin = defineComponent({
  data: () => ({
    id: '',
    evaluate: undefined as string | undefined,
    formData: {} as EvaluateResource,
    attach: [] as AttachItem[],
    storedAttach: '',
    semesterArr: semesterList,
    /** The last update was refused. */
    hasFailed: false,
  }),
  computed: { ownGrades, ownSubjects },
  onLoad({ id = '', evaluate }) {
    this.id = id
    this.evaluate = evaluate
    if (!id) this.formData = currentTerm()
  },
  methods: {
    onRecord(fill: (record: EvaluateResource) => void) {
      this.eventChannel.on('itemData', (record?: EvaluateResource) => {
        if (!record || this.$fn.empty(record)) return
        this.storedAttach = record.attach ?? ''
        this.attach = getAttachList(this.storedAttach)
        fill(record)
      })
    },

    async submit() {
      if (!(await this.validateForm()) || !canSend(this, WAITING) || !hasUnit()) return
      const { id, evaluate } = this
      const record = {
        ...this.formData,
        ...ownerFields(),
        evaluate,
        ...attachField(this.attach, this.storedAttach),
        ...(id && { id }),
      }
      const request = () => this.$fn.api[id ? 'evaluateResourceUpdate' : 'evaluateResourceAdd'](record)
      const reply = await sending(this, request, { ...WAITING, loading: '提交中...' })
      if (!reply) return
      // An add that is answered without an id made nothing.
      const isSaved = id ? succeeded(reply) : isDone(reply)
      if (!id || !isSaved) this.$fn.toast(reply.msg)
      if (isDone(reply)) this.eventChannel.emit(id ? 'updateData' : 'addData', record)
      if (isSaved) return closePage(this)
      this.isSending = false
      this.hasFailed = Boolean(id)
    },
  },
})

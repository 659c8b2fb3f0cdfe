/** What the two evidence forms share. They call `openForm` when they are ready. */
import { defineComponent } from 'vue'
import { NEWEST, recentRecord } from '@/common/arrival'
import { getAttachList } from '@/common/attachments'
import { ownGrades, ownSubjects } from '@/common/choices'
import { WAITING } from '@/common/editing'
import {
  attachField,
  currentTerm,
  isSameRecord,
  semesterList,
  type EvaluateResource,
} from '@/common/evaluation/records'
import { hasUnit, NO_SCHOOL, ownerFields, sideMixin, unitFields } from '@/common/evaluation/side'
import { canSend, saveRecord } from '@/common/sending'
import { takeRecord } from '@/common/stored-record'
import { keepUnsent } from '@/common/unsent'
import type { AttachItem } from '@/kit/attach/item'
import type { Paged } from '@/lib/http'

export const formMixin = defineComponent({
  mixins: [sideMixin],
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
  },
  methods: {
    /** Starts empty, or with the record that the opener hands over; `started` follows what was typed before. */
    openForm(formOf: (record: EvaluateResource) => EvaluateResource, started?: () => void) {
      const fillIn = (form: EvaluateResource, attach = '') => {
        this.formData = form
        this.storedAttach = attach
        this.attach = getAttachList(attach)
        keepUnsent(this, ['formData', 'attach'], { about: [this.evaluate, this.id] })
        started?.()
      }
      if (!this.id) return fillIn(currentTerm())
      takeRecord<EvaluateResource>(this, 'itemData', (record) => fillIn(formOf(record), record.attach))
    },

    async submit() {
      if (!(await this.validateForm()) || !canSend(this, WAITING) || !hasUnit()) return
      const { id, evaluate } = this
      const { api } = this.$fn
      const record = {
        ...this.formData,
        ...ownerFields(),
        evaluate,
        ...attachField(this.attach, this.storedAttach),
        ...(id && { id }),
      }
      const options = { ...WAITING, loading: '提交中...', payload: () => record }
      if (id) {
        const request = () => api.evaluateResourceUpdate(record)
        await saveRecord(this, request, { ...options, event: 'updateData', isQuiet: true })
        this.hasFailed = !this.isSending
        return
      }
      const list = () => {
        const own = { ...unitFields(NO_SCHOOL), mem_id: record.mem_id, evaluate }
        return api.evaluateResourceIndex<Paged<EvaluateResource>>({ ...NEWEST, ...own })
      }
      await saveRecord(this, () => api.evaluateResourceAdd(record), {
        ...options,
        event: 'addData',
        arrived: recentRecord<EvaluateResource, unknown>(
          { list, time: ({ create_time }) => create_time, isSame: (stored) => isSameRecord(record, stored) },
          (stored) => stored.id,
        ),
      })
    },
  },
})

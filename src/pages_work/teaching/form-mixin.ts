/** Shared by both forms for evidence. They call `openForm` when they are ready. */
import { defineComponent } from 'vue'
import { NEWEST, recentRecord } from '@/common/arrival'
import { getAttachList } from '@/common/attachments'
import { ownGrades, ownSubjects, textOf } from '@/common/choices'
import { WAITING } from '@/common/editing'
import {
  attachField,
  currentTerm,
  isSameRecord,
  semesterList,
  WRITING_NAMES,
  type EvaluateResource,
} from '@/common/evaluation/records'
import { hasUnit, NO_SCHOOL, ownerFields, sideMixin, unitFields } from '@/common/evaluation/side'
import { readRow, type Newest } from '@/common/newest'
import { versionChoices } from '@/common/plan'
import { canSend, saveRecord } from '@/common/sending'
import { takeRecord } from '@/common/stored-record'
import { keepUnsent } from '@/common/unsent'
import type { AttachItem } from '@/kit/attach/item'
import type { Paged } from '@/lib/http'
import { empty } from '@/lib/utils'
import type { Loose } from '@/store'

const FIELD_NAMES = {
  'formData.title': WRITING_NAMES.title,
  'formData.content': WRITING_NAMES.content,
  attach: WRITING_NAMES.attach,
  'formData.year': '学年',
  'formData.semester': '学期',
  'formData.grade_id': '年级',
  'formData.subject_id': '学科',
  'formData.version_id': '版本',
  'formData.title_id': '章节',
}

const FIELD_TEXTS = {
  'formData.semester': (semester: Loose) => textOf(semesterList, semester),
  'formData.version_id': (version: Loose) => textOf(versionChoices(), version),
  'formData.title_id': (title: Loose) => (empty(title) ? '' : '一个章节'),
}

export const formMixin = defineComponent({
  mixins: [sideMixin],
  data: () => ({
    id: '',
    evaluate: undefined as string | undefined,
    formData: {} as EvaluateResource,
    attach: [] as AttachItem[],
    storedAttach: '',
    semesterArr: semesterList,
    newest: undefined as Newest | undefined,
    /** Whether the last update was refused. */
    hasFailed: false,
  }),
  computed: { ownGrades, ownSubjects },
  onLoad({ id = '', evaluate }) {
    this.id = id
    this.evaluate = evaluate
  },
  methods: {
    /** Fills the form: empty, or with the record from the opener. `started` is called after unsent text was restored. */
    openForm(formOf: (record: EvaluateResource) => EvaluateResource, started?: () => void) {
      const fillIn = (form: EvaluateResource, attach = '') => {
        this.formData = form
        this.storedAttach = attach
        this.attach = getAttachList(attach)
        keepUnsent(this, ['formData', 'attach'], {
          about: [this.evaluate, this.id],
          stored: Boolean(this.id),
        })
        started?.()
      }
      if (!this.id) return fillIn(currentTerm())
      const { id } = this
      const fieldsOf = (record: EvaluateResource) => ({
        formData: formOf(record),
        attach: getAttachList(record.attach),
      })
      this.newest = {
        read: () =>
          readRow(this.$fn.api.evaluateResourceView<EvaluateResource>({ id, refresh: 1 }), fieldsOf),
        names: FIELD_NAMES,
        texts: FIELD_TEXTS,
      }
      takeRecord<EvaluateResource>(this, 'itemData', (record) => fillIn(formOf(record), record.attach))
    },

    toRecord() {
      const { id, evaluate } = this
      return {
        ...this.formData,
        ...ownerFields(),
        evaluate,
        ...attachField(this.attach, this.storedAttach),
        ...(id && { id }),
      }
    },

    async submit() {
      if (!(await this.validateForm()) || !canSend(this, WAITING) || !hasUnit()) return
      const { id, evaluate, newest } = this
      const { api } = this.$fn
      const options = { ...WAITING, loading: '提交中...', payload: this.toRecord }
      if (id) {
        const request = () => api.evaluateResourceUpdate(this.toRecord())
        await saveRecord(this, request, { ...options, event: 'updateData', notice: '', newest })
        this.hasFailed = !this.isSending
        return
      }
      const record = this.toRecord()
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

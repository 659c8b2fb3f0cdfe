/** Shared by both forms for evidence. They call `open` when they are ready. */
import { defineComponent } from 'vue'
import { getAttachList } from '@/common/attachments'
import { ownGrades, ownSubjects, textOf } from '@/common/choices'
import { WAITING } from '@/common/editing'
import { attachField, currentTerm, semesterList, type EvaluateResource } from '@/common/evaluation/records'
import { hasUnit, NO_SCHOOL, ownerFields, sideMixin, unitFields } from '@/common/evaluation/side'
import { openForm, saveForm } from '@/common/forms/form'
import { convertReply, NEWEST } from '@/common/newest'
import { versionChoices } from '@/common/plan'
import { takeRecord } from '@/common/stored-record'
import type { AttachItem } from '@/kit/attach/item'
import type { Paged } from '@/lib/http'
import type { Loose } from '@/store'

export const formMixin = defineComponent({
  mixins: [sideMixin],
  data: () => ({
    formData: {} as EvaluateResource,
    attach: [] as AttachItem[],
    semesterArr: semesterList,
  }),
  computed: { ownGrades, ownSubjects },
  methods: {
    /** Fills the form: empty, or with the record from the opener. `opened` is called after unsent text was restored. */
    open(formOf: (record: EvaluateResource) => EvaluateResource, opened?: () => void) {
      const { id = '', evaluate } = this.$page.options
      const { api } = this.$fn
      const fillIn = (row?: EvaluateResource) => {
        // The record may be read with fewer fields than the list has.
        const read = () =>
          convertReply(api.evaluateResourceView<EvaluateResource>({ id, refresh: 1 }), (newest) => ({
            ...row,
            ...newest,
          }))
        openForm(this, {
          about: [evaluate, id],
          row,
          read: row && read,
          fields: (record: EvaluateResource = currentTerm()) => ({
            formData: formOf(record),
            attach: getAttachList(record.attach),
          }),
          record: ({ formData, attach }, record) => ({
            ...formData,
            ...ownerFields(),
            evaluate,
            ...attachField(attach, record?.attach),
            ...(record && { id: record.id }),
          }),
          add: api.evaluateResourceAdd<Loose>,
          list: () => {
            const own = { ...unitFields(NO_SCHOOL), mem_id: ownerFields().mem_id, evaluate }
            return api.evaluateResourceIndex<Paged<EvaluateResource>>({ ...NEWEST, ...own })
          },
          change: async (record, { id }) => {
            this.btnText = '修改'
            // Unlike a new record, a changed one may be answered without `data`.
            return { ...(await api.evaluateResourceUpdate({ ...record, id })), data: id }
          },
          texts: { 'formData.version_id': (version: Loose) => textOf(versionChoices(), version) },
        })
        opened?.()
      }
      if (id) takeRecord(this, 'itemData', fillIn)
      else fillIn()
    },

    async submit() {
      if (!hasUnit()) return
      const { id } = this.$page.options
      await saveForm<unknown, EvaluateResource>(this, {
        ...WAITING,
        ...(id ? { event: 'updateData', notice: '' } : { event: 'addData', needsData: true }),
        loading: '提交中...',
        payload: ({ record }) => record,
      })
    },
  },
})

import { formJourneys, TYPED } from '../forms.ts'
import { write } from '../steps.ts'

formJourneys([
  {
    name: 'evidence for a supervision',
    account: 'teacher',
    other: 'admin',
    address: ({ evaluation }) =>
      `/pages_work/supervision/detail?evaluate=${evaluation.projects.find(({ isItem }) => isItem)?.id}`,
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await write(phone, '见附件。')
    },
    files: { path: '/Electronic.EvaluateResource/add', records: ({ evaluation }) => evaluation.evidence },
  },
])

import { formJourneys, TYPED } from '../forms.ts'

formJourneys([
  {
    name: 'a new group',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_index/message/group',
    async fill(phone) {
      await phone.tap('许文博')
      await phone.type('请输入群名称', TYPED)
    },
    send: (phone) => phone.tap('完成(1)'),
    files: { path: '/Chat/chatGroupAdd', records: (school) => school.groups },
  },
])

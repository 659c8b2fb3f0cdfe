import { formJourneys, TYPED } from '../forms.ts'

formJourneys([
  {
    name: 'a repair report',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_work/repair/add',
    async fill(phone) {
      await phone.type('请输入报修地点', '实验楼201')
      await phone.type('内容', TYPED)
    },
    files: { path: '/Logistic.Repair/add', records: (school) => school.repair.reports },
  },
])

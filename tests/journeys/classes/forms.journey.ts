import { named } from '../../../service/core/index.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { select } from '../office/steps.ts'
import { answerDialog } from '../steps.ts'

formJourneys([
  {
    name: 'a countdown',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_tool/countday/add',
    async fill(phone) {
      await select(phone, '请选择班级', '七年级1班')
      await phone.back()
      await phone.type('请输入标题', TYPED)
      await phone.page.locator('.qor-pick-field button').click()
      await phone.tap('确定')
    },
    async send(phone) {
      await phone.tap('提交')
      await answerDialog(phone, '确认提交')
    },
    files: { path: '/Electronic.Countday/add', records: ({ classTools }) => classTools.countdays },
  },
])

editorJourneys([
  {
    name: 'a countdown',
    account: 'teacher',
    address: (school) => {
      const { uniquecode } = named(school, 'teacher')
      const day = school.classTools.countdays.find(({ memcode }) => memcode === uniquecode)
      return `/pages_tool/countday/add?id=${day?.id}`
    },
    reads: '/Electronic.Countday/view',
    button: '修改',
  },
])

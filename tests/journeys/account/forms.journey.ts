import { formJourneys, TYPED } from '../forms.ts'

formJourneys([
  {
    name: 'a problem report',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_mine/bug/add',
    async fill(phone) {
      await phone.type('请输入反馈的问题', TYPED)
      for (const [field, name] of [
        ['操作系统', 'Windows'],
        ['软件类型', 'Web网页端'],
      ]) {
        await phone.page.getByRole('combobox', { name: field }).click()
        await phone.page.getByRole('option', { name }).click()
      }
    },
    files: { path: '/Soft.Bug/add', records: (school) => school.support.bugs },
  },
  {
    name: 'a complaint',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_mine/kefu/add?flag=1',
    fill: (phone) => phone.type('请描述您要投诉的内容', TYPED),
    files: { path: '/Soft.Kefu/add', records: (school) => school.support.messages },
  },
])

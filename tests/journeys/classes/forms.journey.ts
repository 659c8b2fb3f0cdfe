import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply } from '../network.ts'
import { select } from '../office/steps.ts'
import type { Phone } from '../phone.ts'
import { answerDialog, chooseInMenu } from '../steps.ts'

async function fillClass(phone: Phone) {
  await phone.tap('请选择隶属部门')
  await phone.page.getByRole('option').first().click()
  await phone.tap('请选择年级')
  await phone.tap('八年级')
  await phone.type('请输入班级序号', '9')
  await phone.type('请输入班训', TYPED)
}

formJourneys([
  {
    name: 'a new class',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_teach/classes/add',
    fill: fillClass,
    files: {
      path: '/Unit.SchoolClass/add',
      records: ({ classes, classTools }) => [...classes, ...classTools.unapproved],
    },
  },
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
      await phone.page.getByRole('switch', { name: '置顶' }).tap()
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
    name: 'a class',
    account: 'teacher',
    address: ({ classes }) => `/pages_teach/classes/add?id=${classes[0].id}`,
    button: '修改',
  },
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

journey('a motto corrected after a lost answer is that of the new class', async ({ phone, school }) => {
  const { classes } = school.school
  const before = classes.length
  const corrected = `${TYPED}二楼`
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/add')
  await fillClass(phone)
  await loseReply(phone, '/Unit.SchoolClass/add')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.type('请输入班训', corrected)
  await phone.tap('提交')
  await phone.tap('改成现在的内容')
  await phone.sees('班级创建成功')
  expect(classes.slice(before)).toMatchObject([{ classmotto: corrected }])
})

journey('a class whose answer got lost is joined by its creator, who submits it again', async (scene) => {
  const { phone, school } = scene
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/add')
  await fillClass(phone)
  await select(phone, '请选择学科', '语文')
  await loseReply(phone, '/Unit.SchoolClass/add')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.page.reload()
  await phone.sees('已恢复上次未提交的内容')
  await phone.tap('提交')
  await phone.sees('班级创建成功')
  const { id } = school.school.classes.at(-1)!
  const places = named(school.school, 'teacher').classes.filter(({ class_id }) => class_id === id)
  expect(places).toMatchObject([{ note: '语文' }])
})

journey('a form that is still loading on a dead line holds up nobody who leaves it', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await holdRequests(phone.page, '/Electronic.Task/getDepartes')
  await chooseInMenu(phone, '七年级1班', '修改班级')
  await phone.sees('正在加载...')
  await phone.back()
  await phone.seesNo('正在加载...')
  await phone.tap('加入班级')
  await phone.sees('请选择任教学科')
})

journey('who leaves while teachers are being saved isn’t asked, but told how it ended', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await phone.tap('7教师人数')
  await phone.tap('批量')
  await phone.tap('夏可心(语文)')
  await phone.page.locator('.head').getByText('班主任').click()
  await phone.tap('确定')
  const release = await holdRequests(phone.page, '/Unit.ClassMember/batchAdd')
  await phone.tap('确认更改')
  await phone.sees('正在提交...')
  // Another teacher would be lost.
  await phone.page.locator('[inert] .head').waitFor()
  await phone.back()
  await phone.sees('教师列表')
  release()
  await phone.sees('添加教师：保存成功')
})

journey('a class that somebody else has started anew isn’t emptied again', async ({ phone, school }) => {
  const { classes, members } = school.school
  const schoolClass = classes.find(({ username }) => username === '七年级1班')!
  const count = () =>
    members.filter((one) => one.classes.some(({ class_id }) => class_id === schoolClass.id)).length
  const before = count()
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await chooseInMenu(phone, '七年级1班', '修改班级')
  await phone.type('请输入班级序号', '8')
  await phone.tap('清空成员')
  schoolClass.grade_id++
  await phone.tap('修改')
  await answerDialog(phone, '操作警告')
  await phone.sees('班级有变动，请重新查看')
  expect(count()).toBe(before)
})

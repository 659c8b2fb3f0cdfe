/*
 * Describes the forms of the office and of teaching for the shared journeys: first those that
 * create a record, then those that open an existing one for editing. Each description of a new
 * record says who fills in the form, how, and in which records of the service the result is found.
 * Two journeys of their own follow for the chapter form, where the list of chapters depends on the
 * chosen volume and may arrive late or not at all.
 */
import type { Route } from 'playwright-core'
import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import type { Phone } from '../phone.ts'
import { card, write } from '../steps.ts'
import { pickNextYear, pickNow, select } from './steps.ts'

async function pickDays(phone: Phone) {
  await pickNow(phone, '请选择开始时间')
  await pickNow(phone, '请选择结束时间')
}

/**
 * A field with several answers leaves its list open after a choice, so going back closes it before
 * the next field is touched.
 */
async function chooseSeveral(phone: Phone, field: string, option: string) {
  await select(phone, field, option)
  await phone.back()
}

formJourneys([
  {
    name: 'a class notice',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_teach/classnotice/add',
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await chooseSeveral(phone, '请选择班级', '1')
      await pickDays(phone)
    },
    files: { path: '/Electronic.ClassNotice/add', records: ({ office }) => office.classNotices },
  },
  {
    name: 'a topic',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_teach/today/add',
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await pickDays(phone)
    },
    files: { path: '/Course.Today/add', records: ({ office }) => office.topics },
  },
  {
    name: 'a class resource',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_teach/prepare/add',
    // This form has no title, so the marker text goes into the description.
    async fill(phone) {
      await phone.type('请输入描述', TYPED)
      await write(phone, '预习第一课')
      await phone.tap('课前')
    },
    files: { path: '/Course.PlanRes/add', records: ({ office }) => office.resources },
  },
  {
    name: 'a chapter',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_teach/plan/add',
    async fill(phone) {
      await phone.tap('月考')
      await select(phone, '请选择版本', '统编版')
      await phone.type('标题', TYPED)
    },
    files: { path: '/Course.Plan/add', records: ({ office }) => office.plans },
  },
  {
    name: 'an office task',
    account: 'admin',
    other: 'leader',
    address: '/pages_teach/task/publish',
    async fill(phone) {
      // Looked up inside its card, so that a field with the same placeholder elsewhere on the page
      // can't be filled by mistake.
      await card(phone, '任务类型').getByPlaceholder('请输入标题').fill(TYPED)
      await chooseSeveral(phone, '请选择负责人', '教学管理')
      // The end lies in the next year, so it comes after the start whatever moment is picked as
      // now.
      await pickNextYear(phone, '请选择结束时间')
      await pickNow(phone, '请选择开始时间')
    },
    // The button of this form has a label of its own, so the sending step is given here.
    send: (phone) => phone.tap('立即发布'),
    files: { path: '/Electronic.Task/add', records: ({ office }) => office.tasks, dealt: { status: 3 } },
  },
  {
    name: 'a task manager',
    account: 'admin',
    other: 'leader',
    address: '/pages_teach/task/addman',
    async fill(phone) {
      await phone.type('请输入负责项目', TYPED)
      await chooseSeveral(phone, '请选择负责人', '方子谦')
    },
    send: (phone) => phone.tap('提交添加'),
    files: { path: '/Electronic.Task/addMan', records: ({ office }) => office.taskManagers },
  },
])

editorJourneys([
  {
    name: 'a class notice',
    account: 'teacher',
    // Takes the first notice that the teacher wrote herself, as the form is to be opened by its
    // owner. The lookup runs on the given school, so no id is fixed here.
    address: (school) => {
      const { uniquecode } = named(school, 'teacher')
      return `/pages_teach/classnotice/add?id=${school.office.classNotices.find((one) => one.memcode === uniquecode)?.id}`
    },
    reads: '/Electronic.ClassNotice/view',
    button: '修改',
  },
  {
    name: 'a topic',
    account: 'teacher',
    // Topics name their owner in `mid`, which is compared with the same code as `memcode` of a
    // notice.
    address: (school) => {
      const { uniquecode } = named(school, 'teacher')
      return `/pages_teach/today/add?id=${school.office.topics.find((one) => one.mid === uniquecode)?.id}`
    },
    reads: '/Course.Today/view',
    button: '修改',
  },
  {
    name: 'a class resource',
    account: 'teacher',
    // Resources are matched by `mem_id` instead of the code.
    address: (school) => {
      const { mem_id } = named(school, 'teacher')
      return `/pages_teach/prepare/add?id=${school.office.resources.find((one) => one.mem_id === mem_id)?.id}`
    },
    reads: '/Course.PlanRes/view',
    button: '修改',
  },
  { name: 'a chapter', account: 'teacher', address: '/pages_teach/plan/add?id=3', button: '修改' },
  {
    name: 'an office task',
    account: 'admin',
    address: '/pages_teach/task/publish?action=taskUpdate&id=3',
    button: '保存更改',
  },
])

journey('a chapter stays chosen when those of the other volume arrive late', async ({ phone, school }) => {
  // The array is the service's own and grows when a chapter is stored, while `before` keeps the
  // old length as a number.
  const { plans } = school.school.office
  const before = plans.length
  await comeBackAs(phone, 'teacher', '/pages_teach/plan/add')
  await phone.tap('上册')
  // Collects the held request. As the handler neither continues nor aborts it, the list for the
  // first volume stays on its way until it is let go below.
  const late: Route[] = []
  // Only one request is caught, so the list for the second volume passes and arrives first.
  await phone.page.route('**/Course.Plan/add*', (route) => void late.push(route), { times: 1 })
  await select(phone, '请选择版本', '统编版')
  await phone.tap('下册')
  await select(phone, '请选择版本', '统编版')
  await select(phone, '请选择章节', '木兰诗')
  // Created before the request is let go, so that the reply can't slip by. Submitting waits for
  // it, because the late list has to arrive while 木兰诗 is chosen.
  const reply = phone.page.waitForResponse(/Course.Plan\/add/)
  await late[0].continue()
  await reply
  await phone.tap('提交')
  await phone.sees('青禾实验学校')
  expect(plans).toHaveLength(before + 1)
})

journey('a chapter of the other volume is not sent when the new ones fail to load', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_teach/plan/add')
  await phone.tap('上册')
  await select(phone, '请选择版本', '统编版')
  // This chapter comes from the first volume and is what must not be sent later.
  await select(phone, '请选择章节', '济南的冬天')
  phone.expectTrouble(/Course.Plan\/add/)
  // Set up after the first list has loaded, so that the failure hits the list of the second
  // volume.
  await phone.page.route('**/Course.Plan/add*', (route) => route.abort(), { times: 1 })
  await phone.tap('下册')
  await select(phone, '请选择版本', '统编版')
  await phone.sees('加载失败')
  await phone.tap('提交')
  // The refusal shows that the old chapter was dropped, although no new list has replaced it.
  await phone.sees('章节或标题为空')
})

import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import type { SchoolService } from '../../../service/core/service.ts'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { select } from '../office/steps.ts'
import { chooseInMenu, write } from '../steps.ts'

/** The address of a form that adds something to this project of the city. */
const below =
  (form: string, project: string) =>
  ({ evaluation }: SchoolService['school']) =>
    `/pages_work/${form}?evaluate=${evaluation.projects.find(({ name }) => name === project)!.id}`

const evidence = {
  path: '/Electronic.EvaluateResource/add',
  records: ({ evaluation }: SchoolService['school']) => evaluation.evidence,
  needsData: true,
}

formJourneys([
  {
    name: 'evidence for a supervision',
    account: 'teacher',
    other: 'admin',
    address: below('supervision/detail', '德育工作'),
    async fill(phone) {
      await phone.type('请输入标题', TYPED)
      await write(phone, '见附件。')
    },
    files: evidence,
  },
  {
    name: 'evidence of teaching',
    account: 'teacher',
    other: 'colleague',
    address: below('teaching/addother', '教学质量'),
    fill: (phone) => phone.type('请输入标题', TYPED),
    files: evidence,
  },
  {
    name: 'a rule',
    account: 'bureau',
    other: 'bureau2',
    address: below('rule/add', '安全管理'),
    fill: (phone) => phone.type('请输入标题', TYPED),
    files: { path: '/Electronic.EvaluateRule/add', records: ({ evaluation }) => evaluation.rules },
  },
])

editorJourneys([
  { name: 'a rule', account: 'bureau', address: '/pages_work/rule/add?id=3', button: '提交' },
  {
    name: 'evidence of teaching',
    account: 'teacher',
    address: '/pages_work/teaching/addother?id=3',
    button: '提交',
  },
  {
    name: 'evidence for a supervision',
    account: 'teacher',
    address(school) {
      const { mem_id } = named(school, 'teacher')
      const { id, evaluate } = school.evaluation.evidence.find((one) => one.mem_id === mem_id) ?? {}
      return `/pages_work/supervision/detail?evaluate=${evaluate}&item=${encodeURIComponent(JSON.stringify({ id }))}`
    },
    reads: '/Electronic.EvaluateResource/view',
    button: '修改',
  },
])

journey('without its book a chapter is neither chosen nor waited for', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_work/teaching/lessonAdd')
  await select(phone, '请选择年级', '七年级')
  await select(phone, '请选择学科', '语文')
  await phone.tap('上学期')
  const release = await holdRequests(phone.page, '/Course.Plan/add')
  await select(phone, '请选择版本', '统编版')
  await phone.sees('请求中...')
  await phone.tap('下学期')
  await phone.seesNo('请求中...')
  release()

  await select(phone, '请选择版本', '统编版')
  await select(phone, '请选择章节', '第二单元/')
  await phone.seesNo('请选择章节')
  await phone.page.getByRole('button', { name: '清除' }).filter({ visible: true }).nth(2).click()
  await phone.sees('请选择版本')
  await phone.sees('请选择章节')
})

journey('a rule keeps what each of two phones has changed', async ({ phone, anotherPhone, school }) => {
  const rule = school.school.evaluation.rules.find(({ title }) => title === '校园安全工作评估细则')!
  const second = await anotherPhone()
  for (const one of [phone, second]) {
    await comeBackAs(one, 'bureau', `/pages_work/rule/index?evaluate=${rule.evaluate}`)
    await one.tap('更多')
    await one.tap('修改')
    await one.page.locator('[contenteditable=true]').filter({ visible: true }).waitFor()
  }
  await write(second, '每月演练一次。')
  await second.tap('提交')
  await second.sees('细则列表')
  await phone.type('请输入标题', TYPED)
  await phone.tap('提交')
  await phone.sees('细则列表')
  expect(rule).toMatchObject({ title: TYPED, content: '<p>每月演练一次。</p>' })
})

journey('a rule that was just saved opens with its new text', async ({ phone, school }) => {
  const rule = school.school.evaluation.rules.find(({ title }) => title === '校园安全工作评估细则')!
  await comeBackAs(phone, 'bureau', `/pages_work/rule/index?evaluate=${rule.evaluate}`)
  await chooseInMenu(phone, rule.title, '修改')
  await phone.type('请输入标题', TYPED)
  await holdRequests(phone.page, '/Electronic.EvaluateRule/index')
  await phone.tap('提交')
  await chooseInMenu(phone, TYPED, '修改')
  await phone.type('请输入标题', `${TYPED}二楼`)
  await phone.tap('提交')
  await phone.sees('细则列表')
  await phone.sees(`${TYPED}二楼`)
  expect(rule.title).toBe(`${TYPED}二楼`)
})

journey('a rule that never arrived isn’t taken for a colleague’s with the same text', async (scene) => {
  const { phone, school } = scene
  const { rules, projects } = school.school.evaluation
  const evaluate = projects.find(({ name }) => name === '安全管理')!.id
  const create_time = school.school.clock.now()
  rules.push({ ...rules[0], id: 1, mem_id: 0, evaluate, title: TYPED, content: '', attach: '', create_time })
  await comeBackAs(phone, 'bureau', `/pages_work/rule/add?evaluate=${evaluate}`)
  await phone.type('请输入标题', TYPED)
  phone.expectTrouble(/EvaluateRule\/add/)
  await phone.page.route(/EvaluateRule\/add/, (route) => route.abort(), { times: 1 })
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.type('请输入标题', `${TYPED}。`)
  await phone.tap('提交')
  await phone.sees('发布成功')
  expect(rules.filter(({ title }) => title.startsWith(TYPED)).map(({ title }) => title)).toEqual([
    `${TYPED}。`,
    TYPED,
  ])
})

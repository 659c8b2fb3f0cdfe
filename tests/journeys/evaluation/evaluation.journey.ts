import { expect } from 'vitest'
import { pdfOf } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { refuseEmptyLists } from '../network.ts'
import { select } from '../office/steps.ts'
import { tapOn, type Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { card, chooseInMenu, filesAreUploaded, isOnTab, tapInCard, write } from '../steps.ts'

const PDF = { name: '课堂实录.pdf', mimeType: 'application/pdf', buffer: pdfOf([['Lesson notes']]) }

async function openProject(phone: Phone, account: string, project: string) {
  await signIn(phone, account)
  await phone.tap('工作台')
  if (account !== 'bureau') await phone.tap('上级工作')
  await phone.tap(project)
  if (account === 'bureau') await phone.tap('青禾实验学校')
}

const openTab = ({ page }: Phone, name: string) => page.getByRole('tab', { name }).click()
const openItem = ({ page }: Phone, name: string) =>
  page.getByRole('button', { name: new RegExp(`^${name} ?\\d+分`) }).click()

async function loseRequest(phone: Phone, operation: string) {
  phone.expectTrouble(/ERR_FAILED|Failed to fetch/)
  await phone.page.route(`**/Electronic.${operation}*`, (route) => route.abort(), { times: 1 })
}

/** A record that is read alone has no grade, subject, edition or chapter, as at some schools' services. */
async function shortenRecords({ page }: Phone) {
  await page.route('**/api/Electronic.EvaluateResource/view*', async (route) => {
    const { data, ...reply } = await (await route.fetch()).json()
    for (const name of ['grade_id', 'subject_id', 'version_id', 'title_id']) delete data[name]
    await route.fulfill({ json: { ...reply, data } })
  })
}

journey(
  'a teacher files a lesson with a PDF; the bureau reads it and publishes a rule',
  async ({ phone: teacher, anotherPhone }) => {
    await openProject(teacher, 'teacher', '教学管理')
    await teacher.sees('教学常规检查办法')
    await openTab(teacher, '作业管理')
    await teacher.sees('七年级作业公示情况')
    await openTab(teacher, '课堂教学')
    await openItem(teacher, '课堂教学')
    await teacher.tap('上传')
    await teacher.sees('添加章节')
    await teacher.tap('提交')
    await teacher.sees('年级不能为空')
    await select(teacher, '请选择年级', '七年级')
    await select(teacher, '请选择学科', '语文')
    const option = teacher.page.getByRole('option', { name: '第二单元/' }).first()
    const openChapters = async () => {
      await select(teacher, '请选择版本', '统编版')
      await teacher.seesNo('请求中...')
      await teacher.tap('请选择章节')
    }
    await openChapters()
    await option.click()
    // Another semester has another textbook, so this clears the chapter.
    for (const term of ['下学期', '上学期']) await teacher.tap(term)
    await openChapters()
    const [, chapter] = (await option.innerText()).trim().split('/')
    await option.click()
    await teacher.tap('上传')
    await teacher.pickFile('文件', PDF)
    await teacher.sees('课堂实录')
    await filesAreUploaded(teacher)
    await teacher.tap('提交')
    await teacher.seesNo('添加章节')
    await card(teacher, chapter).waitFor()

    await tapOn(card(teacher, '朗读与品析'))
    await select(teacher, '全部', '课前')
    await teacher.seesNo('看图说话')
    // Waits until the list is gone: a tap on "课前" would still hit its option.
    await teacher.page.getByRole('listbox').waitFor({ state: 'detached' })
    await select(teacher, '课前', '全部')
    await teacher.sees('看图说话')
    await chooseInMenu(teacher, '预习提纲', '删除')
    await teacher.tap('确定')
    await teacher.seesNo('预习提纲')
    await teacher.tap('看图说话')
    await teacher.page.locator('.html h3').waitFor()
    await teacher.back()
    await teacher.sees('列表')
    await teacher.back()

    const bureau = await anotherPhone()
    await openProject(bureau, 'bureau', '教学管理')
    await openTab(bureau, '课堂教学')
    await openItem(bureau, '课堂教学')
    await bureau.sees('林晓琳')
    await bureau.tap('林晓琳')
    await tapOn(card(bureau, chapter))
    await bureau.sees('课堂实录')
    await bureau.back()
    await tapOn(card(bureau, '朗读与品析'))
    await bureau.sees('看图说话')
    await bureau.seesNo('预习提纲')
    await bureau.back()
    await card(bureau, chapter).waitFor()
    await bureau.back()
    await bureau.sees('查阅')
    await bureau.back()

    await bureau.tap('课堂教学的更多操作')
    await bureau.tap('细则')
    await bureau.tap('发布')
    await bureau.type('请输入标题', '课堂观察要点')
    await write(bureau, '每学期提交两节课的实录。')
    await bureau.tap('提交')
    await bureau.seesNo('细则要求')
    await card(bureau, '课堂观察要点').waitFor()

    await teacher.back()
    await openItem(teacher, '课堂教学')
    await teacher.tap('课堂观察要点')
    await teacher.sees('每学期提交两节课的实录。')
  },
)

journey('the bureau reads a lesson plan from its menu, and how many handed a task in', async ({ phone }) => {
  await openProject(phone, 'bureau', '教学管理')
  await openItem(phone, '备课')
  await phone.tap('林晓琳')
  await phone.sees('写景散文单元教学设计')
  await phone.tap('写景散文单元教学设计')
  await phone.sees('范读、圈画')
  await phone.back()
  await phone.sees('查阅')
  await phone.back()
  await openTab(phone, '作业管理')
  await phone.sees('学情分析')
  await openItem(phone, '作业')
  await phone.tap('林晓琳')
  await phone.sees('提交率')
})

journey(
  'evidence of a divided supervision project survives a bad year and a lost network',
  async ({ phone, school }) => {
    await openProject(phone, 'teacher', '体育健康')
    await phone.sees('学生体质健康测试情况')
    await phone.tap('添加材料')
    await phone.type('请输入标题', '大课间跑操记录')
    await write(phone, '全校参与，每天三十分钟。')
    await phone.tap('上学期')
    await phone.tap('预览全文')
    await phone.tap('修改')
    const year = await phone.page.getByPlaceholder('请输入学年').inputValue()
    await phone.type('请输入学年', '2026')
    await phone.tap('提交')
    await phone.sees('学年格式2022-2023')
    await phone.type('请输入学年', year)

    await loseRequest(phone, 'EvaluateResource/add')
    await phone.tap('提交')
    await phone.sees('请检查网络是否正常')
    await phone.tap('提交')
    await card(phone, '大课间跑操记录').waitFor()
    await phone.tap('·全学期')
    await phone.tap('上学期')
    await phone.tap('确定')
    await phone.sees('·上学期')
    await tapOn(card(phone, '大课间跑操记录'))
    await phone.sees('全校参与，每天三十分钟。')
    await phone.tap('修改')
    await phone.tap('下学期')
    await phone.tap('提交')
    await phone.sees('修改成功')
    expect(school.school.evaluation.evidence[0]).toMatchObject({ title: '大课间跑操记录', year, semester: 1 })
    // The evidence now belongs to another semester, so it has left this list, and its panel has closed.
    await phone.tap('·全学期')
    await phone.tap('确定')
    await phone.sees('·全学期')
    await tapOn(card(phone, '大课间跑操记录'))
    await phone.tap('删除')
    await phone.tap('确定')
    await phone.sees('学生体质健康测试情况')
    await phone.seesNo('大课间跑操记录')
  },
)

journey('evidence for a former year is in sight, also after its form was reloaded', async ({ phone }) => {
  await openProject(phone, 'teacher', '艺术课程')
  const file = async (button: string, title: string, text: string) => {
    await phone.tap(button)
    await phone.type('请输入标题', title)
    await write(phone, text)
    const [start] = (await phone.page.getByPlaceholder('请输入学年').inputValue()).split('-').map(Number)
    await phone.type('请输入学年', `${start - 1}-${start}`)
    await phone.page.reload()
    await phone.tap('提交')
    await phone.sees(`${start - 1}-${start}学年`)
    await card(phone, title).waitFor()
  }
  await openTab(phone, '美术')
  await file('上传', '校园写生展', '一百二十幅作品。')
  await isOnTab(phone, '美术')
  await phone.back()
  await phone.tap('上级工作')
  await phone.tap('德育工作')
  await file('添加材料', '敬老院慰问', '两个班参加。')
})

journey('a rule is in sight under its own tab, also after its form was reloaded', async ({ phone }) => {
  await openProject(phone, 'bureau', '艺术课程')
  await openTab(phone, '美术')
  await phone.tap('添加细则')
  await phone.type('请输入标题', '美术作品评选办法')
  await phone.page.reload()
  await phone.tap('提交')
  await card(phone, '美术作品评选办法').waitFor()
  await isOnTab(phone, '美术')
})

journey('the bureau looks at another school, and keeps its items and rules in order', async ({ phone }) => {
  await openProject(phone, 'bureau', '教学管理')
  await openTab(phone, '作业管理')
  await phone.sees('林晓琳')
  await phone.tap('青禾实验学校')
  await phone.tap('晨光初级中学')
  await phone.sees('暂无数据')
  await phone.seesNo('林晓琳')

  // If the items fail to load, the page doesn't know whether evidence belongs directly to the project, so it shows an
  // error.
  await openTab(phone, '课堂教学')
  await phone.sees('课堂教学')
  await loseRequest(phone, 'Evaluate/index')
  await openTab(phone, '作业管理')
  await phone.sees('加载失败')
  expect(await phone.page.getByRole('button', { name: '上传', exact: true }).count()).toBe(0)
  await phone.tap('重试')

  await phone.tap('学情分析的更多操作')
  await phone.tap('修改')
  await phone.type('请输入名称', '错题整理')
  await phone.type('请输入分值,如:40', '二十')
  await phone.tap('提交')
  await phone.sees('分数需为整数')
  await phone.type('请输入分值,如:40', '25分')
  await loseRequest(phone, 'Evaluate/update')
  await phone.tap('提交')
  await phone.sees('请检查网络是否正常')
  await phone.tap('修改')
  await phone.sees('25分')
  await phone.tap('错题整理的更多操作')
  await phone.tap('删除')
  await phone.sees('删除成功')
  await phone.seesNo('错题整理')

  await openTab(phone, '备课与教研')
  await phone.tap('查看更多')
  await phone.seesNo('听课评课')
  await chooseInMenu(phone, '教学常规检查办法', '修改')
  await phone.sees('每学期检查两次')
  await phone.type('请输入标题', '教学常规抽查办法')
  await loseRequest(phone, 'EvaluateRule/update')
  await phone.tap('提交')
  await phone.tap('修改')
  await phone.seesNo('细则要求')
  await card(phone, '教学常规抽查办法').waitFor()
  await phone.back()
  await phone.sees('听课评课')
  await phone.sees('教学常规抽查办法')
  await phone.tap('查看更多')
  await phone.seesNo('听课评课')
  await chooseInMenu(phone, '教学常规抽查办法', '删除')
  await phone.tap('确定')
  await phone.seesNo('教学常规抽查办法')
})

journey('a school without evidence is no failure where empty lists are refused', async ({ phone }) => {
  await refuseEmptyLists(phone)
  await openProject(phone, 'bureau', '教学管理')
  await openTab(phone, '作业管理')
  await phone.tap('青禾实验学校')
  await phone.tap('晨光初级中学')
  await phone.sees('没有数据')
  await phone.seesNo('加载失败')
})

journey('items that the service refused to send are there at the next try', async ({ phone, school }) => {
  await openProject(phone, 'teacher', '教学管理')
  await phone.sees('教学常规检查办法')
  school.answer('GET /Electronic.Evaluate/index', { body: { status: 400, msg: '操作太频繁' }, times: 1 })
  await openTab(phone, '课堂教学')
  await phone.tap('重试')
  await openItem(phone, '课堂教学')
})

journey('a teacher changes evidence: a lesson loses its file, a draft waits', async ({ phone, school }) => {
  await shortenRecords(phone)
  const stored = (wanted: string) => school.school.evaluation.evidence.find(({ title }) => title === wanted)
  await openProject(phone, 'teacher', '教学管理')
  await openItem(phone, '备课')
  await chooseInMenu(phone, '写景散文单元教学设计', '修改')
  await phone.sees('统编版')
  await phone.seesNo('请求中...')
  await phone.tap('删除单元教案')
  await phone.tap('确定')
  await phone.seesNo('单元教案')
  const [start] = (await phone.page.getByPlaceholder('请输入学年').inputValue()).split('-').map(Number)
  await phone.type('请输入学年', `${start - 1}-${start}`)
  await phone.page.reload()
  await phone.tap('提交')
  await phone.sees(`${start - 1}-${start}学年`)
  await card(phone, '写景散文单元教学设计').waitFor()
  expect(stored('写景散文单元教学设计')).toMatchObject({ attach: '', version_id: 1 })
  await phone.back()

  await openItem(phone, '教研活动')
  await chooseInMenu(phone, '语文组集体备课记录', '修改')
  await phone.sees('研讨整本书阅读')
  await phone.sees('七年级')
  await phone.sees('语文')
  await phone.type('请输入标题', '整本书阅读研讨')
  await phone.tap('提交')
  await card(phone, '整本书阅读研讨').waitFor()
  expect(stored('整本书阅读研讨')).toMatchObject({ grade_id: 8, subject_id: 1 })
  await phone.back()
  await phone.sees('听课评课')
  await phone.back()

  await phone.tap('上级工作')
  await phone.tap('德育工作')
  await tapOn(card(phone, '劳动实践'))
  await phone.tap('修改')
  await phone.type('请输入标题', '苗圃劳动周')
  await phone.back()
  await phone.sees('未提交,是否退出?')
  await phone.tap('确定')
  await tapOn(card(phone, '劳动实践'))
  await phone.tap('提交')
  await card(phone, '苗圃劳动周').waitFor()
  await phone.back()

  for (const lost of ['EvaluateRule/index', 'EvaluateResource/index']) await loseRequest(phone, lost)
  await phone.tap('心理健康')
  // The list may fail first, and has such a button as well.
  await tapInCard(phone, '细则', '重试')
  await phone.sees('心理健康教育工作要求')
  await phone.tap('重试')
  await phone.sees('考前减压主题班会')
})

journey('a title of the menu whose load failed can be tapped again', async ({ phone, school }) => {
  await signIn(phone, 'bureau')
  for (const [project, title, text] of [
    ['备课', '写景散文单元教学设计', '范读、圈画'],
    ['课堂教学', '朗读与品析', '看图说话'],
  ]) {
    const { evaluate, school_id, mem_id } = school.school.evaluation.evidence.find((row) =>
      row.title.includes(title),
    )!
    await phone.open(
      `/pages_work/teaching/detail?title=${project}&evaluate=${evaluate}&school_id=${school_id}&mem_id=${mem_id}`,
    )
    await phone.sees(title)
    phone.expectTrouble(/ERR_FAILED|Failed to fetch/)
    await phone.page.route('**/api/**', (route) => route.abort(), { times: 1 })
    await phone.tap(title)
    await phone.sees('请检查网络是否正常')
    await phone.seesNo('目录')
    await phone.page.locator('.qor-icon-button').filter({ visible: true }).last().click()
    await phone.tap(title)
    await phone.sees(text)
  }
})

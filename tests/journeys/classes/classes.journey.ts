import { expect, vi } from 'vitest'
import { COLUMNS } from '../../../service/classes/import.ts'
import { workbookOf } from '../../../service/classes/workbook.ts'
import { childrenOf, classCode, named, studentsOf } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import type { Phone } from '../phone.ts'
import { scan } from '../scanning.ts'
import { photo } from './photo.ts'

const LIST = '/pages_teach/classes/index'
const [HEADED, EMPTY] = [14, 18]
const IDCARD = '11010519491231002X'

/** Opens the list after the home page, which loads the school's grades and subjects. */
async function openList(phone: Phone, account: string) {
  await comeBackAs(phone, account, '')
  await phone.sees('青禾实验学校')
  await phone.open(LIST)
}

const inCard = ({ page }: Phone, title: string, name: string | RegExp) =>
  page.locator('.qor-card:not(.is-flush)', { hasText: title }).getByRole('button', { name })
const inRow = ({ page }: Phone, text: string, name: string) =>
  page.locator('.qor-cell', { hasText: text }).getByRole('button', { name })

journey(
  'a visitor registers a child, and the head teacher lets it in',
  async ({ phone, anotherPhone, school }) => {
    await comeBackAs(phone, 'teacher', LIST)
    await inCard(phone, '七年级1班', /2\s*申请人数/).waitFor()

    const visitor = await anotherPhone({ edition: 'parents' })
    await visitor.open()
    await scan(visitor, `act=add&code=${classCode(HEADED)}`)
    await visitor.sees('拨打电话')
    await visitor.tap('注册')
    await visitor.sees('学生姓名不能为空')
    await visitor.type('请输入学生姓名', '何知远')
    await visitor.type('请输入学生身份证', IDCARD)
    await visitor.type('请输入监护人姓名', '何立')
    await visitor.type('监护人关系', '父亲')
    await visitor.type('请输入监护人电话', '13912340001')
    await visitor.tap('上传图像')
    await visitor.pickFile('相册', photo)
    await visitor.page.locator('img[src*="/uploads/"]').and(visitor.page.locator('.photo-cell img')).waitFor()
    await visitor.tap('注册')
    await visitor.sees('学生：加入班级审核中')
    await visitor.back()
    await visitor.sees('何知远(待审核)')

    await inCard(phone, '七年级1班', /3\s*申请人数/).click()
    await inRow(phone, '何知远', '通过').waitFor()
    let answers = 0
    await phone.page.route('**/Unit.ClassMember/verify*', async (route) => {
      answers++
      await vi.waitUntil(() => answers === 2)
      await route.continue()
    })
    await inRow(phone, '何知远', '通过').click()
    await inRow(phone, '唐可心', '通过').click()
    await phone.seesNo('何知远')
    await phone.seesNo('唐可心')
    await visitor.seesNo('何知远(待审核)')
    await visitor.sees('何知远')
    expect(studentsOf(school.school, HEADED).at(-1)).toMatchObject({
      name: '何知远',
      background: expect.stringContaining('/uploads/'),
    })
  },
)

journey(
  'an import fills a class of 48 over a bad line, and names its bad row; the students get a photo and can be deleted',
  async ({ phone, school }) => {
    await openList(phone, 'admin')
    const { username } = school.school.classes.find(({ id }) => id === EMPTY)!
    await phone.tap(username.replace(/\d+班/, ''))
    await inCard(phone, username, '学生人数').waitFor()
    await inCard(phone, username, '学生人数').click()
    await phone.tap('确定')
    await phone.tap('下载模板')
    await phone.sees('模板已保存')
    await phone.tap('上传Excel')
    await phone.tap('文件列表')
    await phone.sees('student-template.xlsx')
    await phone.tap('更多')
    await phone.tap('发送')
    await phone.sees('导入student-template.xlsx吗')
    await phone.tap('确定')
    await phone.sees('失败：没有导入的数据')
    const pupils = Array.from({ length: 46 }, (_, index) => [`学生${index + 1}`, '', `G${index + 1}`])
    const buffer = workbookOf([
      COLUMNS,
      ['何知远', IDCARD],
      ['温以宁', '123'],
      ['许清和', '', 'G123'],
      ...pupils,
    ])
    // The connection fails halfway through the import.
    phone.expectTrouble(/ClassMember\/import/)
    let requests = 0
    await phone.page.route('**/Unit.ClassMember/import*', (route) =>
      ++requests === 20 ? route.abort() : route.continue(),
    )
    await phone.pickFile('(点击可重新选择)', { name: '名单.xlsx', mimeType: 'application/zip', buffer })
    await phone.sees(/^失败：网络中断，已导入1[78]\/49名学生$/)
    await phone.tap('继续导入')
    await phone.sees('第3行温以宁：身份证号错误')
    await phone.page
      .getByRole('status')
      .and(phone.page.locator('[aria-busy=false]'))
      .getByText('完成上传(48/49)')
      .waitFor()
    await phone.back()

    await inCard(phone, username, /48\s*学生人数/).click()
    await inRow(phone, '许清和', '拍照').click()
    await phone.page.getByRole('dialog').getByRole('button', { name: '拍照' }).click()
    await phone.pickFile('相册', photo)
    await phone.sees('照片已保存')
    expect(studentsOf(school.school, EMPTY).filter(({ background }) => background)).toMatchObject([
      { name: '许清和' },
    ])
    await phone.tap('关闭')
    await phone.longPress('何知远')
    await phone.tap('何知远')
    await phone.tap('删除')
    await phone.tap('确定')
    await phone.seesNo('何知远')
    await phone.back()
    await inCard(phone, username, /47\s*学生人数/).waitFor()
  },
)

journey('unsaved changes of teachers are guarded, saved ones are not', async ({ phone, school }) => {
  await openList(phone, 'teacher')
  await inCard(phone, '七年级1班', '教师人数').click()
  await phone.sees('点击教师可编辑')
  await phone.tap('批量')
  await phone.sees('点击修改')
  await phone.tap('(英语)')
  await phone.tap('班主任')
  await phone.tap('确定')
  await phone.sees('待修改')
  await phone.back()
  await phone.sees('未保存更改,是否退出?')
  await phone.tap('取消')
  // Somebody else gives the same teacher another subject.
  const places = () => school.school.members.flatMap(({ classes }) => classes)
  const english = places().find(({ class_id, note }) => class_id === HEADED && note === '英语')!
  english.note = '音乐'
  await phone.tap('确认更改')
  await phone.sees('点击教师可编辑')
  expect(school.school.classes.find(({ id }) => id === HEADED)?.headers).toHaveLength(2)
  expect(places().find(({ id }) => id === english.id)).toMatchObject({ note: '音乐' })
})

journey('a teacher creates a class, asks to join another and reports a loss', async ({ phone, school }) => {
  await openList(phone, 'teacher')
  await phone.tap('创建班级')
  await phone.tap('请选择隶属部门')
  await phone.page.getByRole('option').first().click()
  await phone.tap('请选择年级')
  await phone.tap('八年级')
  await phone.type('请输入班级序号', '9')
  await phone.tap('请选择学科')
  await phone.tap('语文')
  await phone.tap('提交')
  await inCard(phone, '八年级9班', /1\s*教师人数/).waitFor()

  await inCard(phone, '七年级1班', '更多').click()
  // Some services send no rows instead of an empty list.
  const noReports = { status: 200, data: { rows: null, total: 0 } }
  school.answer('GET /Unit.SchoolClass/studentOutList', { body: noReports, times: 2 })
  await phone.tap('学生流失')
  await phone.type('请填写流失人数', '99')
  await phone.tap('提交')
  await phone.sees(/流失人数应为1到\d+的整数/)
  await phone.type('请填写流失人数', '3')
  await phone.tap('提交')
  await phone.sees('3人')
  await phone.tap('删除')
  await phone.seesNo('3人')
  await phone.back()

  await phone.tap('加入班级')
  await scan(phone, `act=add&code=${classCode(HEADED)}`)
  await phone.sees('已加入班级')
  await phone.tap('搜索')
  await phone.tap('请选择年级')
  await phone.tap('九年级')
  await phone.tap('九年级1班')
  await phone.sees('(已添加)')
  await phone.tap('关闭')
  await phone.tap('请选择任教学科')
  await phone.tap('语文')
  await phone.tap('提交')
  await phone.page.locator('.qor-card', { hasText: '九年级1班' }).getByText('加入审核中...').waitFor()
})

journey(
  'a teacher gives two students a duty on a slow line and steps through the learning records',
  async ({ phone, school }) => {
    const [first, , , second] = studentsOf(school.school, HEADED)
    await comeBackAs(phone, 'teacher', LIST)
    await inCard(phone, '七年级1班', '学生人数').click()
    const appoint = async (name: string, duty: string) => {
      await phone.tap(name)
      await phone.tap('角色')
      await phone.type('请填写职务', duty)
      await phone.page.getByRole('button', { name: '提交', exact: true }).click()
    }
    const release = await holdRequests(phone.page, '/Unit.ClassMember/setRole')
    await appoint(first.name, '图书管理员')
    await phone.sees('提交中')
    await phone.tap('关闭')
    await appoint(second.name, '卫生委员')
    release()
    await phone.sees(`${second.name}(卫生委员)`)
    await phone.tap(`${first.name}(图书管理员)`)
    await phone.tap('学习')
    await phone.sees('《春》朗读与赏析')
    await phone.tap('切换')
    await phone.sees(/\(.+\)学习记录/)
    await phone.seesNo(`(${first.name})学习记录`)
  },
)

journey('a parent sees the own child alone and changes its guardian', async ({ phone, school }) => {
  await comeBackAs(phone, 'parent', LIST)
  await phone.sees('待审:')
  await inCard(phone, '七年级1班', '学生人数').click()
  await phone.sees('仅显示在班级中自己的孩子')
  await phone.page.locator('.qor-cell').getByRole('button', { name: /^学生/ }).click()
  await phone.tap('监护')
  await phone.type('请输入关系', '继父')
  await phone.tap('提交')
  await phone.sees('设置成功')
  expect(
    studentsOf(school.school, HEADED).filter(({ first_relation }) => first_relation === '继父'),
  ).toHaveLength(1)
})

journey('a pupil reads the own guardians, and changes none', async ({ phone }) => {
  await comeBackAs(phone, 'student', LIST)
  await inCard(phone, '七年级1班', '学生人数').click()
  await phone.tap('陆子墨')
  await phone.tap('监护')
  await phone.sees('夏婉清')
  await phone.seesNo('提交')
  await phone.tap('关闭')
})

journey('a class is edited, started anew and dissolved; another is left', async ({ phone, school }) => {
  const own = school.school.classes.find(({ id }) => id === HEADED)!
  const { stunum } = own
  await openList(phone, 'teacher')
  await inCard(phone, '七年级1班', '二维码').click()
  await phone.page.locator('img[src*="/qrcode/"]').first().waitFor()
  await phone.back()
  await inCard(phone, '七年级1班', '更多').click()
  await phone.tap('修改班级')
  await phone.type('请输入班训', '日有所进')
  await phone.pickFile('上传', photo)
  await phone.page
    .locator('.qor-card .qor-portrait img[src*="/uploads/"]:not([src*="/class/"])')
    .filter({ visible: true })
    .waitFor()
  await phone.tap('修改')
  await phone.sees('班级修改成功')
  expect(own).toMatchObject({ classmotto: '日有所进', stunum })
  await inCard(phone, '七年级1班', '更多').click()
  await phone.tap('修改班级')
  await phone.type('请输入班级序号', '8')
  await phone.tap('清空成员')
  await phone.tap('修改')
  await phone.sees('操作警告')
  await phone.tap('确定')
  await inCard(phone, '七年级8班', /0\s*学生人数/).waitFor()
  await inCard(phone, '七年级8班', '更多').click()
  await phone.tap('解散班级')
  await phone.tap('确定')
  await phone.seesNo('七年级8班')
  await inCard(phone, '加入已被拒绝', '更多').click()
  await phone.tap('再加入')
  await phone.seesNo('加入已被拒绝')
  await inCard(phone, '七年级2班', '更多').click()
  await phone.tap('退出班级')
  await phone.tap('确定')
  await phone.seesNo('七年级2班')
})

journey(
  'a parent pastes a guardian, and switches the child only after its photo is up',
  async ({ phone, school }) => {
    const [, sister] = childrenOf(school.school, named(school.school, 'parent'))
    await phone.page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
    await openList(phone, 'parent')
    await phone.sees('待审:')
    await phone.page.evaluate(() => navigator.clipboard.writeText('姓名：何立，电话13912340001'))
    await phone.open(`/pages_teach/classes/stureg?classcode=${classCode(HEADED)}`)
    await phone.sees('学生：已经加入班级')
    await phone.type('请输入监护人电话', '')
    await phone.tap('13912340001')
    await phone.page.reload()
    await vi.waitUntil(() => phone.page.getByPlaceholder('请输入学生姓名').inputValue())
    expect(await phone.page.getByPlaceholder('请输入监护人电话').first().inputValue()).toBe('13912340001')

    let release = () => {}
    const released = new Promise<void>((resolve) => (release = resolve))
    await phone.page.route('**/Base/upload*', (route) => released.then(() => route.continue()))
    await phone.tap('重拍')
    await phone.tap('确定')
    await phone.pickFile('相册', photo)
    const progress = phone.page.locator('.photo-cell [role=progressbar]')
    await progress.waitFor()
    await phone.tap('姓名')
    await phone.tap(sister.name)
    await phone.sees('等待上传完成')
    release()
    await progress.waitFor({ state: 'detached' })
    await phone.tap('姓名')
    await phone.tap(sister.name)
    await phone.sees('未提交,是否切换?')
    await phone.tap('确定')
    await phone.sees('学生：未申请加入班级')
  },
)

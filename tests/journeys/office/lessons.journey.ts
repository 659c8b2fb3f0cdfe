/*
 * Follows lessons from the teacher's preparation to what parents and students see of them: topics
 * with a quiz, chapters, and the resources that belong to them. Pages are driven through the
 * browser, and the records of the service are compared at the end or changed midway to play a
 * second device. Several journeys provoke a refusal or a failed load and then check that nothing
 * written is lost.
 */
import { expect } from 'vitest'
import { named } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { refuseEmptyLists } from '../network.ts'
import { answerDialog, card, chooseInMenu, isOnTab, write } from '../steps.ts'
import { select } from './steps.ts'
import { tapOn } from '../phone.ts'

journey('a poem is tested, and edited tab by tab', async ({ phone }) => {
  await comeBackAs(phone, 'teacher', '/pages_teach/today/index')
  await phone.tap('春晓')
  await tapOn(card(phone, '点击图片播放朗读').locator('img'))
  await phone.tap('播放')
  // The position must lie between one and four seconds: 00:01/00:04 fits but 00:00/00:04 doesn't,
  // so the recording has to be really playing.
  await phone.sees(/00:0[1-4]\/00:04/)
  await phone.back()
  await phone.tap('测评')
  // A wrong answer first: the line still reads 春不觉晓, with the gap unfilled. The three right ones
  // that follow lead on to the notes.
  await phone.tap('明')
  expect(await phone.page.locator('.quiz .line').first().textContent()).toBe('春不觉晓')
  await phone.tap('眠')
  await phone.tap('啼')
  await phone.tap('落')
  await isOnTab(phone, '注释')

  await phone.tap('修改')
  // Waits until the form has the stored recording, before another tab of it is edited.
  await phone.page.getByRole('button', { name: /删除.*mp3/ }).waitFor()
  await phone.tap('注释')
  await write(phone, '啼：鸣叫。')
  await phone.tap('修改')
  await phone.sees('点击图片播放朗读')
  await phone.sees('啼：鸣叫。')
})

journey(
  'a topic of somebody else stays, the reason is told, and what was written is kept',
  async ({ phone }) => {
    const refusal = '只能操作自己的专题'
    await comeBackAs(phone, 'colleague', '/pages_teach/today/index')
    await chooseInMenu(phone, '春晓', '撤销')
    await phone.sees(refusal)
    // Waits for the first message to vanish. Otherwise the check after the second attempt could
    // find the old one.
    await phone.seesNo(refusal)
    await chooseInMenu(phone, '春晓', '修改')
    await write(phone, '全班齐读三遍')
    await phone.tap('修改')
    await phone.sees(refusal)
    await phone.sees('全班齐读三遍')
  },
)

journey(
  'a teacher prepares a chapter and syncs a resource; a parent reads it',
  async ({ phone, school, anotherPhone }) => {
    await comeBackAs(phone, 'teacher', '/pages_teach/plan/index')
    await phone.tap('添加章节')
    await select(phone, '请选择版本', '版')
    await phone.tap('提交')
    await phone.sees('章节或标题为空')
    await select(phone, '请选择章节', '第二单元/')
    await phone.tap('提交')
    await phone.sees('添加成功')
    await phone.tap('朗读与品析')
    // The reply itself succeeds and only the status inside it says 500. It is given once, so the
    // retry below reaches the service.
    await phone.page.route(
      '**/Course.Plan/index?*limit=0*',
      (route) => route.fulfill({ json: { status: 500 } }),
      { times: 1 },
    )
    await phone.tap('发布')
    await phone.sees('加载失败')
    await phone.type('请输入描述', '生字表')
    await write(phone, '酝酿、黄晕')
    await phone.tap('课前')
    await phone.tap('提交')
    // The chapter says to which grade and lesson the resource belongs.
    await phone.sees('导案还没有加载，请重试')
    await phone.tap('重试')
    await phone.sees('朗读与品析')
    await phone.tap('提交')
    await card(phone, '生字表').getByText('酝酿、黄晕').waitFor()
    const { plans, resources } = school.school.office
    const resource = resources.find(({ describtion }) => describtion === '生字表')
    const chapter = plans.find(({ id }) => id === resource?.plan_id)!
    const { grade_id, subject_id, title_id } = chapter
    // The teacher entered none of these three ids. They must have been taken over from the
    // chapter.
    expect(resource).toMatchObject({ grade_id, subject_id, title_id })
    await chooseInMenu(phone, '生字表', '修改')
    // `fill` replaces the whole text, so the old words are repeated with the addition.
    await phone.page.locator('[contenteditable=true]', { hasText: '酝酿' }).fill('酝酿、黄晕、蓑衣')
    await phone.tap('修改')
    await phone.tap('选择资源')
    await phone.tap('选择生字表')
    await phone.tap('同步到教体局')
    await phone.tap('确定')
    await card(phone, '生字表').getByText('同步').waitFor()

    const parent = await anotherPhone()
    await comeBackAs(parent, 'parent', '/pages_teach/plan/look')
    await parent.sees(/学年.*语文/)
    await parent.tap('朗读与品析')
    await parent.sees('生字表')
    // The names are matched from start to end, so a longer label that merely contains one of the
    // words doesn't count. The locator is evaluated anew at each count, on the list and again on
    // the opened resource.
    const editing = parent.page.getByRole('button', { name: /^(更多|发布|修改|选择资源)$/ })
    expect(await editing.count()).toBe(0)
    await parent.tap('生字表')
    await parent.page.locator('.html h3', { hasText: '生字表' }).waitFor()
    await parent.sees('酝酿、黄晕、蓑衣')
    expect(await editing.count()).toBe(0)
  },
)

journey(
  'resources that a search hides stay with the bureau, also if another one was deleted',
  async ({ phone, school }) => {
    const { evaluation, office } = school.school
    const { mem_id } = named(school.school, 'teacher')
    // More than one resource is needed, so that something is left with the bureau after one is
    // deleted.
    const evidence = evaluation.evidence.find((one) => one.mem_id === mem_id && one.planres_ids.length > 1)!
    // A copy of the ids, so that syncing can't change the expected result along with the record.
    const filed = new Set(evidence.planres_ids)
    await comeBackAs(phone, 'teacher', '/pages_teach/plan/index')
    await phone.tap(office.plans.find(({ id }) => id === evidence.plan_id)!.plan_name)
    await phone.type('请输入标题、年级或班级', '预习提纲')
    await phone.page.keyboard.press('Enter')
    await phone.seesNo('看图说话')
    await phone.tap('选择资源')
    // On the teacher's other phone.
    const deleted = office.resources.findIndex(({ id }) => evidence.planres_ids.includes(id))
    // Removes the resource from the service and its id from the expectation. With ids 4, 5 and 6,
    // deleting 4 leaves 5 and 6, although the search hides resources on the page.
    filed.delete(office.resources.splice(deleted, 1)[0].id)
    await phone.tap('同步到教体局')
    await phone.tap('确定')
    await phone.sees('同步成功')
    // Compared as sets, since the order of the ids doesn't matter.
    expect(new Set(evidence.planres_ids)).toEqual(filed)
  },
)

journey(
  'a resource published without a chapter is found on the class’s day',
  async ({ phone, anotherPhone }) => {
    await comeBackAs(phone, 'teacher', '/pages_teach/plan/index')
    await phone.tap('直接发布')
    await phone.type('请输入描述', '带卷尺')
    await write(phone, '量一量课桌的长和宽。')
    await phone.tap('课前')
    await phone.tap('提交')
    // The form disappears once the resource is published. Only then does the parent look for it.
    await phone.page.getByPlaceholder('请输入描述').waitFor({ state: 'detached' })

    const parent = await anotherPhone()
    await comeBackAs(parent, 'parent', '/pages/index/index')
    await parent.sees('七年级1班')
    await parent.tap('翻转课堂')
    await parent.tap('带卷尺')
    await parent.sees('量一量课桌的长和宽。')
  },
)

journey('a day without lessons is no failure where empty lists are refused', async ({ phone, school }) => {
  // Empties the array in place, so everything that holds it sees no resources.
  school.school.office.resources.length = 0
  // Set up before the page opens, as only requests made afterwards are caught.
  await refuseEmptyLists(phone)
  await comeBackAs(phone, 'student', '/pages/index/index')
  await phone.tap('翻转课堂')
  await card(phone, '今日课堂').getByText('没有数据').waitFor()
})

journey('a text whose kind was unticked is not left out unasked', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', '/pages_teach/prepare/add')
  await phone.type('请输入描述', '生字表')
  await write(phone, '酝酿、黄晕')
  await phone.tap('课前')
  await phone.tap('网页')
  await phone.type('标题', '朗读')
  await phone.type('网址', 'https://school.example/spring')
  // A second tap unticks the kind, while its text stays written in the form.
  await phone.tap('文档')
  await phone.tap('提交')
  // Cancelling keeps the form open, so the kind can be ticked again and nothing is sent without
  // the text.
  await answerDialog(phone, '文档未选中', '取消')
  await phone.tap('文档')
  await phone.tap('提交')
  await phone.page.getByRole('tab', { name: '主页' }).waitFor()
  // The stored resource has both kinds in `type` and still carries the text.
  expect(school.school.office.resources).toContainEqual(
    expect.objectContaining({ type: '0,6', doc: expect.stringContaining('黄晕') }),
  )
})

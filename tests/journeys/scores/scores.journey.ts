/*
 * Follows teachers, parents and the office from the list of exams into classes, students and
 * trends. Expected names and numbers come partly from the school's own data, which some journeys
 * also change to reach rare states. Where the order of answers matters, `holdRequests` keeps one
 * back until the function that it returned is called.
 */
import { expect } from 'vitest'
import { gradeRows } from '../../../service/scores/figures.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import type { Phone } from '../phone.ts'
import { signIn } from '../sign-in.ts'
import { chooseInMenu } from '../steps.ts'

const EXAM = '期末模拟考试'

async function openScores(phone: Phone, account: string) {
  await signIn(phone, account)
  await phone.tap('工作台')
  await phone.tap('成绩查询')
}

/**
 * A click needs exactly one match, and `hasText` also finds parts of a text. So `place` has to
 * single out one card in the list that this account sees.
 */
const openExam = ({ page }: Phone, place: string) =>
  page.locator('.qor-card', { hasText: EXAM }).filter({ hasText: place }).click()

/**
 * Rows that are in the document but not shown are left out, so `first()` and `nth(1)` count what
 * the user sees.
 */
const students = ({ page }: Phone) => page.locator('tbody button').filter({ visible: true })

/**
 * Clicks the first label below a chart. Labels are drawn on the canvas, so it searches for the place where the cursor
 * changes.
 */
async function tapFirstLabel({ page }: Phone) {
  const canvas = page.locator('.chart canvas').filter({ visible: true })
  const { x, y, width, height } = (await canvas.boundingBox())!
  // The cursor is set on the canvas's parent, so its style is the one to read.
  const isLabel = () =>
    canvas.evaluate((element) => getComputedStyle(element.parentElement!).cursor === 'pointer')
  // Tries every 5 pixels in the left half, 22 pixels above the lower edge. On a chart 360 pixels
  // wide that is 30 to 175, or 30 tries. The first hit belongs to the leftmost label.
  for (let left = 30; left < width / 2; left += 5) {
    await page.mouse.move(x + left, y + height - 22)
    if (await isLabel()) return page.mouse.click(x + left, y + height - 22)
  }
  throw new Error('The chart has no label to tap')
}

journey('a teacher goes from the second class down to a student’s trend', async ({ phone, school }) => {
  await openScores(phone, 'teacher')
  await phone.sees(EXAM)
  await openExam(phone, '七年级1班')
  await phone.sees('道法')
  await phone.page.getByText('七年级1班', { exact: true }).filter({ visible: true }).click()
  await phone.page.getByRole('option', { name: '七年级2班' }).click()
  // This subject was listed for the first class, so its absence shows that the table has changed
  // to the second.
  await phone.seesNo('道法')
  await phone.page.getByRole('columnheader', { name: '语文' }).waitFor()
  await students(phone).first().waitFor()

  const { exams } = school.school.scores
  // The subject that the teacher teaches is selected there.
  const { forward, backward } = gradeRows(exams, exams[0])[1].subjectes.chinese
  await phone.page.getByText('全部', { exact: true }).filter({ visible: true }).click()
  await phone.sees(`退步${backward}人`)
  await phone.page.getByRole('option', { name: `进步${forward}人` }).click()

  await phone.tap('成绩趋势')
  await phone.sees('人数详情')
  await phone.sees('合计')
  await phone.back()
  await phone.seesNo('人数详情')
  // The name has to be read before the tap, as the next screen is recognised by it.
  const name = (await students(phone).first().innerText()).trim()
  await students(phone).first().click()
  await phone.sees(`${name}成绩详情`)
  await phone.sees('满分560')
  await phone.tap('成绩趋势')
  await phone.sees(`${name}成绩分析`)
  await phone.sees('年级平均分')
})

journey('a teacher finds the own classes’ exams though the address book is late', async ({ phone }) => {
  const { page } = phone
  const book = '/Chat/getMsgList'
  // With the address book held back, the filter first offers grades; the classes appear after
  // `deliver()`.
  const deliver = await holdRequests(page, book)
  await openScores(phone, 'teacher')
  await phone.sees('全部年级')
  deliver()
  await phone.sees('全部班级')
  await phone.sees(/· 七年级2班$/)

  // Nobody releases the request this time, so the class codes sent after the reload can't come
  // from a new address book.
  await holdRequests(page, book)
  const [request] = await Promise.all([page.waitForRequest(/classIndex/), page.reload()])
  expect(new URL(request.url()).searchParams.get('classcode')).toBe('cls1010000000014,cls1010000000015')
  await phone.sees(/· 七年级2班$/)
  // The lookahead excuses classes 1 and 2. A line that ends in “· 七年级3班” would match, and fail the
  // check.
  await phone.seesNo(/· (?!七年级[12]班).*班$/)
})

journey('last year’s exams open after the class moved up a grade', async (scene) => {
  const { phone, anotherPhone, school } = scene
  const { page } = phone
  // `parseInt` stops at the dash: “2024-2025” gives 2024, so `nextYear` is 2025 and “2025-2026” is
  // typed below.
  const nextYear = Number.parseInt(school.school.scores.exams[0].year) + 1
  await comeBackAs(phone, 'teacher', '/pages_teach/classes/index')
  await chooseInMenu(phone, '七年级1班', '修改班级')
  await phone.type('请输入学年', `${nextYear}-${nextYear + 1}`)
  await page.getByRole('combobox').filter({ hasText: '七年级', visible: true }).click()
  await phone.tap('八年级')
  await phone.tap('修改')
  await phone.sees('八年级1班')

  await phone.open('/pages_work/score/score')
  // The class is now in the eighth grade, but its exam is still listed under the old name.
  await openExam(phone, '七年级1班')
  await students(phone).nth(1).waitFor()
  await phone.tap('成绩趋势')
  await phone.sees('人数详情')
  await students(phone).first().waitFor()

  const office = await anotherPhone()
  await comeBackAs(office, 'office', '/pages_work/score/score')
  await openExam(office, '七年级')
  await office.sees('考试人数')
  // `tapFirstLabel` measures the chart once and doesn't search again, so loading has to be over
  // first.
  await office.seesNo('加载中...')
  await tapFirstLabel(office)
  await office.sees('七年级1班成绩详情')
  await office.page.getByRole('combobox').filter({ hasText: '七年级1班', visible: true }).waitFor()
  await students(office).nth(1).waitFor()
})

journey('a parent finds the own child alone', async ({ phone, school }) => {
  await signIn(phone, 'parent')
  // All their exams are listed, even if the selected entry is that of a class that hasn't accepted the child yet.
  await phone.tap('七年级1班 陆子墨')
  await phone.tap('陆子墨(待审核)')
  await phone.tap('工作台')
  await phone.tap('成绩查询')
  await phone.sees(EXAM)
  // Parents can only filter by year, as the list of classes would be empty.
  const filters = phone.page.getByRole('combobox').filter({ visible: true })
  // Exactly one filter may be there, and it has to show a school year.
  expect(await filters.allInnerTexts()).toEqual([expect.stringMatching(/^\d{4}-\d{4}$/)])
  // Holds back the class's details, so that the trend is opened before they have arrived.
  const release = await holdRequests(phone.page, '/Electronic.Examresult/classDetail')
  await openExam(phone, '七年级1班')
  await phone.tap('成绩趋势')
  release()
  await phone.sees('校平均分')
  expect(await students(phone).allInnerTexts()).toEqual(['陆子墨'])
  await phone.tap('成绩趋势')
  await phone.sees('陆子墨成绩分析')
  await phone.sees('年级平均分')
  await phone.back()

  // This result belongs to another child. The list doesn't lead there, so the page is opened by
  // its address.
  const { id } = school.school.scores.exams[0].results[1]
  await phone.open(`/pages_work/score/stuDetail?item=${encodeURIComponent(JSON.stringify({ id }))}`)
  await phone.sees('没有查看该成绩的权限')
  await phone.tap('成绩趋势')
  await phone.sees('没有成绩无法分析')

  school.school.scores.exams = []
  await phone.open('/pages_work/score/score')
  await phone.sees('没有考试')
  // A locator searches anew with each call, so this counts the filters of the page as it is now.
  expect(await filters.count()).toBe(0)
})

journey('the office goes from a grade’s chart into a class and back', async ({ phone }) => {
  await openScores(phone, 'office')
  await openExam(phone, '七年级')
  await phone.sees('考试人数')
  await phone.seesNo('加载中...')
  await tapFirstLabel(phone)
  await phone.sees('七年级1班成绩详情')
  await phone.sees('陆子墨')
  await phone.back()
  await phone.sees('考试人数')
  await phone.tap('教师')
  // The teachers' table has no total, so its absence shows that the tab has changed.
  await phone.seesNo('总分')
  await phone.tap('成绩趋势')
  await phone.sees('成绩分析')
  await phone.sees('七年级2班')
  await phone.seesNo('加载中...')
  await tapFirstLabel(phone)
  await phone.sees('入学摸底考试')
  await phone.back()
  // The first choice hides the exam of the seventh grade, and the second brings it back.
  for (const name of ['三年级', '全部年级']) {
    await phone.page.getByRole('combobox').filter({ visible: true }).first().click()
    await phone.page.getByRole('option', { name, exact: true }).click()
    // An exam only names its grade while all grades are listed.
    await (name === '三年级' ? phone.seesNo(/· 七年级$/) : phone.sees(/· 七年级$/))
  }
  for (const title of ['第1次随堂', '']) {
    await phone.type('请输入考试描述', title)
    await phone.page.keyboard.press('Enter')
    await (title ? phone.seesNo(/· 七年级$/) : phone.sees(/· 七年级$/))
  }
})

import { expect } from 'vitest'
import { named, nextId } from '../../../service/core/index.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests } from '../network.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog, card, isOnTab, tapInCard } from '../steps.ts'
import { uploadPhoto } from './cards.ts'

const MAILBOX = '/pages_work/mailbox/mailbox'
const TITLE = '午餐的汤太凉'

journey(
  'an anonymous letter with a picture is answered and rated',
  async ({ phone: parent, school, anotherPhone }) => {
    const office = await anotherPhone()
    await comeBackAs(office, 'office', MAILBOX)
    await comeBackAs(parent, 'parent', MAILBOX)
    await parent.tap('写信')
    await parent.tap('提交')
    await parent.sees('标题不能为空')
    await parent.type('请输入标题', TITLE)
    await parent.type('内容', '希望加个保温桶')
    await uploadPhoto(parent)
    const release = await holdRequests(parent.page, '/Electronic.Suggest/add')
    await parent.tap('提交')
    await parent.tap('正在提交...')
    await parent.sees('请等待提交结束')
    release()
    await card(parent, TITLE).waitFor()
    expect(school.school.mailbox.letters.filter(({ title }) => title === TITLE)).toHaveLength(1)

    await tapInCard(office, TITLE, '(详情)')
    await card(office, '匿名:是').locator('img[src*="/uploads/"]').waitFor()
    await tapInCard(office, TITLE, '回复')
    await office.type('请输入回复内容', '下周起使用保温桶')
    school.answer('POST /Electronic.Suggest/receipt', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
    await office.tap('提交')
    await office.page.getByRole('dialog').waitFor({ state: 'hidden' })
    await tapInCard(office, TITLE, '回复')
    await office.tap('提交')
    await office.sees('回复成功')
    await card(office, TITLE).waitFor({ state: 'detached' })

    await parent.tap('待评价')
    await tapInCard(parent, '下周起使用保温桶', '评价')
    await parent.tap('提交')
    await parent.sees('请先打分')
    await parent.page.getByRole('dialog').getByRole('radio').last().click()
    await parent.tap('提交')
    await parent.sees('评价成功')
    await parent.tap('已评价')
    await card(parent, TITLE).waitFor()
    expect(school.school.mailbox.letters[0].satisfaction).toBe(5)
  },
)

journey(
  'a changed letter keeps its paragraphs and media, and the head may answer',
  async ({ phone, school }) => {
    const [letter] = school.school.mailbox.letters
    await comeBackAs(phone, 'parent', MAILBOX)
    await tapInCard(phone, letter.title, '更多')
    await phone.tap('修改')
    await phone.type('请输入标题', '东门 50% & #1')
    await phone.tap('提交')
    await card(phone, '标题:东门 50% & #1').waitFor()
    expect(letter.content).toMatch(/安全。<\/p><p>建议.*<video.*<img/)
    expect(letter.content.match(/<img/g)).toHaveLength(1)
    await tapInCard(phone, letter.title, '更多')
    await phone.tap('撤回')
    await phone.tap('确定')
    await card(phone, letter.title).waitFor({ state: 'detached' })

    const answered = school.school.mailbox.letters.find(({ receipt }) => receipt)
    phone.edition = 'main'
    await comeBackAs(phone, 'admin', `${MAILBOX}?msgid=${answered?.id}`)
    await isOnTab(phone, '待评价')
    await phone.sees('修改回复')
  },
)

journey(
  'the second reply to a letter knows the first, and keeps its own text',
  async ({ phone, school, anotherPhone }) => {
    const [letter] = school.school.mailbox.letters
    const second = await anotherPhone()
    for (const [answerer, account, reply] of [
      [phone, 'office', '明天起有保安值守'],
      [second, 'admin', '已经安排'],
    ] as const) {
      await comeBackAs(answerer, account, MAILBOX)
      await tapInCard(answerer, letter.title, '回复')
      await answerer.type('请输入回复内容', reply)
    }
    await phone.tap('提交')
    await card(second, letter.title).waitFor({ state: 'detached' })
    await second.tap('提交')
    await answerDialog(second, '已保存：明天起有保安值守', '返回查看')
    await second.sees('他人的回复:')
    expect(letter.receipt).toBe('明天起有保安值守')
    await second.type('请输入回复内容', '明天起有保安值守，共两人')
    await second.tap('提交')
    await second.sees('修改回复成功')
    expect(letter.receipt).toBe('明天起有保安值守，共两人')
  },
)

journey(
  'scrolling closes the open letter, and a withdrawn one leaves the badge',
  async ({ phone, school }) => {
    const { letters } = school.school.mailbox
    const memcode = named(school.school, 'office').uniquecode
    letters.unshift(
      ...letters.slice(0, 3).map((letter) => ({ ...letter, id: nextId(school.school), memcode })),
    )
    await comeBackAs(phone, 'office', MAILBOX)
    await phone.page.getByText('提交时间').first().click()
    await phone.sees('匿名:')
    await phone.page.locator('.middle > .scroller').evaluate((list) => list.scrollBy(0, 200))
    await phone.seesNo('匿名:')

    await isOnTab(phone, '未回复 8')
    await phone.tap('更多')
    await phone.tap('撤回')
    await phone.tap('确定')
    await isOnTab(phone, '未回复 7')
  },
)

journey(
  'a letter begun while the school of a guest was still shown goes to the parent’s own',
  async ({ phone, school }) => {
    const { members, classes } = school.school
    const families = members.filter(({ uniquecode }) => /^(par|stu)/.test(uniquecode))
    for (const one of [...families, ...classes]) one.school_id = 102
    phone.edition = 'parents'
    await phone.open()
    await phone.sees('青禾实验学校')
    const release = await holdRequests(phone.page, '/Chat/getMsgList')
    await signIn(phone, 'parent')
    await phone.open('/pages_work/mailbox/letters')
    await phone.type('请输入标题', TITLE)
    await phone.type('内容', '希望加个保温桶')
    release()
    await phone.page.waitForFunction(() => JSON.parse(localStorage['lifeData.vuex_user']).school.id === 102)
    const [request] = await Promise.all([phone.page.waitForRequest(/Suggest\/add/), phone.tap('提交')])
    expect(request.postDataJSON()).toMatchObject({ title: TITLE, school_id: 102 })
  },
)

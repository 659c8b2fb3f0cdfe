/*
 * Checks that homework drafts, reviews and answers survive reloads, failed uploads, lost replies
 * and a second device. Common cases go to `formJourneys` and `editorJourneys`; the journeys
 * written out here need a certain order of events. They get it by holding requests or losing
 * replies, and by changing or reading the stored submissions in `school.school.homework`. Traps of
 * this kind have to be set before the tap that sends the request.
 */
import { expect, vi } from 'vitest'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply } from '../network.ts'
import { PATIENCE, tapOn, type Phone } from '../phone.ts'
import { answerDialog, card, filesAreUploaded, picture, tapInCard } from '../steps.ts'

const LIST = '/pages_index/homework/homework'

/**
 * Waits until the one visible field with this placeholder has exactly this text, which may be
 * empty. Fields that are hidden are left out, as a second match would make Playwright fail.
 */
const holds = ({ page }: Phone, field: string, text: string) => {
  const input = page.getByPlaceholder(field).filter({ visible: true })
  return vi.waitUntil(async () => (await input.inputValue()) === text, PATIENCE)
}

formJourneys([
  {
    name: 'a task for a class',
    account: 'teacher',
    other: 'colleague',
    address: '/pages_index/homework/submit?type=1',
    fill: (phone) => phone.type('请输入作业内容', TYPED),
    files: { path: '/Course.Homework/add', records: (school) => school.homework.tasks, dealt: { status: 1 } },
  },
])

editorJourneys([
  {
    name: 'a published task',
    account: 'teacher',
    // The address is made from the journey's own school, so the id is that of a task that exists
    // there.
    address: ({ homework }) => `/pages_index/homework/submit?type=1&id=${homework.tasks[0].id}`,
    button: '修改',
  },
])

journey('a comment that was prepared for one student is there for that student alone', async (scene) => {
  const { phone, school } = scene
  await comeBackAs(phone, 'teacher', LIST)
  await tapInCard(phone, '随堂默写', '已提交')
  // The cards are looked up at each use, so place 0 is whichever card is the first with a 点评
  // button at that moment.
  const works = phone.page
    .locator('.qor-card')
    .filter({ has: phone.page.getByRole('button', { name: '点评' }) })
  const review = async (place: number) => {
    await tapOn(works.nth(place).getByRole('button', { name: '点评' }))
    await phone.sees('教师评语')
  }
  await review(0)
  await phone.type('请输入评语', TYPED)
  await phone.tap('关闭')
  await review(1)
  await holds(phone, '请输入评语', '')
  await phone.tap('关闭')
  // The work changes after the comment was prepared for it. The comment has to stay, but
  // submitting it then brings up the question answered below.
  for (const work of school.school.homework.submissions) work.content = '重写了一遍'
  await phone.page.reload()
  await phone.sees('重写了一遍')
  await review(0)
  await holds(phone, '请输入评语', TYPED)
  await phone.tap('优秀')
  await phone.tap('确定')
  await answerDialog(phone, '学生修改了提交的内容', '仍然提交')
  await phone.sees('批改完成!')
  // Waits for the message to go, or the same wait at the end of the journey could be met by this
  // old one.
  await phone.seesNo('批改完成!')

  // With this request held, the first review can be closed and the second opened before the answer
  // comes.
  const release = await holdRequests(phone.page, '/Course.HomeworkStudent/index')
  await review(0)
  await phone.tap('优秀')
  await phone.tap('确定')
  await phone.tap('关闭')
  await review(1)
  release()
  await phone.sees('批改完成!')
})

journey('a voice message for a student outlasts a failed upload, and a return', async ({ phone, school }) => {
  const { page } = phone
  const upload = '**/api/Base/upload*'
  await page.context().grantPermissions(['notifications', 'microphone'])
  await comeBackAs(phone, 'teacher', LIST)
  await tapInCard(phone, '随堂默写', '已提交')
  await phone.tap('点评')
  phone.expectTrouble(/ERR_FAILED/)
  // Each upload now fails in the browser with ERR_FAILED, until the route is removed.
  await page.route(upload, (route) => route.abort())
  await phone.tap('录音')
  await phone.tap('开始录音')
  // Lets the recording run for at least two seconds before it is saved: 00:00:02 matches, 00:00:01
  // doesn't.
  await phone.sees(/00:00:0[2-9]/)
  await phone.tap('保存')
  await phone.sees('上传失败，重试')
  await phone.tap('打回')
  await phone.sees('有文件上传失败,请重试或删除')
  await page.unroute(upload)
  await phone.tap('上传失败，重试')
  // Neither the failed nor the running state may be left. 打回 would be refused while the file isn't
  // uploaded.
  await phone.seesNo(/^上传(失败|中)/)
  await phone.tap('打回')
  await phone.type('请输入打回说明', TYPED)
  await phone.tap('确定')
  await phone.sees('打回成功!')
  // The note just typed identifies the work. Its fields are then set as if the student had handed
  // in a correction, with a text by which its card can be found.
  const work = school.school.homework.submissions.find(({ repulse }) => repulse === TYPED)!
  Object.assign(work, { status: 3, content1: '订正好了', annexlist1: work.annexlist })
  await page.reload()
  await tapInCard(phone, '订正好了', '点评')
  await page.getByRole('button', { name: '删除录音' }).waitFor()
})

journey('an answer outlasts a reload, and goes on as a draft when it is withdrawn', async ({ phone }) => {
  await comeBackAs(phone, 'student', LIST)
  await tapInCard(phone, '古诗抄写', '去提交')
  await phone.type('写备注或说明', TYPED)
  // Holding the upload keeps the file unfinished long enough for the attempt to leave, which has
  // to bring up a question. Answering 取消 stays on the page, and only then may the upload go on.
  const release = await holdRequests(phone.page, '/Base/upload')
  await phone.pickFile('上传', [picture('古诗.svg')])
  await phone.page.locator('.picker .cover').waitFor()
  await phone.back()
  await answerDialog(phone, '文件还未上传', '取消')
  release()
  await filesAreUploaded(phone)
  // Reloading throws away what the page had in memory, so the file and the text must come from
  // what was kept. This is used for the draft and again after the withdrawal.
  const isThere = async () => {
    await phone.page.reload()
    await phone.page.getByRole('button', { name: '删除古诗.svg' }).waitFor()
    await holds(phone, '写备注或说明', TYPED)
  }
  await isThere()
  // Without the reply the phone can't know whether the answer has arrived, so submitting once more
  // must work.
  await loseReply(phone, '/Course.HomeworkStudent/submit')
  await phone.tap('提交')
  await phone.tap('确定')
  await phone.sees('请检查网络是否正常')
  await phone.tap('提交')
  await phone.tap('确定')
  await phone.seesNo('解答')
  await phone.page.reload()
  // Here the member taps just once: the withdrawal has to succeed although its first reply is
  // lost.
  await loseReply(phone, '/Course.HomeworkStudent/withdraw')
  await phone.tap('撤回')
  await phone.tap('确定')
  await phone.sees('撤回成功')
  await isThere()

  // Tasks open before the contact book has arrived.
  await holdRequests(phone.page, '/Chat/getMsgList')
  // Leaves the app, so that opening the list starts it from nothing while the address book is
  // still held.
  await phone.page.goto('about:blank')
  await phone.open(LIST)
  await tapInCard(phone, '古诗抄写', '去提交')
  await holds(phone, '写备注或说明', TYPED)
})

journey('an answer that was corrected after a lost reply takes the place of the first', async (scene) => {
  const { phone, school } = scene
  const handIn = async () => {
    await phone.tap('提交')
    await phone.tap('确定')
  }
  await comeBackAs(phone, 'student', LIST)
  await tapInCard(phone, '古诗抄写', '去提交')
  await phone.type('写备注或说明', '第一稿')
  await phone.pickFile('上传', [picture('古诗.svg')])
  await filesAreUploaded(phone)
  await loseReply(phone, '/Course.HomeworkStudent/submit')
  await handIn()
  await phone.sees('请检查网络是否正常')
  // Only the text is replaced; the picture of the first attempt stays as it is.
  await phone.type('写备注或说明', TYPED)
  await handIn()
  await phone.seesNo('解答')
  await phone.tap('撤回')
  await phone.tap('确定')
  await phone.seesNo('我的提交')
  await holds(phone, '写备注或说明', TYPED)
  await handIn()
  const { submissions } = school.school.homework
  await vi.waitUntil(() => submissions.some(({ content }) => content === TYPED), PATIENCE)
})

journey("an answer that is on its way can't be changed, and is handed in once", async ({ phone, school }) => {
  await comeBackAs(phone, 'student', LIST)
  await tapInCard(phone, '古诗抄写', '去提交')
  await phone.type('写备注或说明', TYPED)
  await phone.pickFile('上传', [picture('古诗.svg')])
  await filesAreUploaded(phone)
  const release = await holdRequests(phone.page, '/Course.HomeworkStudent/submit')
  await phone.tap('提交')
  await phone.tap('确定')
  // An inert part of the page takes neither taps nor typing. The same must hold when the task is
  // left and opened again while the request is still out.
  await phone.page.locator('[inert]').getByPlaceholder('写备注或说明').waitFor()
  await phone.back()
  await tapInCard(phone, '古诗抄写', '去提交')
  await phone.page.locator('[inert]').getByPlaceholder('写备注或说明').waitFor()
  release()
  await phone.seesNo('解答')
  await card(phone, TYPED).waitFor()
  // Counted once the card is shown, so the answer is stored by then, and opening the task twice
  // must not have stored it twice.
  expect(school.school.homework.submissions.filter(({ content }) => content === TYPED)).toHaveLength(1)
})

journey('what father and child hand in goes together, and one of their texts', async (scene) => {
  const { phone, anotherPhone, school } = scene
  const tablet = await anotherPhone()
  const handIn = async (device: Phone) => {
    await device.tap('提交')
    await device.tap('确定')
  }
  // Both devices get their draft ready before either hands in. Otherwise the second would open a
  // task that is already answered.
  for (const [device, text] of [
    [phone, '第一稿'],
    [tablet, TYPED],
  ] as const) {
    await comeBackAs(device, 'student', LIST)
    await tapInCard(device, '古诗抄写', '去提交')
    await device.type('写备注或说明', text)
    await device.pickFile('上传', [picture(`${text}.svg`)])
    await filesAreUploaded(device)
  }
  await handIn(phone)
  await phone.sees('我的提交')
  await handIn(tablet)
  // The second device isn't allowed to overwrite unseen: it is shown the stored text, keeps its
  // own, and has to hand in again.
  await tablet.sees(/已保存：第一稿/)
  await tablet.tap('返回查看')
  await card(tablet, '陆子墨').getByText('第一稿').waitFor()
  await holds(tablet, '写备注或说明', TYPED)
  await handIn(tablet)
  await tablet.seesNo('解答')
  const { submissions } = school.school.homework
  const stored = submissions.filter(({ content }) => ['第一稿', TYPED].includes(content))
  // The array must match in length, so there is one record and not two. It has the later text and
  // both files, joined by a bar with that of the first device in front.
  expect(stored).toMatchObject([{ content: TYPED, annexlist: expect.stringMatching(/第一稿.*\|.*交到/) }])

  // Withdrawn on one device, the work goes on as a draft on the other, too: with its picture, and what was typed.
  const withdraw = async (device: Phone) => {
    await device.tap('撤回')
    await device.tap('确定')
  }
  const hasPicture = (device: Phone) =>
    device.page.getByRole('button', { name: `删除${TYPED}.svg` }).waitFor()
  // The phone has to show the joined work as handed in before the tablet withdraws it. Its own
  // withdrawal then meets work that is no longer there to withdraw, and must still give back the
  // draft.
  await phone.page.reload()
  await card(phone, TYPED).waitFor()
  await withdraw(tablet)
  await hasPicture(tablet)
  await withdraw(phone)
  await hasPicture(phone)
  await holds(phone, '写备注或说明', TYPED)
  await handIn(phone)
  await tablet.page.reload()
  await tablet.tap('编辑')
  // The tablet is in the middle of an edit when the phone withdraws the work. What it hands in
  // afterwards must be taken all the same.
  await tablet.type('写备注或说明', '第二稿')
  await withdraw(phone)
  await hasPicture(phone)
  await handIn(tablet)
  await tablet.seesNo('解答')
  await card(tablet, '陆子墨').getByText('第二稿').waitFor()
})

import { readFileSync } from 'node:fs'
import { expect } from 'vitest'
import { editorJourneys, formJourneys, TYPED } from '../forms.ts'
import { journey } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply, refuseEmptyLists, requestFails } from '../network.ts'
import { select } from '../office/steps.ts'
import type { Phone } from '../phone.ts'
import { answerDialog } from '../steps.ts'

const CLIP = 'service/seed/films/sun.mp4'
const FORM = '/pages_index/lesson/publish?subjectid=1'

async function fill(phone: Phone, clip: Parameters<Phone['pickFile']>[1] = CLIP) {
  await phone.tap('选择视频')
  await phone.pickFile('相册中选择', clip)
  await phone.sees('重新选择')
  await phone.type('添加作品描述...', TYPED)
}

formJourneys([
  {
    name: 'a short lesson',
    account: 'teacher',
    other: 'colleague',
    address: FORM,
    fill,
    asks: '视频未上传',
    send: (phone) => phone.tap('发布视频'),
    files: { path: '/Course.Lesson/add', records: (school) => school.lessons.lessons, needsData: true },
  },
  {
    name: 'an author’s introduction',
    account: 'teacher',
    other: 'leader',
    address: '/pages_index/lesson/note?id=1',
    fill: (phone) => phone.type('介绍一下自己', TYPED),
  },
])

editorJourneys([
  {
    name: 'a short lesson',
    account: 'teacher',
    address: '/pages_index/lesson/publish?id=1',
    reads: '/Course.Lesson/view',
    button: '发布视频',
  },
  ...['setting', 'note', 'label'].map((page) => ({
    name: `an author’s ${page}`,
    account: 'teacher',
    address: `/pages_index/lesson/${page}?id=1`,
    reads: '/Course.Lecturer/view',
    button: '保存',
  })),
])

journey('a draft whose answer got lost can be published', async ({ phone, school }) => {
  await comeBackAs(phone, 'teacher', FORM)
  await fill(phone)
  await loseReply(phone, '/Course.Lesson/add')
  const lost = requestFails(phone, 'Lesson/add')
  await phone.tap('存草稿')
  await lost
  await phone.tap('发布视频')
  await phone.sees('已提交审核')
  const filed = school.school.lessons.lessons.filter(({ description }) => description === TYPED)
  expect(filed.map(({ draft }) => draft)).toEqual([1])
})

journey('a first lesson that never reached the service can be sent again', async ({ phone, school }) => {
  school.school.lessons.lessons.length = 0
  await refuseEmptyLists(phone)
  await comeBackAs(phone, 'teacher', FORM)
  // The service only creates covers for MP4 files.
  await fill(phone, { name: 'IMG_0042.MOV', mimeType: 'video/quicktime', buffer: readFileSync(CLIP) })
  phone.expectTrouble(/Lesson\/add/)
  await phone.page.route('**/api/Course.Lesson/add', (route) => route.abort(), { times: 1 })
  const lost = requestFails(phone, 'Lesson/add')
  await phone.tap('发布视频')
  await lost
  await phone.page.reload()
  await phone.sees('已恢复上次未提交的内容')
  await phone.tap('发布视频')
  await phone.sees('已提交审核')
  expect(school.school.lessons.lessons[0].poster).toMatch(/^\/uploads\/.+\.jpg$/)
})

journey('the tags and the album of a stored lesson can be chosen through a reload', async ({ phone }) => {
  const { page } = phone
  await comeBackAs(phone, 'teacher', '/pages_index/lesson/publish?id=1')
  await phone.tap('视频标签')
  await phone.sees('已选标签')
  await page.reload()
  await phone.type('输入个性标签', '期末复习')
  await phone.tap('确定')
  await phone.sees('期末复习')
  await phone.tap('视频合集')
  await phone.sees('已选合集')
  await page.reload()
  await phone.type('输入合集名称', '暑假专辑')
  await page.keyboard.press('Enter')
  await phone.tap('确定')
  await page.getByRole('button', { name: /视频合集.*暑假专辑/ }).waitFor()
  await phone.sees('期末复习')
  await phone.tap('视频合集')
  await phone.sees('已选合集')
  await phone.seesNo('已恢复上次未提交的内容')
})

journey('a lesson that is left during its upload isn’t published, and its text waits', async (scene) => {
  const { phone, school } = scene
  await comeBackAs(phone, 'teacher', FORM)
  await fill(phone)
  const release = await holdRequests(phone.page, '/Base/upload')
  const uploading = phone.page.waitForRequest(/Base\/upload/)
  await phone.tap('发布视频')
  await uploading
  await phone.back()
  await answerDialog(phone, '视频未上传')
  await phone.page.getByRole('tab', { name: '主页' }).waitFor()
  const uploaded = phone.page.waitForResponse(/Base\/upload/)
  release()
  await uploaded
  await phone.open(FORM)
  await phone.sees('已恢复上次未提交的内容')
  expect(school.school.lessons.lessons.some(({ description }) => description === TYPED)).toBe(false)
})

journey(
  'a new description leaves the subject and the video that another device has chosen',
  async (scene) => {
    const { phone, anotherPhone, school } = scene
    const lesson = school.school.lessons.lessons.find(({ id }) => id === 1)!
    const tablet = await anotherPhone()
    for (const device of [phone, tablet]) {
      await comeBackAs(device, 'teacher', '/pages_index/lesson/publish?id=1')
      await device.sees('知识点精讲')
    }
    await select(tablet, '语文', '数学')
    await tablet.tap('发布视频')
    await tablet.page.waitForURL((url) => !url.hash.includes('publish'))
    lesson.video = '/uploads/video/moon.mp4'
    await phone.type('添加作品描述...', TYPED)
    await phone.tap('发布视频')
    await phone.page.waitForURL((url) => !url.hash.includes('publish'))
    expect(lesson).toMatchObject({ description: TYPED, subject_id: 2, video: '/uploads/video/moon.mp4' })
  },
)

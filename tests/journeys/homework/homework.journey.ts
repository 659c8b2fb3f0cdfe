/*
 * Plays whole homework stories in real browser pages, from setting a task through handing in,
 * marking and grading to the statistics. Teachers, students and a parent each get a phone of their
 * own, and all of them work on one school whose records the tests can read and change directly.
 * Such a change stands for what someone else does meanwhile, and a read proves what was really
 * stored. The helpers bring a phone to a known screen and wait there, so the order of seeding,
 * opening the page and acting matters. Saves may run in the background, so stored values are often
 * polled with PATIENCE rather than checked once.
 */
import type { Locator, Route } from 'playwright-core'
import { expect, vi } from 'vitest'
import {
  childrenOf,
  dateText,
  DAY,
  HOUR,
  MINUTE,
  named,
  nextId,
  studentsOf,
} from '../../../service/core/index.ts'
import { grow } from '../../../service/seed/large.ts'
import { journey, type Scene } from '../journey.ts'
import { comeBackAs } from '../member.ts'
import { holdRequests, loseReply, refuseEmptyLists } from '../network.ts'
import { PATIENCE, tapOn, type Phone } from '../phone.ts'
import { acceptShares, leaveApp, shareIntoApp } from '../plugin.ts'
import { signIn } from '../sign-in.ts'
import { answerDialog, card, filesAreUploaded } from '../steps.ts'

const LIST = '/pages_index/homework/homework'
const TASK = '背诵打卡'

/**
 * One portrait and one landscape picture, named 作业1.svg and 作业2.svg. The solid ivory background
 * gives later colour counts a plain base without red or blue.
 */
const photos = [
  [300, 400],
  [400, 300],
].map(([width, height], index) => ({
  name: `作业${index + 1}.svg`,
  mimeType: 'image/svg+xml',
  buffer: Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="ivory"/></svg>`,
  ),
}))

/**
 * A string name matches part of a label, so 已提交 also finds "1 已提交". The first match wins, which
 * makes the choice of `place` important when a name occurs more than once.
 */
const tapIn = (place: Locator, name: string) => tapOn(place.getByRole('button', { name }).first())
/**
 * Takes the last visible match, because the same word may stand in several open dialogs or in a
 * hidden copy.
 */
const tapInPanel = ({ page }: Phone, name: string) =>
  page.getByRole('dialog').getByText(name, { exact: true }).filter({ visible: true }).last().click()
const sheetIsReady = ({ page }: Phone) => page.locator('.sheet[aria-busy=false]').waitFor()

async function openFromHome(phone: Phone) {
  // Starts on the home page, which loads the school's subjects and grades.
  await comeBackAs(phone, 'teacher', '/pages/index/index')
  await phone.sees('七年级1班')
  await phone.tap('Keldor训练')
  await card(phone, '古诗抄写').getByText('语', { exact: true }).waitFor()
}

/**
 * Needs at least one file, since it waits for the delete button of the last one. That button shows
 * the file was accepted, and the upload is awaited separately before submitting.
 */
async function handIn(phone: Phone, files: typeof photos) {
  await phone.pickFile('上传', files)
  await phone.page.getByRole('button', { name: `删除${files.at(-1)?.name}` }).waitFor()
  await filesAreUploaded(phone)
  await phone.tap('提交')
  await phone.tap('确定')
}

async function draw(phone: Phone) {
  await sheetIsReady(phone)
  // The trial click waits until the canvas can be clicked, without clicking it. Raw mouse events
  // don't wait for anything, so without this the stroke could land on something that still covers
  // the canvas.
  await phone.page.getByLabel('批改画布').click({ trial: true })
  await phone.page.mouse.move(80, 200)
  await phone.page.mouse.down()
  // Five steps report points 40 pixels right and 20 down from each other, so the page receives a
  // drawn line instead of a single jump.
  await phone.page.mouse.move(280, 300, { steps: 5 })
  await phone.page.mouse.up()
}

/** Goes to another piece of homework. Waits first, as the arrows ignore a second tap within half a second. */
async function turn(phone: Phone, title: string | RegExp, control = '下一张') {
  await phone.outlast(500)
  await phone.tap(control)
  await phone.sees(title)
}

/** Colours as a canvas stores them: alpha, blue, green, red. */
const [RED, BLUE, IVORY] = [0xff0000ff, 0xffff0000, 0xfff0ffff]

/** Counts the pixels of that colour in a marked picture on the page. */
const countPixels = ({ page }: Phone, result: string, color: number) =>
  page.locator(`img[src*="${result}"]`).evaluate(async (image: HTMLImageElement, color) => {
    // The natural size is 0 until the picture is loaded, and a canvas without area has no pixels
    // to read.
    await image.decode()
    const context = new OffscreenCanvas(image.naturalWidth, image.naturalHeight).getContext('2d')!
    context.drawImage(image, 0, 0)
    const { data } = context.getImageData(0, 0, image.naturalWidth, image.naturalHeight)
    // Reads the four bytes of a pixel as one little-endian number: red, stored as ff 00 00 ff,
    // becomes 0xff0000ff. The comparison is exact, so blended pixels at the edge of a stroke don't
    // count.
    return new Uint32Array(data.buffer).filter((pixel) => pixel === color).length
  }, color)

/** The centre of the pixels of each colour on the marking sheet. */
async function middles({ page }: Phone, colors: number[]) {
  // With the scale 'css', one pixel of the shot is one CSS pixel of the sheet on any screen
  // density. The results can therefore serve directly as click positions within the sheet.
  const shot = (await page.locator('.sheet').screenshot({ scale: 'css' })).toString('base64')
  return page.evaluate(
    async ({ shot, colors }) => {
      const image = new Image()
      image.src = `data:image/png;base64,${shot}`
      await image.decode()
      const { width, height } = image
      const context = new OffscreenCanvas(width, height).getContext('2d')!
      context.drawImage(image, 0, 0)
      const pixels = new Uint32Array(context.getImageData(0, 0, width, height).data.buffer)
      return colors.map((color) => {
        const places = [...pixels.keys()].filter((place) => pixels[place] === color)
        // A colour that doesn't occur gives 0 / 0, which is NaN. Comparisons with NaN are false,
        // so a missing colour fails the expectations instead of passing as position 0.
        const mean = (of: (place: number) => number) =>
          places.reduce((sum, place) => sum + of(place), 0) / places.length
        // Pixels are numbered row by row: in a shot 360 wide, number 725 is at x = 5, y = 2.
        return { x: mean((place) => place % width), y: mean((place) => Math.floor(place / width)) }
      })
    },
    { shot, colors },
  )
}

/** Opens the marking page of a task for which only `student` and one classmate have handed in their work. */
async function startMarking(
  { phone, school: { school } }: Scene,
  prepare = (_work: (typeof school.homework.submissions)[number]) => {},
) {
  const { uniquecode, name, classes } = named(school, 'student')
  const task = school.homework.tasks.find(({ title }) => title === '随堂默写')!
  // Looks for work of this task and class with status 1. A second call on the same school
  // therefore still finds both works, as long as neither has been graded.
  const waiting = school.homework.submissions.filter(
    (work) => work.homeworkid === task.id && work.classid === classes[0].class_id && work.status === 1,
  )
  const own = waiting.find(({ stuid }) => stuid === uniquecode)!
  const other = waiting.find((work) => work !== own)!
  // Newer work comes first in the list, so one second more puts the student's own work ahead of
  // the classmate's.
  own.create_time = other.create_time + 1
  // Replaces the whole array, including the work for other tasks. Code that kept a reference to
  // the old array would no longer see changes, so read `submissions` from `homework` again.
  school.homework.submissions = [own, other]
  // Runs before the teacher's page opens, so that the page loads the prepared state. The count on
  // the button below is taken afterwards and includes any work added here.
  prepare(own)
  await comeBackAs(phone, 'teacher', LIST)
  await tapIn(card(phone, task.title), `${school.homework.submissions.length} 已提交`)
  await tapIn(card(phone, name), '批改')
  // The number of pictures is left open, as `prepare` may have changed it.
  await phone.sees(`${name}(1/`)
  return { own, other, name, otherName: named(school, other.stuid).name }
}

journey(
  'a task is set, handed in, returned, corrected, graded and praised',
  async ({ phone: teacher, anotherPhone, school }) => {
    const student = await anotherPhone()
    // The student's list is open before the task exists and isn't reloaded, so the new card has to
    // arrive there by itself.
    await comeBackAs(student, 'student', LIST)
    await student.sees('古诗抄写')
    await openFromHome(teacher)
    await teacher.tap('普通任务')
    await teacher.sees('设置提交方式')
    await teacher.tap('提交')
    await teacher.sees('作业内容为空')
    await teacher.type('请输入作业内容', '背诵后默写一遍')
    // Leaves with the content typed but not sent. The form is opened again below and only the
    // title is added; as an empty content is refused, the submission succeeds only if the draft
    // was kept.
    await teacher.back()
    await teacher.tap('普通任务')
    await teacher.type('标题', TASK)
    await teacher.tap('提交')
    await card(teacher, TASK).getByRole('button', { name: '0 已提交' }).waitFor()
    await card(teacher, TASK).getByText('0%').waitFor()

    await tapIn(card(student, TASK), '去提交')
    await handIn(student, photos)
    await student.sees('我的提交')
    await tapIn(card(teacher, TASK), '1 已提交')
    await teacher.tap('点评')
    await tapInPanel(teacher, '打回')
    await teacher.type('请输入打回说明', '第二页看不清')
    await tapInPanel(teacher, '确定')
    await teacher.sees('打回成功!')
    await teacher.back()

    await student.back()
    await tapIn(card(student, TASK), '去订正')
    await card(student, '打回说明').getByText('第二页看不清').waitFor()
    await student.tap('订正')
    // Hands in just the landscape picture this time, as the correction of the page the teacher
    // sent back.
    await handIn(student, photos.slice(1))
    await student.sees('更正如下')
    await student.back()

    await tapIn(card(teacher, TASK), '1 已提交')
    await teacher.sees('更正如下')
    await teacher.tap('点评')
    // Confirms without a grade first, which must be refused and leave the panel open for the
    // choice that follows.
    await tapInPanel(teacher, '确定')
    await teacher.sees('请选择评级!')
    await tapInPanel(teacher, '优秀')
    await tapInPanel(teacher, '评语')
    await teacher.tap('比上次进步很大！')
    await tapInPanel(teacher, '确定')
    await teacher.tap('批改(1)')
    // The second tap comes too early, and must not withdraw the praise.
    const release = await holdRequests(teacher.page, '/Course.HomeworkStudent/praise')
    await teacher.tap('点赞')
    await teacher.tap('取消点赞')
    release()
    await teacher.sees('老师已点赞')

    await student.tap('已完成')
    await tapIn(card(student, TASK), '已完成')
    await student.tap('查看优秀作业')
    await card(student, '比上次进步很大！').getByText('老师已点赞').waitFor()

    // The praise is taken back, but the reply gets lost. Another try must not praise again.
    await loseReply(teacher, '/Course.HomeworkStudent/praise')
    await teacher.tap('取消点赞')
    await teacher.sees('请检查网络是否正常')
    await teacher.tap('取消点赞')
    await teacher.seesNo('老师已点赞')
    // Looks the work up by its comment and checks the stored number, since the label could vanish
    // from the screen while the server still counts the praise.
    expect(
      school.school.homework.submissions.find(({ review }) => review === '比上次进步很大！')?.praise,
    ).toBe(0)
  },
)

journey(
  'a class of 48 is marked in a row on a small phone, and strokes and grades reach the students',
  async (scene) => {
    const { phone: teacher, school } = scene
    await teacher.page.setViewportSize({ width: 360, height: 640 })
    const { homework } = school.school
    const { own, other, name, otherName } = await startMarking(scene, ({ classid }) => {
      grow(school.school, { classes: 0, pupils: 48, staff: 0, conversations: 0, messages: 0, leaves: 0 })
      // Notes who has handed in already, so that the loop below gives no student a second piece of
      // work.
      const present = homework.submissions.map(({ stuid }) => stuid)
      const classmates = studentsOf(school.school, classid).filter(
        ({ uniquecode }) => !present.includes(uniquecode),
      )
      // The classmate's work serves as the pattern. The copies are one second older than it, which
      // keeps the order own, other, then the rest, and leaves the first two places predictable.
      const [, sample] = homework.submissions
      for (const { uniquecode: stuid } of classmates)
        homework.submissions.push({
          ...sample,
          id: nextId(school.school),
          stuid,
          create_time: sample.create_time - 1,
        })
    })
    const allToolsAreInSight = () =>
      teacher.page.locator('.marking .tools button').evaluateAll((buttons) =>
        buttons.every((button) => {
          // Asks which element lies at the centre of each button. Outside the viewport that is
          // null, and under another element it is that one; in both cases `contains` gives false,
          // so a button that is cut off or covered is noticed.
          const { x, y, width, height } = button.getBoundingClientRect()
          return button.contains(document.elementFromPoint(x + width / 2, y + height / 2))
        }),
      )
    await vi.waitUntil(allToolsAreInSight, PATIENCE)

    // Each saved picture has one "result" key in the JSON, so the number of pieces minus one is
    // the number of saved pictures. An empty string gives 1 - 1 = 0.
    const marked = () => homework.submissions[0].checkes.split('result').length - 1
    await draw(teacher)
    // Leaving the app has to save the stroke without any tap on a save button. The reload waits
    // until it is stored, as it would cut off a request still under way.
    await leaveApp(teacher)
    await vi.waitUntil(() => marked() === 1, PATIENCE)
    await teacher.page.reload()
    await teacher.sees(`${name}(1/2)`)
    await turn(teacher, `${name}(2/2)`)
    await draw(teacher)
    // Turning past the last picture opens the grading panel instead of another page, so the title
    // to wait for is that of the panel.
    await turn(teacher, `点评(${name})`)
    await tapInPanel(teacher, '优秀')
    await tapInPanel(teacher, '提交')
    await teacher.sees(`${otherName}(1/2)`)
    await vi.waitUntil(() => marked() === 2, PATIENCE)

    // The student deletes photos after the teacher has opened the panel for the grade.
    await teacher.tap('点评')
    await tapInPanel(teacher, '良好')
    // Leaves the classmate with a single picture while the panel still belongs to the former two.
    // The app must notice this on confirming, and then show (1/1).
    other.annexlist = own.annexlist.split('|')[0]
    await tapInPanel(teacher, '确定')
    await answerDialog(teacher, '学生修改了提交的内容', '查看')
    await teacher.sees(`${otherName}(1/1)`)
    await turn(teacher, `点评(${otherName})`)
    // No grade is tapped this time. The 良好 chosen before the interruption has to be kept, which
    // the level 2 below confirms.
    await tapInPanel(teacher, '确定')
    await teacher.seesNo(otherName)
    await teacher.back()
    // Two of the 48 works are graded now, so 46 are left.
    await teacher.sees('提交(46)')
    expect(other.level).toBe(2)

    const student = await scene.anotherPhone()
    await comeBackAs(student, 'student', `${LIST}?msgid=${own.homeworkid}`)
    await tapIn(card(student, '随堂默写'), '已完成')
    await card(student, '5朵小红花').getByText('优秀', { exact: true }).waitFor()
    const [{ result }] = JSON.parse(own.checkes)
    expect(school.school.files.has(result)).toBe(true)
    // The stroke is over 220 pixels long, so a four-digit count tells a real line from a few stray
    // pixels.
    expect(await countPixels(student, result, RED)).toBeGreaterThan(1000)
  },
)

journey('a colleague who draws on the same picture keeps the strokes', async (scene) => {
  const { phone, school } = scene
  const { own } = await startMarking(scene)
  await sheetIsReady(phone)
  // Pictures are separated by | and the details of one picture by commas. Splitting at both leaves
  // the bare address of the first.
  const [url] = own.annexlist.split(/[,|]/)
  const layer = `<svg xmlns="http://www.w3.org/2000/svg" width="300" height="400"><rect width="90" height="90" fill="blue"/></svg>`
  const check = school.school.files.put('/uploads/homework/layer.svg', Buffer.from(layer))
  // Stored only after the marking page has loaded, so the page doesn't know this layer when the
  // teacher starts to draw. It has to fetch and merge it when saving, or the blue square would be
  // lost.
  own.checkes = JSON.stringify([{ url, check, result: check }])
  await draw(phone)
  await phone.back()
  // The colleague's address disappears once a newly merged layer has replaced it. Before that, the
  // picture would show blue without the red stroke.
  await vi.waitUntil(() => !own.checkes.includes(check), PATIENCE)
  const [{ result }] = JSON.parse(own.checkes)
  expect(await countPixels(phone, result, RED)).toBeGreaterThan(1000)
  expect(await countPixels(phone, result, BLUE)).toBeGreaterThan(1000)
})

journey(
  'a student who hands in other pictures is asked about once, and they are shown then',
  async (scene) => {
    const { phone } = scene
    const { own, name } = await startMarking(scene)
    // Drops the first picture on the server while the marking page still shows two.
    own.annexlist = own.annexlist.split('|')[1]
    const grade = async (level: string, button: string) => {
      await phone.tap('点评')
      await phone.tap(level)
      await phone.tap(button)
    }
    await grade('优秀', '提交')
    await answerDialog(phone, '学生修改了提交的内容', '仍然提交')
    await phone.sees(`${name}(1/1)`)
    // No dialog is answered here. If the app asked a second time, the grade would not be stored
    // and the wait below would time out.
    await grade('良好', '确定')
    await vi.waitUntil(() => own.level === 2, PATIENCE)
  },
)

journey('a page that was marked on a phone is upright on a laptop, its strokes in place', async (scene) => {
  const pages = [
    [300, 400],
    [400, 300],
  ].map(([width, height], index) => {
    // Puts the spot on the vertical middle line, a quarter down from the top: (150, 100) on the
    // portrait page and (200, 75) on the landscape one. A page that is turned the wrong way then
    // has it beside or below its centre.
    const spot = `<circle cx="${width / 2}" cy="${height / 4}" r="30" fill="blue"/>`
    const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}"><rect width="100%" height="100%" fill="ivory"/>${spot}</svg>`
    return scene.school.school.files.put(`/uploads/homework/spot${index}.svg`, Buffer.from(svg))
  })
  const prepare = (work: { annexlist: string }) => (work.annexlist = pages.join('|'))
  const { phone } = scene
  const { own, name } = await startMarking(scene, prepare)
  // What appears after leaving the first and the second picture, in this order. The second is the
  // grading panel, which is opened but not submitted, so the work can be marked again on the
  // laptop.
  const titles = [`${name}(2/2)`, `点评(${name})`]
  for (const title of titles) {
    await phone.seesNo('加载中...')
    const [position] = await middles(phone, [BLUE])
    // Dots the spot wherever it appears, even if the phone shows the page turned, so the test
    // needs no knowledge of how the sheet is laid out.
    await phone.page.locator('.sheet').click({ position })
    await turn(phone, title)
  }
  await vi.waitUntil(() => own.checkes.split('result').length === 3, PATIENCE)

  const laptop = await scene.anotherPhone({ atDesk: true })
  await laptop.page.setViewportSize({ width: 1280, height: 640 })
  // Without `prepare`, the pictures and marks from the phone remain in place; just the order and
  // the list are set up again.
  await startMarking({ ...scene, phone: laptop })
  for (const title of titles) {
    await laptop.seesNo('加载中...')
    // The mean of the ivory pixels stands for the centre of the page.
    const [page, spot, stroke] = await middles(laptop, [IVORY, BLUE, RED])
    expect(Math.hypot(stroke.x - spot.x, stroke.y - spot.y)).toBeLessThan(3)
    // Upright means level with the centre sideways and above it. Turned by a quarter, the spot
    // would be far to one side and the first value false.
    expect([Math.abs(spot.x - page.x) < 3, spot.y < page.y]).toEqual([true, true])
    await turn(laptop, title)
  }
})

journey('marks made without a network stay pending, and arrive when the teacher leaves', async (scene) => {
  const { phone } = scene
  const { own, other, name, otherName } = await startMarking(scene)
  phone.expectTrouble(/ERR_|Failed to load/)
  await phone.seesNo('加载中...')
  // Blocks both the upload of the pictures and the saving of the marks, while the rest of the app
  // keeps its connection.
  await phone.page.route(/Base\/upload|HomeworkStudent\/check/, (route) => route.abort())
  await draw(phone)
  await phone.tap('选择学生')
  await tapInPanel(phone, otherName)
  await phone.sees(`${otherName}(1/2)`)
  await phone.sees('请检查网络是否正常')
  const color = await phone.page
    .getByRole('dialog')
    .getByText(name)
    .evaluate((button) => getComputedStyle(button).color)
  // The name turns red while its marks are pending, and nothing has been stored for the student
  // yet.
  expect([color, own.checkes]).toEqual(['rgb(228, 61, 51)', ''])

  await phone.tap('关闭')
  await draw(phone)
  // Lifts the block but goes offline right after, so both students' marks are still waiting when
  // the teacher leaves the page.
  await phone.page.unrouteAll()
  await phone.page.context().setOffline(true)
  // Starts looking for the message before going back, because it could be gone by the time the
  // navigation has finished.
  await Promise.all([phone.sees('批改还未上传完，将在后台继续'), phone.back()])
  await phone.page.context().setOffline(false)
  await phone.page.locator('.picker img[src*=".png"]').nth(1).waitFor()
  // Exactly one entry for each student: repeated attempts must not store a picture twice.
  const complete = [{ url: expect.any(String), check: expect.any(String), result: expect.any(String) }]
  expect([own, other].map(({ checkes }) => JSON.parse(checkes))).toEqual([complete, complete])
})

journey('leafing through ten marked pictures on a slow line changes nothing', async (scene) => {
  const { phone, school } = scene
  const { files } = school.school
  const writes: string[] = []
  // Collects every POST for uploads or homework from the start. The list has to be empty at the
  // end, as looking at marks must not save them again.
  phone.page.on(
    'request',
    (request) =>
      request.method() === 'POST' && /upload|Homework/.test(request.url()) && writes.push(request.url()),
  )
  // Every second layer never finishes loading.
  await phone.page.route(/layer[13579]\.svg/, () => undefined)
  const serve = (name: string) => files.put(`/uploads/homework/${name}.svg`, photos[0].buffer)
  const marks = Array.from({ length: 10 }, (_, page) => ({
    url: serve(`page${page}`),
    check: serve(`layer${page}`),
    result: serve(`marked${page}`),
  }))
  // Keeps the exact text, so that even a rewrite with the same meaning would show up in the
  // comparison below.
  const checkes = JSON.stringify(marks)
  const { own, name } = await startMarking(scene, (work) =>
    Object.assign(work, { checkes, annexlist: marks.map(({ url }) => url).join('|') }),
  )
  // Nine turns lead from page 1 to page 10. One more would leave the last picture.
  for (let page = 2; page <= marks.length; page++) await turn(phone, `${name}(${page}/10)`)
  await phone.back()
  await phone.sees('提交(2)')
  expect([own.checkes, writes]).toEqual([checkes, []])
})

journey(
  'a collective task takes a lesson; a task is finished and synced; the figures count it',
  async ({ phone, school }) => {
    // The morning before tomorrow's first lesson, as lessons that have ended can't be selected.
    const morning = `${dateText(school.school.clock.now() + DAY)} 06:00`
    school.school.clock.set(morning)
    // Sets the page to the same moment as the server. The offset is given, as the time zone of the
    // machine running the test would otherwise shift it.
    await phone.page.clock.setSystemTime(new Date(`${morning}+08:00`))
    await openFromHome(phone)
    await phone.tap('集体任务')
    await phone.type('请输入作业内容', '课堂小测')
    await phone.page.getByRole('button', { name: /发布时间.*\d:\d/ }).click()
    await tapInPanel(phone, '确定')
    // While it closes, the dialog could still take the tap meant for the form beneath.
    await phone.page.getByRole('dialog').waitFor({ state: 'hidden' })
    await phone.tap('提交')
    // The list switches to where the new task is, so that the teacher doesn't send it again.
    await card(phone, '课堂小测').getByText('定时:').waitFor()
    const sent = school.school.homework.tasks.find(({ content }) => content === '课堂小测')!
    expect([sent.type, sent.gradeid, sent.starttime < sent.endtime]).toEqual([2, '8', true])

    // The list has switched to the scheduled task, so the teacher must return to the published
    // ones first.
    await phone.tap('已发布')
    await tapIn(card(phone, '古诗抄写'), '更多')
    await phone.tap('编辑')
    await phone.type('标题', '古诗抄写两遍')
    await phone.tap('修改')
    await tapIn(card(phone, '古诗抄写两遍'), '更多')
    await phone.tap('完成')
    await phone.tap('确定')
    await phone.sees('任务已完成')
    await phone.tap('已完成')
    await tapIn(card(phone, '古诗抄写两遍'), '更多')
    await phone.tap('同步')
    await phone.tap('确定')
    await card(phone, '古诗抄写两遍').getByText('同步').waitFor()
    // Just the title was edited; the attachment has to survive that, as well as finishing and
    // syncing.
    expect(school.school.homework.tasks.find(({ title }) => title === '古诗抄写两遍')?.annexlist).toContain(
      '练习单.pdf',
    )

    // The first school stage has no tasks, so the statistics open with the second.
    const semestersAreThere = phone.page.waitForResponse(/Semester\/index/)
    await phone.tap('任务统计')
    await semestersAreThere
    await phone.tap('小学')
    await phone.tap('初中')
    await card(phone, '任务发布排行榜').getByText(named(school.school, 'teacher').name).waitFor()
    await phone.tap('本学期')
    await phone.tap('所有学期')
    await phone.sees('返回本学期')
    // Matches a request for the statistics with no time limit: neither timeflag nor start_time may
    // follow in the address. The wait is set up before going back, or a quick request would be
    // missed.
    const askedForAll = phone.page.waitForRequest(/schoolStat(?!.*(timeflag|start_time))/)
    await phone.back()
    await askedForAll
    await phone.tap('所有学期')
    await phone.sees('今日')
    await phone.page.getByText('所有学期', { exact: true }).last().click()
    await phone.sees('返回本学期')
    const asked = phone.page.waitForRequest(/schoolStat.*start_time_start/)
    await phone.page
      .getByText(/\d[上下]学期/)
      .last()
      .click()
    // A chosen semester is sent as dates, and a leftover flag for a fixed period would contradict
    // them.
    expect((await asked).url()).not.toContain('timeflag')
    await card(phone, '任务发布排行榜').locator('.rank').nth(1).waitFor({ state: 'detached' })
  },
)

journey('a reading is recorded, handed in and withdrawn', async ({ phone, school: { school } }) => {
  await phone.page.context().grantPermissions(['notifications', 'microphone'])
  const [son, daughter] = childrenOf(school, named(school, 'parent'))
  // Compares whole ids after splitting. A plain text search would find class 1 in "12" as well.
  const isHers = ({ classids }: { classids: string }) =>
    classids.split(',').includes(String(daughter.classes[0].class_id))
  const task = school.homework.tasks.find(isHers)!
  // The link doesn't say for which child the task is. It is the daughter's, although the son is selected, who also
  // waits for another class.
  await signIn(phone, 'parent')
  await phone.tap('七年级1班 陆子墨')
  await phone.tap('陆子墨(待审核)')
  await phone.open(`${LIST}?msgid=${task.id}`)
  await card(phone, '三年级1班').first().waitFor()
  await phone.back()
  // The switch to the daughter was for the link alone, so the son is selected again afterwards.
  await phone.sees('七年级1班 陆子墨')
  await phone.open(`${LIST}?memcode=${son.uniquecode}`)
  await tapIn(card(phone, '课文朗读'), '去提交')
  await phone.sees('学生: 陆子墨')
  await phone.tap('上传')
  await phone.tap('开始录音')
  // Waits for at least two seconds of sound, so that there is something to save.
  await phone.sees(/00:00:0[2-9]/)
  await tapIn(phone.page.getByRole('dialog'), '关闭')
  // 取消 keeps the recording, which the next tap then saves.
  await answerDialog(phone, '录音未保存', '取消')
  await phone.tap('保存')
  await phone.page.getByRole('button', { name: '删除录音' }).waitFor()
  await phone.seesNo('上传中...')
  await phone.tap('提交')
  await phone.tap('确定')
  await phone.sees('我的提交')
  // A recording is stored as address, the word audio and a number. Either file ending is accepted,
  // because the recording format depends on the browser.
  const own = school.homework.submissions.find(({ annexlist }) => /\.(webm|m4a),audio,\d+$/.test(annexlist))
  expect(own?.status).toBe(1)
  await phone.tap('撤回')
  await phone.tap('确定')
  await phone.sees('解答')
  // Withdrawing keeps the record itself and resets it, so the object found above can be checked
  // again.
  expect(own).toMatchObject({ status: 0, annexlist: '' })
})

journey('the bin takes saved marks back; a refused deadline goes back too', async (scene) => {
  const { phone, school } = scene
  const { own } = await startMarking(scene)
  await draw(phone)
  await phone.tap('保存')
  await phone.tap('确定')
  // The marks must be on the server before they are cleared; otherwise the test would only show
  // that unsaved strokes can be dropped.
  await vi.waitUntil(() => own.checkes.includes('result'), PATIENCE)
  await phone.tap('清空')
  await phone.tap('确定')
  await phone.page.getByText('确认清空吗？').waitFor({ state: 'detached' })
  await phone.back()
  await vi.waitUntil(() => own.checkes === '', PATIENCE)

  // The locator searches anew on each use, so the second read below gets the text shown after the
  // refusal.
  const deadline = card(phone, '随堂默写').getByText(/\d截止/)
  const before = await deadline.textContent()
  school.answer('POST /Course.Homework/update', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
  await phone.tap('修改')
  await phone.tap('延长24小时')
  await phone.sees('请稍后再试')
  expect(await deadline.textContent()).toBe(before)

  // A second tap after a lost answer doesn't add another day.
  const task = school.school.homework.tasks.find(({ id }) => id === own.homeworkid)!
  const { endtime } = task
  await loseReply(phone, '/Course.Homework/update')
  await phone.tap('修改')
  await phone.tap('延长24小时')
  await phone.sees('请检查网络是否正常')
  const saved = phone.page.waitForResponse(/Course.Homework\/update/)
  await phone.tap('修改')
  await phone.tap('延长24小时')
  await saved
  // The first tap did reach the server although its reply was lost. If the second were added to
  // that, the difference would be two days.
  expect(task.endtime - endtime).toBe(DAY)
})

journey('a grading carries a voice, a picture and an edited quick comment', async ({ phone, school }) => {
  const { page } = phone
  const { submissions, tasks, quickComments } = school.school.homework
  const { uniquecode, name } = named(school.school, 'student')
  const task = tasks.find(({ title }) => title === '随堂默写')!
  const own = submissions.find(({ homeworkid, stuid }) => homeworkid === task.id && stuid === uniquecode)!
  const actOn = async (text: string, action: string) => {
    // Every div around the row also contains the text and the button. The last match in document
    // order is the innermost, which is the row itself.
    const row = page
      .getByRole('dialog')
      .locator('div', { hasText: text, has: page.getByLabel('更多') })
      .last()
    await row.getByText(text).click({ trial: true })
    await phone.drag(text, { x: -150 })
    await tapIn(row, action)
  }
  // Makes this work the newest: further down, it wouldn't be in the document, as lists only render what is in view.
  own.create_time += DAY
  await page.context().grantPermissions(['notifications', 'microphone'])
  await comeBackAs(phone, 'teacher', LIST)
  await tapIn(card(phone, task.title), '已提交')
  await card(phone, name).waitFor()
  await tapIn(card(phone, name), '点评')
  await tapInPanel(phone, '不及格')
  await tapInPanel(phone, '录音')
  await phone.tap('开始录音')
  await phone.sees(/00:00:0[2-9]/)
  const releaseVoice = await holdRequests(page, '/Base/upload')
  await phone.tap('保存')
  await phone.sees('上传中...')
  // The recorder lies over the grading panel. It must be gone first, or 关闭 would close the
  // recorder instead of the panel.
  await page.getByRole('dialog').nth(1).waitFor({ state: 'detached' })
  await phone.tap('关闭')
  await answerDialog(phone, '文件还未上传', '取消')
  releaseVoice()
  await page.getByRole('button', { name: '删除录音' }).waitFor()
  await phone.seesNo('上传中...')

  // During the upload, the panel can't be submitted, and asks before it closes, as the picture would be lost.
  const uploads: Route[] = []
  await page.route(/Base\/upload/, (route) => void uploads.push(route), { times: 1 })
  await tapInPanel(phone, '图片')
  await phone.pickFile('相册中选择', photos[0])
  await vi.waitUntil(() => uploads.length, PATIENCE)
  await tapInPanel(phone, '确定')
  await phone.sees('请等待上传完成')
  await phone.tap('关闭')
  await answerDialog(phone, '文件还未上传', '取消')
  await uploads[0].continue()
  await page.getByRole('dialog').locator('.picker .cover').waitFor({ state: 'detached' })

  await tapInPanel(phone, '评语')
  await phone.seesNo('教师评语')
  await actOn('比上次进步很大！', '删除')
  await phone.tap('确定')
  await phone.seesNo('比上次进步很大！')
  await actOn('有错别字，请认真订正。', '编辑')
  await phone.type('请输入自定义评语', '')
  await phone.tap('确定')
  await phone.sees('评语不能为空')
  await phone.type('请输入自定义评语', '请重写一遍')
  await phone.tap('确定')
  await phone.tap('请重写一遍')
  await tapInPanel(phone, '确定')
  await phone.sees('批改完成!')
  // A level of 0 is a real grade here, the 不及格 tapped above, so code must not treat it as "not
  // graded".
  expect(own).toMatchObject({ level: 0, review: '请重写一遍' })
  expect(own.reviewaudio).toMatch(/,audio,\d+$/)
  expect(own.reviewlist).toContain(photos[0].name)
  // The use of the comment is counted apart from the grading, so it may be stored a little later.
  await vi.waitUntil(
    () => quickComments.some(({ text, quotes }) => text === '请重写一遍' && quotes),
    PATIENCE,
  )

  await page.getByRole('tab', { name: /^批改/ }).click()
  await tapIn(card(phone, name), '点评')
  await tapIn(page.getByRole('dialog'), `删除${photos[0].name}`)
  // Accepts either role for the confirmation. The text filter keeps the grading panel, itself a
  // dialog, from being chosen.
  await tapIn(
    page.getByRole('alertdialog').or(page.getByRole('dialog')).filter({ hasText: '确定删除' }),
    '确定',
  )
  await page.getByRole('dialog').locator('.picker li').waitFor({ state: 'detached' })
  await tapInPanel(phone, '确定')
  await vi.waitUntil(() => own.reviewlist === '', PATIENCE)
  // Removing the picture must leave the voice comment alone.
  expect(own.reviewaudio).not.toBe('')

  // The search also finds graded work. Grading it again starts with the existing comment.
  await page.getByRole('tab', { name: /^提交/ }).click()
  await phone.tap('更多')
  await phone.tap('学生搜索')
  await phone.type('请输入学生姓名', name)
  await tapIn(card(phone, name), '点评')
  await vi.waitUntil(
    async () => (await page.getByPlaceholder('请输入评语').inputValue()) === '请重写一遍',
    PATIENCE,
  )

  // If a colleague has graded the work meanwhile, the app asks before overwriting it, and keeps the typed text.
  await phone.type('请输入评语', '这一遍好多了')
  // Changes the grade on the server while the panel is open, as a colleague would.
  Object.assign(own, { level: 2, review: '抄得工整' })
  await tapInPanel(phone, '确定')
  await answerDialog(phone, `${name}的作业有变化`, '查看')
  await phone.sees('抄得工整')
  await tapIn(card(phone, name), '点评')
  await vi.waitUntil(
    async () => (await page.getByPlaceholder('请输入评语').inputValue()) === '这一遍好多了',
    PATIENCE,
  )
})

journey(
  'an overall comment outlasts a refusal and a lost answer',
  async ({ phone, school, anotherPhone }) => {
    const comment = '标点写得不错，注意生字的笔顺。'
    await comeBackAs(phone, 'teacher', LIST)
    await tapIn(card(phone, '古诗抄写'), '已提交')
    await phone.sees(/\d截止/)
    await phone.tap('更多')
    await phone.tap('整体评价')
    await phone.type('请输入整体评价', comment)
    school.answer('POST /Course.Homework/comment', { body: { status: 400, msg: '请稍后再试' }, times: 1 })
    await tapInPanel(phone, '确定')
    await phone.sees('请稍后再试')

    phone.expectTrouble(/Homework\/comment|ERR_FAILED/)
    // Lets the request reach the server and then drops the answer: the comment is saved, but the
    // app sees a failed connection.
    const loseAnswer = async (route: Route) => {
      await route.fetch()
      await route.abort()
    }
    await phone.page.route(/Homework\/comment/, loseAnswer, { times: 1 })
    await tapInPanel(phone, '确定')
    await phone.sees('请检查网络是否正常')
    expect(await phone.page.getByPlaceholder('请输入整体评价').inputValue()).toBe(comment)
    // The server already holds this very text. The app must recognise it as its own and not report
    // a conflict.
    await tapInPanel(phone, '确定')
    await card(phone, '古诗抄写').getByText('整体评价').waitFor()
    await phone.tap('更多')
    await phone.tap('整体评价')
    await phone.type('请输入整体评价', '很好。')
    school.school.homework.tasks.find(({ title }) => title === '古诗抄写')!.comment = `${comment}明天订正。`
    await tapInPanel(phone, '确定')
    await phone.sees(/已保存：.*明天订正。/)
    await phone.tap('用已保存的')
    await phone.seesNo('确定')
    // Clears what the page remembers, so the field can be filled only from the saved comment.
    await phone.page.reload()
    await phone.sees(/\d截止/)
    await phone.tap('更多')
    await phone.tap('整体评价')
    // The field has to contain the existing comment: confirming an empty one would delete it.
    await vi.waitUntil(
      async () =>
        (await phone.page.getByPlaceholder('请输入整体评价').inputValue()) === `${comment}明天订正。`,
      PATIENCE,
    )

    const student = await anotherPhone()
    await refuseEmptyLists(student)
    await comeBackAs(student, 'student', LIST)
    school.answer('GET /Course.HomeworkStudent/view', { body: { status: 500, msg: '请稍后再试' }, times: 1 })
    await tapIn(card(student, '古诗抄写'), '去提交')
    await student.sees(comment)
    // Shows an error rather than an empty form, which would look as if nothing had been handed in.
    await student.sees('加载失败')
    await student.tap('重试')
    // Leaves a note without handing in. It has to be there again when the form is next opened.
    await student.type('写备注或说明', '第二首还没写完')
    await student.back()
    await tapIn(card(student, '古诗抄写'), '去提交')
    const note = student.page.getByPlaceholder('写备注或说明')
    await vi.waitUntil(async () => (await note.inputValue()) === '第二首还没写完', PATIENCE)
  },
)

journey('a reminder leads the student to the task', async ({ phone, anotherPhone }) => {
  const student = await anotherPhone()
  await comeBackAs(phone, 'teacher', LIST)
  await tapIn(card(phone, '古诗抄写'), '未提交')
  await phone.tap('一键提醒')
  await phone.sees(/已提醒\d+名学生/)
  await phone.page.getByRole('tab', { name: /^批改/ }).click()
  await phone.tap('更多')
  await phone.tap('过滤筛选')
  await tapInPanel(phone, '不合格')
  await tapInPanel(phone, '确定')
  await phone.seesNo('朵小红花')
  await phone.sees('错误较多')

  // Delays the contacts until after the tap, so the reminder is opened while they are still
  // loading. It must wait for them and then lead to the task.
  const sendContacts = await holdRequests(student.page, '/Chat/getMsgList')
  await comeBackAs(student, 'student', '/pages_mine/message')
  await student.sees('作业提醒')
  await student.tap('作业提醒')
  await student.sees('加载中...')
  sendContacts()
  await card(student, '古诗抄写').getByText('去提交').waitFor()
})

journey('a wider pen stays chosen, and a stroke that is erased again leaves no mark', async (scene) => {
  const { phone } = scene
  const { own, name, otherName } = await startMarking(scene)
  const { mouse } = phone.page
  await sheetIsReady(phone)
  await phone.tap('对号')
  await mouse.click(200, 300)
  await phone.tap('画笔粗细')
  await phone.page.getByRole('slider').hover()
  await mouse.down()
  // Drags far beyond the right end of the small screen, which brings the slider to the 20 expected
  // below.
  await mouse.move(380, 800, { steps: 3 })
  await mouse.up()
  await phone.tap('确定')
  await phone.tap('橡皮')
  // So fast that the browser only reports the start and the end of the stroke.
  await mouse.move(195, 300)
  // The tick at x = 200 lies between the two reported points, 195 and 235, so the eraser has to
  // work along the line that joins them.
  await mouse.down()
  await mouse.move(235, 300)
  await mouse.up()
  // Switches off the link between turning pages and grading. The turn after 2/2 then leads to the
  // classmate at once, not to the grading panel.
  await phone.longPress('点评')
  await phone.sees('关联批注关闭')
  await turn(phone, `${name}(2/2)`)
  await turn(phone, `${otherName}(1/2)`)
  await phone.back()
  await tapIn(card(phone, name), '批改')
  await phone.page.getByLabel('画笔粗细').getByText('20').waitFor()
  expect(own.checkes).toBe('')
})

journey('a file from another app becomes the answer of a task', async ({ phone, school: { school } }) => {
  await acceptShares(phone)
  await openFromHome(phone)
  await phone.tap('普通任务')
  await phone.type('请输入作业内容', '做完对答案')
  await shareIntoApp(phone, '答案.txt', '一、B')
  await phone.sees('导入答案.txt吗')
  await phone.tap('确定')
  // Chooses where the shared file goes. It must end up among the answers and leave the attachments
  // of the task empty.
  await phone.tap('答案附件')
  await phone.page.getByRole('button', { name: '删除答案.txt' }).waitFor()
  await filesAreUploaded(phone)
  await phone.tap('提交')
  await card(phone, '做完对答案').getByText('提交率').waitFor()
  expect(school.homework.tasks.at(-1)).toMatchObject({
    annexlist: '',
    answerlist: expect.stringContaining('答案.txt'),
  })
})

journey('phones an hour fast publish at once, and hand in until the deadline', async (scene) => {
  const { phone: teacher, school } = scene
  const student = await scene.anotherPhone()
  // HOUR is in seconds, like the school's clock, while the browser counts in milliseconds.
  for (const { page } of [teacher, student]) await page.clock.setSystemTime(Date.now() + HOUR * 1000)
  await openFromHome(teacher)
  await teacher.tap('普通任务')
  await teacher.type('标题', TASK)
  await teacher.type('请输入作业内容', '背诵后默写一遍')
  await teacher.tap('提交')
  await card(teacher, TASK).getByRole('button', { name: '0 已提交' }).waitFor()

  const task = school.school.homework.tasks.find(({ title }) => title === TASK)!
  // On the student's phone, 60 minutes fast, this deadline passed 31 minutes ago. Handing in works
  // only if the app goes by the server's time. It is set before the student opens the list, so
  // that the page loads it.
  task.endtime = school.school.clock.now() + 29 * MINUTE
  await comeBackAs(student, 'student', LIST)
  await tapIn(card(student, TASK), '去提交')
  await handIn(student, photos)
  await student.sees('我的提交')
})

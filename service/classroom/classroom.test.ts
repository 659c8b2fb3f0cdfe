/*
 * Checks what parents can say about a day in class, and which topics that day shows, through
 * requests to a demo service with a set date. The helpers at the top send a parent's action and
 * read the result from the class's side or the school's mailbox. Each test counts on an untouched
 * school: the first leaves two likes behind, and the second expects none.
 */
import { expect, test } from 'vitest'
import { useService } from '../core/testing.ts'

const demo = useService('2026-03-10 09:00')
const DATE = '2026-03-10'

/**
 * Looked up at each call, so that it belongs to the school of the running test. `say` spreads its
 * fields last, which lets a test replace this code or the date.
 */
const classcode = () => demo.school.classes.find(({ id }) => id === 14)!.fromid
const say = (account: string, action: string, fields = {}) =>
  demo.as(account).post(`/Course.Parentes/${action}`, { classcode: classcode(), date: DATE, ...fields })
const heard = async (account: string, fields = {}) => {
  const day = { classcode: classcode(), classid: 14, gradeid: 8, date: DATE, ...fields }
  return (await demo.as(account).get('/Electronic.ClassNotice/index', day)).data.parentes
}
const lettersOf = async (account: string) =>
  (await demo.as(account).get('/Electronic.Suggest/index', { title: '的课堂' })).data.rows

test('each parent of the class likes a day once, and its teachers hear of it', async () => {
  // Connected before anything is liked, so that the message expected below can reach the teacher.
  const teacher = await demo.connect('teacher')
  expect(await heard('teacher')).toEqual([])
  const [father, other] = [demo.member('parent').uniquecode, demo.member('student').secondparent]
  const mother = demo.school.members.find(({ mem_id }) => mem_id === other)!.uniquecode
  // The father likes twice, and all send the same `memcode`. Two likes in the end show that the
  // account counts, not the code sent along.
  for (const parent of [father, father, mother]) await say(parent, 'addGood', { memcode: 'par1' })
  // A date with a time is still the same day, so this adds no third like.
  await say(father, 'addGood', { date: `${DATE} 10:00` })
  expect(demo.school.classroom.likes).toHaveLength(2)
  expect(await teacher.hears('server')).toMatchObject({ type: 'Parentes' })
  expect(await heard('teacher')).toEqual([{ hits: 2 }])
  expect(await heard('teacher', { date: '2026-03-11' })).toEqual([])
})

test('only parents speak, and only of their child’s class', async () => {
  const elsewhere = { classcode: demo.school.classes.find(({ id }) => id === 17)!.fromid }
  // The text isn't empty, so the refusal must be about who speaks. The last case is a parent, but
  // with the code of another class.
  for (const [account, fields] of [['teacher'], ['student'], ['parent', elsewhere]] as const)
    for (const action of ['addGood', 'addSuggest'])
      expect((await say(account, action, { suggest: '多读课文', ...fields })).msg).toBe('仅限本班学生的家长')
  expect([demo.school.classroom.likes, await lettersOf('office')]).toEqual([[], []])
  expect((await say('parent', 'addSuggest', { suggest: ' ' })).msg).toBe('请输入您的建议')
})

test('a suggestion is one letter in the mailbox until the school has answered it', async () => {
  const words = '多读 <课文>\n少抄写 & 默写'
  const { msg, data } = await say('parent', 'addSuggest', { suggest: '多读课文' })
  expect(msg).toBe('已匿名送到家校信箱')
  expect((await say('parent', 'addSuggest', { suggest: '多读课文' })).msg).toBe(msg)
  // In the mailbox, the parent signs the letter and adds a list and a photo.
  const photo = '<p><img src="/uploads/image/1.png"></img></p>'
  const content = `<p>多读&nbsp;课文</p><ul><li>春晓</li><li>江雪</li></ul>${photo}`
  // `data` from the reply leads the mailbox to the same letter, so this edits it instead of adding
  // one.
  await demo.as('parent').post('/Electronic.Suggest/add', { ...data, content, anonymous: 1 })
  // The class page shows plain text: each paragraph or list item becomes a line, and the photo is
  // dropped.
  expect(await heard('parent')).toMatchObject([{ suggest: '多读\u00a0课文\n春晓\n江雪' }])
  await say('parent', 'addSuggest', { suggest: words })
  const [letter, ...more] = await lettersOf('office')
  expect([letter, more]).toMatchObject([{ title: '七年级1班3月10日的课堂', type: 1, anonymous: 1 }, []])
  // The new words replace the paragraph and the list, escaped and with one paragraph per line,
  // while the photo stays.
  expect(letter.content).toBe(`<p>多读 &lt;课文&gt;</p><p>少抄写 &amp; 默写</p>${photo}`)
  expect(await heard('parent')).toEqual([
    { hits: 0, suggester: demo.member('parent').uniquecode, suggest: words },
  ])
  // The suggestion is shown to its writer, but not to the teacher, who would otherwise learn who
  // wrote it.
  expect(await heard('teacher')).toEqual([])

  await demo.as('office').post('/Electronic.Suggest/receipt', { id: letter.id, receipt: '好的' })
  // Once answered, the first letter is closed to changes: the same parent, class and day now give
  // a second one, and the parent's page shows only the newer.
  await say('parent', 'addSuggest', { suggest: '谢谢' })
  expect(await lettersOf('office')).toHaveLength(2)
  expect(await heard('parent')).toMatchObject([{ suggest: '谢谢' }])
})

test('a class’s day has the topics of its grade that run then', async () => {
  const topics = async (fields: object) => {
    const day = { classid: 14, gradeid: 8, date: DATE, type: '1,2,3', ...fields }
    return (await demo.as('parent').get('/Course.Today/index', day)).data.rows.map(
      ({ title }: { title: string }) => title,
    )
  }
  expect(await topics({})).toContain('春晓')
  expect(await topics({ type: '3' })).toEqual(['为什么说“温故而知新”'])
  // Another grade and an earlier date each leave nothing, so both have to match, besides the type.
  expect(await topics({ gradeid: 9, classid: 16 })).toEqual([])
  expect(await topics({ date: '2026-03-01' })).toEqual([])
})

import { expect, test } from 'vitest'
import { SAMPLES } from '../core/index.ts'
import { useService, type Json } from '../core/testing.ts'

const demo = useService('2026-03-02 08:00')
const LIST = '/Course.Plan/schoolInList'
const CHINESE = { grade_id: 8, subject_id: 1, year: 'all', page: 1, limit: 15 }

test('the school’s list is paged and grouped by lesson; the shared one is whole and holds other schools', async () => {
  const own = (await demo.as().get(LIST, { ...CHINESE, share: 1 })).data
  expect([own.rows.length, own.total, own.rows[0].sub.length]).toEqual([15, 17, 2])
  expect(own.yearArr).toEqual(['2025-2026', '2024-2025'])
  const shared = (await demo.as('parent').get(LIST, { ...CHINESE, share: 2, limit: 1 })).data
  expect(shared.rows).toHaveLength(shared.total)
  expect(shared.rows[0].sub.map(({ school_id }: Json) => school_id)).toEqual([101, 101, 103])
})

test.each([
  [{ year: '2024-2025', plan_name: '诗' }, ['古代诗歌四首', '散文诗二首']],
  [{ semester: 0, plan_name: '诗' }, []],
  [{ version_id: 2 }, []],
  [{ plan_name: '写景' }, ['春']],
])('filter %j', async (filter, titles) => {
  const { data } = await demo.as('parent').get(LIST, { ...CHINESE, share: 1, ...filter })
  expect(data.rows.map(({ title }: Json) => title)).toEqual(titles)
})

test('an unshared course stays within its school', async () => {
  const course = demo.school.study.courses.find(({ share }) => share === 1)!
  course.school_id = 103
  expect((await demo.as('teacher').get('/Course.Plan/schoolInView', { id: course.id })).msg).toBe(
    '资源不存在',
  )
})

test('reactions belong to the token’s owner and can be taken back', async () => {
  const { id } = demo.school.study.courses[0]
  const react = (name: string, more = {}) => demo.as('parent').post(`/Course.Plan/${name}`, { id, ...more })
  const view = async (account: string) =>
    (await demo.as(account).get('/Course.Plan/schoolInView', { id })).data
  expect(await react('addPraise')).toMatchObject({ msg: '点赞成功', data: 4 })
  await react('addCollect', { memcode: demo.member('teacher').uniquecode })
  await react('addLevel', { level: 1 })
  expect((await react('addLevel', { level: 5 })).data).toBe(4.5)
  expect((await react('addLevel', { level: 6 })).msg).toBe('评分有误')
  expect(await view('parent')).toMatchObject({ praiseable: 1, collect: 1 })
  expect(await view('teacher')).toMatchObject({ praise: 4, praiseable: 0, collect: 0 })
  expect(await react('addCollect')).toMatchObject({ status: 201, data: 1 })
  expect((await react('addPraise')).data).toBe(3)
})

test('a document is converted behind a tunnel with an HTTPS address', async () => {
  const { url } = demo.running
  const params = new URLSearchParams({ url: url.replace('http', 'https') + SAMPLES.office })
  const headers = { 'x-forwarded-proto': 'https' }
  const reply = await (await fetch(`${url}/api/base/convert?${params}`, { headers })).json()
  expect(reply).toMatchObject({ status: 200, data: `${SAMPLES.office}.pdf` })
})

test('only sound files of the service are converted; a fault can be reported', async () => {
  const convert = (url: string) => demo.as().get('/base/convert', { url })
  const { data } = await convert(demo.running.url + SAMPLES.office)
  expect(demo.school.files.read(data)?.toString('latin1', 0, 4)).toBe('%PDF')
  expect((await convert('/uploads/file/spring-slides.pptx')).msg).toBe('转换失败')
  expect((await convert(`https://example.org${SAMPLES.office}`)).msg).toBe('源文件不存在')
  await demo.as('parent').post('/Soft.Bug/add', { note: '源文件不存在|/a.xlsx', sender: 'usr1', sysable: 1 })
  expect(demo.school.support.bugs[0]).toMatchObject({ sender: demo.member('parent').uniquecode, sysable: 1 })
})

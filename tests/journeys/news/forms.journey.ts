/*
 * Describes two news forms, a post and a notice of the bureau, for the shared form journeys, with
 * accounts, address, filling steps and the records in which the result must turn up.
 */
import { formJourneys, TYPED } from '../forms.ts'
import type { Phone } from '../phone.ts'
import { write } from '../steps.ts'

/**
 * Encoded because the JSON travels as one query parameter.
 */
const CIRCLE = encodeURIComponent(JSON.stringify({ name: '校园圈', node: 'circle', menuid: 862, has: true }))

async function fill(phone: Phone) {
  await phone.type('请输入标题', TYPED)
  await write(phone, '请各班班长转告同学。')
}

formJourneys([
  {
    name: 'a post of the campus circle',
    account: 'admin',
    other: 'teacher',
    address: `/pages_index/smartCampus/detail?tabitem=${CIRCLE}`,
    fill,
    files: { path: '/Electronic.Circle/add', records: (school) => school.news.posts },
  },
  {
    name: 'a notice of the bureau',
    account: 'bureau',
    other: 'bureau2',
    address: '/pages_index/bureau/detail?depart=51',
    fill,
    files: { path: '/Electronic.BureauNotice/add', records: (school) => school.news.bureauNotices },
  },
])

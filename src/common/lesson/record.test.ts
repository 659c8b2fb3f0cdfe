import { beforeEach, expect, test } from 'vitest'
import { $base } from '@/config/base'
import { $uStore } from '@/store'
import { playable } from './address'
import { getFocus } from './author'
import { markFavourite } from './marks'
import { countText, getLecStatus, getReason, getStatus } from './record'

const [D, CDN, OBS] = ['https://school.test', 'https://cdn.test', 'https://obs.test']
const shot = (name: string) => `${D}/uploads/screenshot/${name}-1.jpg`

beforeEach(() => void Object.assign($base, { baseUrl: D, cdnUrl: CDN, obsUrl: OBS }))

test.each([
  [{ video: '/v/a.mp4', url: '/old.mp4' }, `${CDN}/v/a.mp4`, shot('a.mp4')],
  [{ url: '/obs/x.mp4', poster: '/obs/x.jpg' }, `${OBS}/x.mp4`, `${D}/obs/x.jpg`],
  [{ video: '/v/a.MP4' }, `${D}/v/a.MP4`, ''],
  [{ video: 'https://other.test/b.mp4?k=1' }, 'https://other.test/b.mp4?k=1', shot('b.mp4')],
  [{}, '', ''],
])('%o plays from %s', (row, url, poster) => {
  expect(playable(row)).toMatchObject({ url, poster })
})

test.each([
  [{ draft: '0', status: 2 }, '草稿', '未通过'],
  [{ draft: 1 }, '审核中', '审核中...'],
  [{ draft: 1, status: '1' }, '申诉中', '申诉中...'],
  [{ draft: 1, status: 2, reason: '模糊' }, '未通过', '未通过,模糊'],
  [{ draft: 1, status: 3, topstatus: 1 }, '置顶', ''],
  [{ draft: 1, status: '3', topstatus: '0' }, '', ''],
])('the lesson %o reads "%s" and "%s"', (lesson, badge, line) => {
  expect([getStatus(lesson), getReason(lesson)]).toEqual([badge, line])
})

test('an author reads by status and reason', () => {
  const authors = [
    {},
    { status: 1 },
    { status: '1', reason: '刷屏' },
    { status: 2 },
    { status: 2, reason: '广告' },
    { status: 3 },
  ]
  expect(authors.map(getLecStatus)).toEqual([
    '审核中',
    '禁闭中',
    '因刷屏被禁闭',
    '封杀中',
    '因广告被封杀',
    '',
  ])
})

test('a follow list holds whole ids', () => {
  $uStore('vuex_lecturer', { focus: '12,3' })
  expect([3, '3', 1, undefined].map(getFocus)).toEqual([true, true, false, false])
})

test('a favourite is found by its lesson, and counts once', () => {
  const list = [
    { id: 7, lesson_id: 1 },
    { id: 1, lesson_id: 7, collectnum: '2' },
  ]
  for (const lessonid of [7, '7']) markFavourite(list, { lessonid, collectid: 50 })
  expect(list).toEqual([
    { id: 7, lesson_id: 1 },
    { id: 1, lesson_id: 7, collectnum: 3, collectid: 50 },
  ])
})

test.each([
  [undefined, '0'],
  ['9999', '9999'],
  [10_000, '1万'],
  [12_999, '1.2万'],
  [1_234_567, '123.4万'],
])('the count %o reads %s', (value, text) => {
  expect(countText(value)).toBe(text)
})

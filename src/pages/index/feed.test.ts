/*
 * Checks how entries become rows for the home page, and how the pictures of these rows become the
 * banner. The rows are built with the real functions from small HTML samples, and the banner tests
 * use twelve numbered pictures, so the expected order can be read from the paths.
 */
import { describe, expect, it } from 'vitest'
import { bannerOf, changedRow, circleRow, noticeRow, picturesOf } from './feed'

/**
 * Gives seconds, as the service does. A date string with a time but no zone is read as local time,
 * so the day is the same wherever the test runs.
 */
const at = (date: string) => new Date(`${date}T08:00`).getTime() / 1000
const notice = (content: string, date = '2026-10-05', id = 7) =>
  noticeRow({ id, title: '通知', content, create_time: at(date) }, 843)

it.each([
  ['2026-01-09', '09', '一月'],
  ['2026-10-31', '31', '十月'],
  ['2026-11-01', '01', '十一'],
  ['2026-12-25', '25', '十二'],
])('%s stands at day %s of %s', (date, day, month) => {
  expect(notice('', date)).toMatchObject({ day, month, time: date, menuid: 843 })
})

it('reads the words and the first picture out of the HTML, and keeps none of it', () => {
  // The first `img` points to a video, so the second one counts as the first picture.
  const row = notice(
    '<p>A&nbsp;&amp; <b>B</b></p><img src="/a.mp4"><img src="/b.png?x=1"><script>1</script><img src="/c.png">',
  )
  expect(row).toMatchObject({ text: expect.stringMatching(/^A & B/), picture: '/b.png?x=1' })
  expect(row).not.toHaveProperty('content')
})

it('a post without a picture shows the default one, which is no news for the banner', () => {
  const post = { id: 3, title: '校园', content: '<p>光盘</p>', timestamp: at('2026-05-01'), mem_name: '林' }
  const row = circleRow(post, '/back.jpg')
  expect(row).toMatchObject({ url: '/back.jpg', picture: '', menuid: 862, time: '2026-05-01' })
  expect(row).not.toHaveProperty('mem_name')
  // The rows go in newest first and come out oldest first; `row` drops out because its `picture`
  // is ''.
  const pictures = picturesOf([
    notice('<img src="/new.png">', '2026-10-05'),
    row,
    notice('<img src="/old.png">', '2026-02-01'),
  ])
  expect(pictures.map(({ content }) => content)).toEqual(['/old.png', '/new.png'])
})

it('a changed entry takes its new words, and keeps what nobody changed', () => {
  const row = changedRow(notice('<p>old</p>'), {
    id: 7,
    title: 'new',
    content: '<p>words</p>',
    time: at('2026-10-09'),
  })
  expect(row).toMatchObject({ title: 'new', text: 'words', time: '2026-10-09', day: '05' })
  // Without `content` in the record, the text from the previous change stays.
  expect(changedRow(row, { id: 7, title: 'newer' })).toMatchObject({ title: 'newer', text: 'words' })
})

describe('the banner', () => {
  const pictures = Array.from({ length: 12 }, (_, at) => ({ content: `/${at}.png`, id: at }))
  const shown = (views: string[] | undefined, from = pictures) =>
    bannerOf(views, from, '/back.jpg').map(({ content }) => content)

  it('shows three views of the school and ten pictures at most, each once', () => {
    // The repeated `/a.png` goes before the cut to three, which leaves a, b and 1, and `/d.png`
    // drops out. The entries follow without their own `/1.png`, so `/0.png` is followed by
    // `/2.png`, until there are ten.
    const all = shown(['/a.png', '/a.png', '/b.png', '/1.png', '/d.png'])
    expect(all.slice(0, 5)).toEqual(['/a.png', '/b.png', '/1.png', '/0.png', '/2.png'])
    expect(all).toHaveLength(10)
  })

  it('falls back to one picture only when there is no other', () => {
    expect(shown(undefined, [])).toEqual(['/back.jpg'])
    expect(shown([], pictures.slice(0, 1))).toEqual(['/0.png'])
  })
})

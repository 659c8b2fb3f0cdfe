/*
 * Checks the conversions between stored texts and file lists on a mounted component, since the
 * mixin's methods call each other and read the component's properties through `this`. Texts with
 * separators, picture JSON and rich text are each read and written, partly as round trips. All
 * tests share the one component, which holds no state that they change.
 */
import { createApp } from 'vue'
import { describe, expect, it, vi } from 'vitest'
import { attachMixin } from './attach-mixin'

const HOST = 'https://school.example'
/**
 * `domain` and `cdn` are declared as properties because the mixin looks them up on the component
 * when a call passes none.
 */
const host = { mixins: [attachMixin], props: ['domain', 'cdn'], render: () => null }
const page = createApp(host, { domain: HOST, cdn: HOST }).mount(
  document.createElement('div'),
) as InstanceType<typeof attachMixin>

describe('attachment texts', () => {
  // Each row is a text, the remaining arguments and the expected items. A pair of separators fits
  // if no later item has more fields than the first. '/u/a.jpg|张三,/u/b|李四' cut by ',|' gives 1, 2
  // and 1 fields, so '|,' is tried, which gives 2 and 2. '/u/a.jpg|/u/b.jpg,b' gives 1 and 2, but
  // has no other pair to try, so the first one is used after all.
  it.each<
    [text: unknown, rest: [fields?: string, kind?: string, pairs?: string | string[]], items: object[]]
  >([
    [
      '/uploads/a.pdf,教案.pdf|/uploads/b.JPG,黑板.jpg',
      [],
      [
        { type: 'file', url: '/uploads/a.pdf', name: '教案.pdf' },
        { type: 'image', url: '/uploads/b.JPG', name: '黑板.jpg' },
      ],
    ],
    [
      '/uploads/a.mp4',
      [],
      [{ type: 'video', url: '/uploads/a.mp4', poster: `${HOST}/uploads/screenshot/a.mp4-1.jpg` }],
    ],
    // The first file has no name.
    [
      '/u/a.jpg|/u/b.jpg,b',
      [],
      [
        { type: 'image', url: '/u/a.jpg' },
        { type: 'image', url: '/u/b.jpg', name: 'b' },
      ],
    ],
    ['/u/a.mp3,audio,12', ['url,type,duration'], [{ type: 'audio', url: '/u/a.mp3', duration: '12' }]],
    [
      '/u/a.jpg,a,more|',
      [],
      [
        { type: 'image', url: '/u/a.jpg', name: 'a' },
        { type: 'file', url: '' },
      ],
    ],
    [
      'image|/u/a.jpg|张三,image|/u/b.jpg|李四',
      ['url,name', 'image', '|,'],
      [
        { type: 'image', url: '/u/a.jpg', name: '张三' },
        { type: 'image', url: '/u/b.jpg', name: '李四' },
      ],
    ],
    [
      '/u/a.jpg|张三,/u/b|李四',
      ['', 'image', [',|', '|,']],
      [{ url: '/u/a.jpg' }, { type: 'image', url: '/u/b' }],
    ],
    ['', [], []],
    [null, [], []],
  ])('%j reads as items', (text, rest, items) => {
    const list = page.getAttachList(text, ...rest)
    // Compares only the listed fields, so a row may leave out a type or a name.
    expect(list).toMatchObject(items)
    expect(list).toHaveLength(items.length)
  })

  it('are written without what has no address, and no value breaks an item apart', () => {
    const list = [
      { url: '/u/a,b|c.jpg', name: '一,二|三.jpg', type: 'image' },
      { url: '', name: 'never sent.jpg' },
      { url: '/u/b.mp3', name: '', type: 'audio', duration: 0 },
    ]
    const text = page.getAttachData(list, 'url,name,type,duration')
    // Separators in an address are percent-encoded, while those in a name become full-width signs.
    // The empty name and the zero duration are left out, as is the whole item without an address.
    expect(text).toBe('/u/a%2Cb%7Cc.jpg,一，二｜三.jpg,image|/u/b.mp3,audio')
    expect(page.getAttachList(text)).toMatchObject([{ name: '一，二｜三.jpg' }, { url: '/u/b.mp3' }])
    // `url` is put first when the fields don't name it. The kind precedes the values, and '|' now
    // separates fields.
    expect(page.getAttachData(list.slice(0, 1), 'name', 'image', '|,')).toBe(
      'image|/u/a%2Cb%7Cc.jpg|一，二｜三.jpg',
    )
    // This address starts with neither a slash nor a scheme, but is percent-encoded because its
    // field is `url`.
    expect(page.getAttachData([{ url: 'uploads/a,b.jpg', name: 7 }])).toBe('uploads/a%2Cb.jpg,7')
    expect(page.getAttachData('/u/a.jpg')).toBe('')
  })

  it('of pictures are JSON', () => {
    const text = page.getImageData([{ url: '/u/a.jpg', name: '', size: 3 }, { name: 'x' }])
    // The keys are positions among the items that have an address. `size` isn't among the usual
    // fields, and an empty name is dropped.
    expect(text).toBe('{"0":{"url":"/u/a.jpg"}}')
    expect(page.getImageList(text)).toEqual([{ type: 'image', url: '/u/a.jpg' }])
    expect(page.getImageList([{ url: '/u/a.jpg', size: 3 }])).toEqual([{ type: 'image', url: '/u/a.jpg' }])
    expect([page.getImageData([]), page.getImageList('/u/a.jpg,a'), page.getImageList(null)]).toEqual([
      '{}',
      [],
      [],
    ])
  })
})

describe('files in a rich text', () => {
  // The names hold what could break the markup: quotes and tags for an attribute, a slash and
  // angle brackets for the text of a link.
  const list = [
    { url: '/u/a.jpg?x=1&y=2', name: '"><script>alert(1)</script>' },
    { url: '/u/b.mp4', name: 'b' },
    { url: '/u/c.mp3', name: 'c', poster: '/u/c.jpg' },
    { url: '/u/d.docx', name: '上/下 <册>.docx' },
    { name: 'never sent' },
  ]

  it('go in and come out again, and leave nothing behind', () => {
    const html = page.getHtmlMediaData(list)
    expect(html).toContain(
      '<video src="/u/b.mp4" poster="https://school.example/uploads/screenshot/b.mp4-1.jpg"',
    )
    expect(html).not.toContain('<script>')
    // Parsing the result as a browser does shows that escaping changed only the markup, not the
    // names.
    const body = new DOMParser().parseFromString(html, 'text/html').body
    expect(body.querySelector('img')?.getAttribute('alt')).toBe(list[0].name)
    expect(body.querySelector('a')?.textContent).toBe(list[3].name)

    const takeText = vi.fn()
    const found = page.getHtmlMediaList(`<p>正文</p>\n<p>&nbsp;</p>${html}`, takeText)
    // The blank paragraph goes along with the media, so repeated saving doesn't pile up empty
    // lines.
    expect(takeText).toHaveBeenCalledExactlyOnceWith('<p>正文</p>')
    // Items come in the order of the tags, links first, not in that of the text, where the picture
    // is first. Their names are taken from the addresses, so '上/下 <册>.docx' returns as 'd.docx'.
    expect(found.map(({ type, url, name }) => [type, url, name])).toEqual([
      ['file', '/u/d.docx', 'd.docx'],
      ['image', '/u/a.jpg?x=1&y=2', 'a.jpg'],
      ['audio', '/u/c.mp3', 'c.mp3'],
      ['video', '/u/b.mp4', 'b.mp4'],
    ])
  })

  it('may have come from the service without a name, or with a number for one', () => {
    const records = [
      { url: '/u/a.jpg', name: null },
      { url: '/u/b.pdf', name: 2024 },
    ]
    expect(page.getHtmlMediaData(records)).toBe(
      '<p><img src="/u/a.jpg" alt="" mode="widthFix"></img></p><p><a href="/u/b.pdf">2024</a></p>',
    )
  })

  it('are told apart from links and pictures that are no files', () => {
    const text =
      '<p>见<a href="https://school.cn">学校</a>、<a href="/news?id=3">新闻</a>或<a href="mailto:a@b.cn">来信</a></p>' +
      '<p><img src="data:image/svg+xml,<svg/>"></p>'
    let rest = ''
    expect(page.getHtmlMediaList(text, (left) => (rest = left))).toEqual([])
    expect(rest).toBe(text)
  })

  it('are given by tag on request, in every way of asking', () => {
    const html = page.getHtmlMediaData(list.slice(0, 1), 'img') + '<a href="/u/d.docx">d</a>'
    const groups = {
      file: [],
      img: [{ type: 'image', url: list[0].url, name: 'a.jpg' }],
      audio: [],
      video: [],
    }
    // The arguments are told apart by type: a leading text or boolean means that there is no
    // receiver, and a boolean after that means that there are no tags. With 'img' alone, the link
    // isn't looked at, so `file` stays empty.
    expect(page.getHtmlMediaList(html, 'img', true)).toEqual(groups)
    expect(page.getHtmlMediaList(html, undefined, 'img', true)).toEqual(groups)
    expect(page.getHtmlMediaList(html, true).file).toHaveLength(1)
    // The `undefined` stands in the receiver's place, and `true` then asks for groups with the
    // default tags.
    expect(page.getHtmlMediaList(html, undefined, true).file).toHaveLength(1)
    expect(page.getHtmlMediaList('', true).img).toEqual([])
  })
})

it('a poster lies on the file host when there is one; one that was given wins', () => {
  const cdn = 'uploads#https://files.example'
  // The derived path is /uploads/screenshot/a.mp4-1.jpg, without the query. With this `cdn`, the
  // host takes the place of /uploads.
  expect(page.getPoster({ url: '/uploads/a.mp4?v=1' }, '', cdn)).toBe(
    'https://files.example/screenshot/a.mp4-1.jpg',
  )
  expect(page.getPoster({ url: '/uploads/a.mp4', poster: '/uploads/b.jpg' })).toBe(`${HOST}/uploads/b.jpg`)
  // A poster is derived only for the extension 'mp4' in lower case. Anything else without a poster
  // of its own gives an empty text.
  expect([
    page.getPoster({ url: '/uploads/a.MP4' }),
    page.getPoster({ url: '/a' }),
    page.getPoster(null),
  ]).toEqual(['', '', ''])
})

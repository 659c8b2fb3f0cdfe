import { expect, it } from 'vitest'
import { joinMedia, splitMedia } from './attachments'
import { getContent, resourceHtml } from './resource'

it('resources share a heading, and names are never markup', () => {
  const html = resourceHtml([
    { describtion: '<春>', file: '/uploads/x1.docx,教案' },
    { describtion: '<春>', web: JSON.stringify({ '<b>': 'http://a.cn/"x' }) },
  ])
  expect(html).toBe(
    '<h3>&lt;春&gt;</h3><p>文件：<a href="/uploads/x1.docx" data-name="教案.docx">教案(.docx)</a></p>' +
      '<p>网页：<a href="http://a.cn/&quot;x">&lt;b&gt;</a></p>',
  )
})

it("a text's files keep their names and order through an edit", () => {
  const list = [
    { url: '/uploads/1.jpg', name: '插图' },
    { url: '/uploads/2.mp3', name: '朗读' },
    { url: '/uploads/3.pdf', name: '练习单.pdf' },
  ]
  expect(splitMedia(joinMedia({ text: '<p>春晓</p>', list }))).toMatchObject({ text: '<p>春晓</p>', list })
})

it('a card skips a chosen kind that was left empty', () => {
  expect(getContent({ type: '0,6', doc: '', web: '{"甲":"http://a.cn"}' }).links).toEqual([
    ['甲', 'http://a.cn'],
  ])
})

import { expect, test } from 'vitest'
import { fileHtml, getHtmlText, getTitleHtml, getType, getTypeText } from './entry'

const image = '{"0":{"url":"/a.jpg"}}'

test('a course shows an entry’s first kind of content, a title its last', () => {
  const entry = {
    describtion: '导入',
    doc: '<p>正文</p>',
    image,
    video: ',lost|/a.mp4,片',
    file: '/a.txt,教案',
  }
  expect(getHtmlText(entry)).toBe('<h3>导入</h3><p>正文</p>')
  expect(getHtmlText({ file: entry.file })).toBe('')
  expect(getTitleHtml(entry)).toMatch(/data-name="教案.txt".*>教案\(\.txt\)</)
  expect(getTitleHtml({ ...entry, file: '' })).toBe('<p><video src="/a.mp4"></video></p>')
  expect([entry, { file: 'a', web: '{"a":"b"}' }, { file: 'a', doc: 'b' }].map(getTypeText)).toEqual([
    '图片',
    '网页',
    '文档',
  ])
})

test.each([
  { describtion: '<b>', doc: 'x' },
  { web: '{"<b>":"\\"><b>"}' },
  { file: '/"><b>.zip,<b>' },
  { audio: '/"><b>.mp3' },
  { image: '[{"url":"\\"><b>"}]' },
])('names and addresses stay text: %j', (entry) => {
  expect(getTitleHtml(entry)).toContain('&lt;b&gt;')
  expect(getTitleHtml(entry)).not.toContain('<b>')
})

test('what is no JSON shows nothing', () => {
  expect([{ image: '/a.jpg' }, { web: 'example.org' }, { web: '"text"' }].map(getHtmlText)).toEqual([
    '',
    '',
    '',
  ])
})

test('files by their extension', () => {
  expect(['/a.PPTX', '/a.doc', '/a.xlsx', '/a.zip', '/a'].map(getType)).toEqual([
    'ppt',
    'doc',
    'pdf',
    'fileother',
    'fileother',
  ])
  expect(fileHtml({ url: '/a.MP3', name: '录音' })).toContain('<audio')
  expect(fileHtml({ url: '/a.zip', name: '资料' })).toContain('>资料(.zip)<')
})

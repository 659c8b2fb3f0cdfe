/*
 * Checks that `getContent` turns message records into tagged text, that `parseContent` turns such
 * text into plain fields joined by "##", and that the two fit together for files and for every
 * face in the table.
 */
import { existsSync } from 'node:fs'
import { describe, expect, it } from 'vitest'
import { chatMsgType, faceMap, faceTable, getContent, parseContent } from './chat-content'
import { failuresOf } from './odd-input.fixture'

// Rows that give just the prefix cover what is refused: a `type` that no kind has or that is a
// text, content that isn't a text, and '0', which counts as empty.
it.each([
  [{ type: 1, content: '你好' }, 'x', 'x你好'],
  [{ type: 2, content: '[微笑]' }, 'x', 'xface[微笑]'],
  [{ type: 3, content: '/u/a.mp3' }, 'x', 'voice(/u/a.mp3)[0]'],
  [{ type: 3, content: '/u/a.mp3|' }, '', 'voice(/u/a.mp3)[0]'],
  [{ type: 3, content: '/u/a.mp3|12|9' }, '', 'voice(/u/a.mp3)[12]'],
  [{ type: 4, content: '/u/a.jpg' }, 'x', 'img[/u/a.jpg]'],
  [{ type: 5, content: '/u/a.mp3' }, '', 'audio[/u/a.mp3]'],
  [{ type: 6, content: '/u/a.mp4' }, '', 'video[/u/a.mp4]'],
  [{ type: 7, content: '/u/a.doc|教案.doc|doc|2048' }, '', 'file(/u/a.doc)[教案.doc][doc][2048]'],
  [{ type: 7, content: '/u/a.doc' }, '', 'file(/u/a.doc)'],
  [{ type: 8, content: '明天 放假' }, '', 'notice[明天 放假]'],
  [{ type: 9, content: '您好' }, '', 'email[您好]'],
  [{ type: 10, content: 'a' }, 'x', 'x'],
  [{ type: '4', content: 'a' }, 'x', 'x'],
  [{ type: 1, content: '0' }, 'x', 'x'],
  [{ type: 1, content: 5 }, 'x', 'x'],
  [null, 'x', 'x'],
])('getContent(%j, %j) is %s', (record, prefix, content) => expect(getContent(record, prefix)).toBe(content))

describe('parseContent', () => {
  // A notice or mail is unwrapped first, then read as one media tag or else as text. Entities are
  // decoded last and only once, so "&amp;lt;" becomes "&lt;" and not "<". A file's fields split
  // only at "][", so "期末[终] 卷.doc" stays whole, and "[more]" is dropped as a fourth field.
  it.each([
    ['img[/u/a.jpg?a=1&b=2]', '/u/a.jpg?a=1&b=2'],
    ['img[/u/a&amp;b.jpg]', '/u/a&b.jpg'],
    ['img[/u/a@b[1].jpg]', '/u/a@b[1].jpg'],
    ['voice(/u/a.mp3)[12]', '/u/a.mp3##12'],
    ['file(/u/a(1).doc)[期末[终] 卷.doc][doc][2048][more]', '/u/a(1).doc##期末[终] 卷.doc##doc##2048'],
    ['file(/u/a@b.doc)', '/u/a@b.doc'],
    ['notice[明天 放假\n[重要] 请@王老师 确认]', '明天 放假\n[重要] 请@王老师 确认'],
    ['email[您好 face[微笑]]', '您好 ##/static/face/smile.svg##'],
    ['notice[img[/u/a.jpg]]', '/u/a.jpg'],
    ['face[微笑]face[赞]好face[没有]', '##/static/face/smile.svg####/static/face/thumb.svg##好[没有]'],
    ['见a(https://s.cn/a)[说明]', '见https://s.cn/a##说明'],
    ['a(https://s.cn/a)[]', 'https://s.cn/a##https://s.cn/a'],
    ['data(1)[0] 和 list[0]', 'data(1)[0] 和 list[0]'],
    ['<b onclick="x()">1 & 2</b>', '<b onclick="x()">1 & 2</b>'],
    ['&lt;b&gt; &amp;lt; &#39;', "<b> &lt; '"],
    ['写信到 a@b.cn\n谢谢', '写信到 a@b.cn\n谢谢'],
    ['code[a b]', 'code[a b]'],
    ['packet[1]', 'packet[1]'],
  ])('reads %j', (content, text) => expect(parseContent(content)).toBe(text))

  it('gives back what is no text', () => {
    const record = {}
    expect([parseContent(''), parseContent(null), parseContent(5)]).toEqual(['', null, 5])
    expect(parseContent(record)).toBe(record)
  })

  it('reads what getContent builds', () => {
    const file = ['/u/a.doc', '教案 (1).doc', 'doc', '2048']
    expect(
      parseContent(getContent({ type: chatMsgType.file.type, content: file.join('|') })).split('##'),
    ).toEqual(file)
  })
})

it('every face has a name to write and a picture', () => {
  // A repeated name would make the set smaller than the list of files, and `faceMap` would keep
  // only its last picture.
  expect(new Set(faceTable.names).size).toBe(faceTable.files.length)
  for (const name of faceTable.names) {
    expect(parseContent(getContent({ type: chatMsgType.face.type, content: name }))).toBe(
      `##${faceMap.get(name)}##`,
    )
    // The path is relative to the working directory, so the tests have to run from the directory
    // that holds `public`.
    expect(existsSync(`public${faceMap.get(name)}`)).toBe(true)
  }
})

it('never throws, whatever it gets', () => expect(failuresOf({ getContent, parseContent })).toEqual([]))

import { describe, expect, it, vi } from 'vitest'
import * as html from './html'
import { plainText } from './html/plain'
import { failuresOf } from './odd-input.fixture'

const PARAGRAPH = 'font-size:1em; line-height:1.5em;'

it('trim keeps only paragraphs that say something', () => {
  const text = '<p>&nbsp;</p><p class="a">通&nbsp;知</p>\r\n<P><br></P><p style="x"></p>'
  expect(html.trim(text)).toBe('<p class="a">通知</p>')
  expect(html.trim(text, false)).toBe('<p class="a">通&nbsp;知</p>')
  expect([html.trim('a1b2', true, /\d/), html.trim('a1b2', true, /\d/g), html.trim(null)]).toEqual([
    'ab2',
    'ab',
    '',
  ])
})

it.each([
  ['前<img src="/a.jpg"/>后<IMG alt="1>0">', undefined, '前后'],
  [
    '<a href="/x">读</a><audio src="/a.mp3"></audio><abbr>b</abbr>',
    'a',
    '<audio src="/a.mp3"></audio><abbr>b</abbr>',
  ],
  ['<video src="/a.mp4"></video><audio src="/b.mp3">', 'video,audio', ''],
  ['<img src="/a.jpg">', [], '<img src="/a.jpg">'],
])('delMedia of %s, %j', (text, names, rest) => expect(html.delMedia(text, names)).toBe(rest))

it('delMedia asks once for what to put in the place of each element', () => {
  const put = vi.fn((element: string) => `[${element.length}]<img>`)
  expect(html.delMedia('<img><video src="/a"></video>', 'video', put)).toBe('<img>[24]<img>')
  expect(put).toHaveBeenCalledExactlyOnceWith('<video src="/a"></video>')
})

describe('format', () => {
  it.each([
    ['<p>a</p>', `<p style="${PARAGRAPH}">a</p>`],
    ['<P class="x">', `<p class="x" style="${PARAGRAPH}">`],
    ['<img src="/a.jpg" />', '<img src="/a.jpg" style="width:100%; margin:8px 0;" />'],
    ['<p style="color:red">', `<p style="color:red ${PARAGRAPH}">`],
    ["<P style='color:red'>", "<P style='color:red'>"],
    ['<br>', '<br>'],
  ])('styles %s', (text, styled) => expect(html.format(text)).toBe(styled))

  it('lets preformatted text wrap', () => {
    const styled = html.format('<pre>if\n    a\tb</pre><p>c\nd</p>', [['i', 'x']])
    const indent = '<span style="padding-left:2em;"></span>'
    expect(styled).toMatch(/^<p style="font-size:1em; margin:12px 0;.* width:92%;">if<br \/>/)
    expect(styled.slice(styled.indexOf('<br />'))).toBe(`<br />${indent}a${indent}b</p><p>c\nd</p>`)
  })
})

it('getCloseTag gives elements or their texts', () => {
  const text = '<p>a b</p><p>c\nd</p><p>e\r</p>'
  expect([html.getCloseTag(text), html.getCloseTag(text, 'p', false)]).toEqual([
    ['ab', 'cd'],
    ['<p>a b</p>', '<p>c\nd</p>'],
  ])
  expect([html.getCloseTag(text, 'b'), html.getCloseTag('', 'b', false)]).toEqual([[], []])
})

it('getMedia prefers elements that are closed at once', () => {
  const text = '<video src="1"></video><video src="2"><img src="3"><img src="4"/>'
  expect(html.getMedia(text, 'video,img,audio')).toEqual({
    video: ['<video src="1"></video>'],
    img: ['<img src="3">', '<img src="4"/>'],
    audio: [],
  })
  expect([html.getMedia(text, []), html.getMedia(text)]).toEqual([
    {},
    { img: ['<img src="3">', '<img src="4"/>'] },
  ])
})

it.each([
  ['<p>a</p><P class="x">b</P><pre>c</pre><p>d\ne</p>', 'p', '', ['<p>a</p>', '<P class="x">b</P>']],
  ['<p><span>1</span></p><p><b>2</b></p>', 'p', 'span', ['<p><span>1</span></p>']],
  ['<p><b>一、</b></p><p><b>二、</b></p>', 'p', 'b#二', ['<p><b>二、</b></p>']],
  ['<p><b>1</b></p>', 'p', 'b#1#2', []],
  ['<p><img src="1"><IMG/></p>', 'IMG', '', ['<img src="1">', '<IMG/>']],
  ['a1b22', '/[0-9]+/', '', ['1', '22']],
  ['<div></div>', 'div', '', false],
  ['<p></p>', 5, '', false],
  ['', 'p', '', []],
])('getTag of %s, %j, %j', (text, tag, inner, found) => expect(html.getTag(text, tag, inner)).toEqual(found))

it.each([
  ['<p>hello world</p>', 'helloworld'],
  ['a&NBSP;&nbsp;b \u3000c', 'abc'],
  ['&amp;lt; &lt;b&gt; &amp;copy; &mdash; &#39;&ldquo;', "&lt;<b>©——'“"],
  ['一 | |\n二\n || \r\t三|四', '一二三|四'],
  ['3<5', '3<5'],
])('getText of %j is %j', (text, plain) => expect(html.getText(text)).toBe(plain))

it.each([
  ['<p>请到教室302</p><p>2台电脑 打不开</p>', '请到教室302\n2台电脑 打不开'],
  [
    '要带:<ul><li>水杯</li><li><b>雨</b>伞&nbsp;1把</li></ul><p><br></p>谢谢<br/>林',
    '要带:\n水杯\n雨伞 1把\n谢谢\n林',
  ],
  ['<table><tr><td>周一</td><td>语文</td></tr><tr><td>周二</td></tr></table>', '周一 语文\n周二'],
  ['1 < 2 &amp; 3', '1 < 2 & 3'],
])('plainText of %j is %j', (text, plain) => expect(plainText(text)).toBe(plain))

it('getText shortens', () => {
  expect([html.getText('<b>一二三</b>', 2), html.getText('一二三', 2, '…')]).toEqual(['一二...', '一二…'])
})

it('getUrls leaves the punctuation of the sentence', () => {
  const text = '见https://s.cn/a?b=1, 或 ftp://f.cn/x.zip. HTTP://no.cn http://'
  expect(html.getUrls(text)).toEqual(['https://s.cn/a?b=1', 'ftp://f.cn/x.zip'])
  expect([html.getUrls(text, true), html.getUrls(null)]).toEqual([['https://s.cn/a?b=1'], []])
})

it('getVal reads attributes as a page would, and runs nothing', () => {
  const text = `<p><img alt="a>b" src='/1.jpg' onerror="globalThis.ran = 1"><IMG SRC=2.jpg><img></p>
    <!-- <img src="no"> --><a href="/x?a=1&amp;b=2">x</a><video src="/v.mp4" poster="/p.jpg"></video>`
  expect([html.getVal(text, 'img'), html.getVal(text, 'a'), html.getVal(text, 'video', 'poster')]).toEqual([
    ['/1.jpg', '2.jpg'],
    ['/x?a=1&b=2'],
    ['/p.jpg'],
  ])
  expect([html.getVal(text, 'audio'), html.getVal('', 'img')]).toEqual([[], []])
  expect(globalThis).not.toHaveProperty('ran')
})

it('isSamePath looks past slashes and queries', () => {
  expect(html.isSamePath('/pages_work/clock/index/?id=1', 'pages_work/clock/index')).toBe(true)
  expect([html.isSamePath('', ''), html.isSamePath('/a', '/b'), html.isSamePath()]).toEqual([
    false,
    false,
    false,
  ])
})

it('replace takes a pattern as text or as it is', () => {
  expect([
    html.replace('aAb', 'a', '$&'),
    html.replace('aab', /a/, 'x'),
    html.replace('ab', ''),
    html.replace('a(', '('),
  ]).toEqual(['$&$&b', 'xab', 'ab', 'a('])
})

it.each([
  ['<img src="/a.jpg">', '<img src="https://s.cn/a.jpg">'],
  ['<img src="https://c.cn/a.jpg"><a href="b/c">', '<img src="https://c.cn/a.jpg"><a href="b/c">'],
  ['<video poster="//c.cn/a.jpg">', '<video poster="https://s.cn//c.cn/a.jpg">'],
  ['<img src=\'/a.jpg\'><a href="/">', '<img src=\'/a.jpg\'><a href="/">'],
  ['', ''],
])('setDomain of %s', (text, result) => expect(html.setDomain(text, 'https://s.cn/')).toBe(result))

it('setDomain lets a function change each address', () => {
  const map = vi.fn((address: string) => (address.endsWith('.jpg') ? `${address}?"x` : ''))
  expect(html.setDomain('<img src="/a.jpg"><a href="/b">', 'https://s.cn', map)).toBe(
    '<img src="https://s.cn/a.jpg?&quot;x"><a href="https://s.cn/b">',
  )
  expect(map).toHaveBeenCalledWith('https://s.cn/a.jpg', 'https://s.cn')
})

it('setImgStyle makes pictures fit', () => {
  const fitting = '<img style="display:block;max-width:100%;height:auto;margin:0 auto;"'
  expect(html.setImgStyle(`<IMG src="/a.jpg" WIDTH='900' height="5" style="float:left">`)).toBe(
    `${fitting} src="/a.jpg">`,
  )
  expect(html.setImgStyle('<p style="width:900px;color:red">1 <2<br/>3<br></p>')).toBe(
    '<p style="max-width:100%;color:red">1 &lt;23<br></p>',
  )
  expect([html.setImgStyle(null), html.setImgStyle(5)]).toEqual(['', ''])
})

it('fills and reads addresses', () => {
  expect(html.urlInsert('http://s.cn:8080/:id/:name', { id: 'a/b', name: 0 })).toBe(
    'http://s.cn:8080/a%2Fb/0',
  )
  expect(html.urlParse('https://s.cn:8080/a/b?c=%E4%B8%80#d')).toEqual({
    domain: 'https://s.cn:8080',
    path: '/a/b',
    params: { c: '一' },
  })
  expect([
    html.urlParse('/a').domain,
    html.urlParse(null).domain,
    html.urlParse('mailto:a@b.cn').domain,
  ]).toEqual(['', '', ''])
})

it('no helper throws, whatever it gets', () => expect(failuresOf(html)).toEqual([]))

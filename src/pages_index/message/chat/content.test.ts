import { expect, test } from 'vitest'
import { isNotUploaded } from '@/app/chat-files'
import { cleanText, fileContent, inMode, textMessage } from './compose'
import { copyOf, menuFor, withCopy, shareFailureText, shownText } from './copies'
import { getFileinfo, getText, getTextMulti, mediumOf, toItem } from './item'

const item = (row: object) => toItem({ content: '你好', ...row }, 'cls1')

test.each([
  ['img[/a.png]', 8, 'image'],
  ['audio[/a.mp3]', 3, 'audio'],
  ['voice(/a.webm)[3]', 5, 'voice'],
  ['/a.mp4', 4, 'video'],
  ['<img src=x onerror=alert(1)>', 2, undefined],
  ['img[', 1, undefined],
])('%s of kind %i holds %s', (content, msg, medium) => {
  expect(mediumOf({ content, msg })).toBe(medium)
})

const SMILE = '/static/face/smile.svg'

test.each([
  ['看/nhttps://a.cn/news', ['看'], ['https://a.cn/news']],
  ['看www.njschool.cn/news/12', ['看www.njschool.cn/news/12']],
  ['edu.163.com:8080/notice/n请看', ['edu.163.com:8080/notice'], ['请看']],
  ['unit3.docx/nBring it', ['unit3.docx'], ['Bring it']],
  ['甲|乙face[微笑]', ['甲'], ['乙', SMILE]],
  ['#face[微笑]face[微笑]#', ['#', SMILE, SMILE, '#']],
])('%s of another client is shown as %j', (content, ...lines) => {
  expect(getTextMulti(item({ content }))).toEqual(lines)
})

test.each([
  ['我家老二今天发烧', '我家老二今天发烧'],
  ['《死水》和做爱心卡片', '《死水》和做爱心卡片'],
  ['lin@school.cn', 'lin＠school.cn'],
  ['yes/no, 已知|x|=3', 'yes／no, 已知｜x｜=3'],
  [' 看 https://a.cn/news 吧\n好 ', '看 https://a.cn/news 吧\n好'],
  ['www.njschool.cn/news/12 或 163.com/notice', 'www.njschool.cn/news/12 或 163.com/notice'],
  ['你TMD快来，约炮！', '你快来，！'],
  ['htmd1.pdf', 'htmd1.pdf'],
  ['face[feɪs] 脸、surface[ˈsɜːfɪs]', 'face [feɪs] 脸、surface [ˈsɜːfɪs]'],
  ['video[ˈvɪdiəʊ]', 'video [ˈvɪdiəʊ]'],
  ['voice(n.) 声音', 'voice (n.) 声音'],
  ['a(n)=2n，a(1)[2]', 'a(n)=2n，a (1)[2]'],
  ['my face#face[赞]#', 'my face＃face[赞]＃'],
  ['C## 和 &lt;', 'C＃＃ 和 ＆lt;'],
  [' 操你妈 ', ''],
])('"%s" goes out as "%s"', (typed, sent) => {
  expect(cleanText(typed)).toBe(sent)
})

test.each([1572864, '1.50M'])('a file keeps its odd name, and shows the size %s', (size) => {
  const content = fileContent('/u/a.pdf', { name: '卷[1]|100%.pdf', type: 'pdf', size })
  expect(getFileinfo({ content, msg: 6 })).toMatchObject({
    url: '/u/a.pdf',
    name: '卷[1]|100%.pdf',
    size: '1.50M',
  })
})

test('only media can be not uploaded', () => {
  const contents = ['img[blob:x#/a.png]', 'file(http://tmp/a)[a]', 'img[/a.png]', '什么是 blob: 地址']
  expect(contents.map(isNotUploaded)).toEqual([true, true, false, false])
})

test.each([
  ['notice[放假]', 8, '', '放假', 1],
  ['img[/a.png]', 8, '', 'img[/a.png]', 2],
  ['email[早回]', 9, '', '早回', 1],
  ['notice[notice[放假]]', 1, '', '放假', 1],
  ['放假', 1, 'notice', 'notice[放假]', 8],
  ['img[/a.png]', 2, 'notice', 'img[/a.png]', 8],
] as const)('%s of kind %i in mode "%s" goes out as %s, %i', (content, msg, mode, sent, kind) => {
  expect(inMode({ content, msg }, mode)).toEqual({ content: sent, msg: kind })
})

test('pasting a copied picture sends the picture, and a copy replaces the one before', () => {
  const picture = copyOf(item({ content: 'img[/a.png]', msg: 2 }), '/a.png')
  expect(textMessage('/a.png', '', picture)).toEqual({ content: 'img[/a.png]', msg: 2 })
  const lines = copyOf(item({ content: '甲|乙@丙' }), '')
  expect(textMessage(cleanText(lines.text), '', lines)).toEqual({ content: '甲|乙@丙', msg: 1 })
  const chosen = { ...copyOf(item({ content: '甲' }), ''), cid: '4' }
  expect(withCopy([copyOf(item({}), ''), chosen], picture)).toEqual([picture, chosen])
  const voice = copyOf(item({ content: 'voice(/a.mp3)[4]', msg: 5 }), ['/a.mp3', '4'])
  expect([voice.text, shownText(voice)]).toEqual(['/a.mp3,4', '4"'])
})

test('a text with emojis can be copied, changed and sent again, and its emojis be read out', () => {
  const content = 'notice[明天九点face[赞]]'
  const copy = copyOf(item({ content, msg: 8 }), '')
  expect(cleanText(`${copy.text}半`)).toBe('明天九点face[赞]半')
  expect([getText(content), shownText(copy)]).toEqual(['明天九点[赞]', '明天九点[赞]'])
})

test.each([
  ['friend', true, false, 179, true],
  ['friend', true, false, 180, false],
  ['group', true, false, 86399, true],
  ['group', false, true, 86400, false],
  ['group', false, true, 1, true],
  ['group', false, false, 1, false],
] as const)('revoking with a %s, own %s, head %s, after %i s: %s', (type, mine, isHeader, age, isOffered) => {
  const titles = menuFor(item({ cid: 1, mine, timestamp: 1000 }), type, isHeader, 1000 + age).map(
    ({ title }) => title,
  )
  expect(titles.includes('撤回')).toBe(isOffered)
})

test.each([
  [{ errMsg: 'share:fail', detail: '没有找到合适的分享应用' }, '未安装微信'],
  [{ errMsg: 'share:fail', detail: '文件过大' }, '文件过大'],
  [{ errMsg: 'share:fail this browser shares no files' }, '转发失败'],
])('a share that ends with %j says "%s"', (failure, text) => {
  expect(shareFailureText(failure)).toBe(text)
})

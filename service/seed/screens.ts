// Drawings of phone screens, for the instructions on binding the official account, and for screenshots in problem
// reports.
import { encodeQR } from 'qr'
import { SETTINGS } from '../settings.ts'

const ACCOUNT = SETTINGS.VITE_COMPANY
const GREEN = '#1fa463'
const BLUE = '#5784f7'
const GREY = '#6a7180'

const box = (x: number, y: number, width: number, height: number, fill = '#fff') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" rx="12" fill="${fill}"/>`

/**
 * `y` is the baseline. The text goes into the markup as it stands, so it must be valid XML
 * content.
 */
const words = (x: number, y: number, text: string, fill = '#1f2430', anchor = 'start') =>
  `<text x="${x}" y="${y}" fill="${fill}" text-anchor="${anchor}">${text}</text>`

const button = (x: number, y: number, width: number, text: string, fill = GREEN) =>
  box(x, y, width, 56, fill) + words(x + width / 2, y + 37, text, '#fff', 'middle')

/**
 * Parts are painted in the order given, over the grey background. The texts inherit their font and
 * size from here.
 */
const screen = (height: number, ...parts: string[]) =>
  `<svg xmlns="http://www.w3.org/2000/svg" width="640" height="${height}" viewBox="0 0 640 ${height}" font-family="sans-serif" font-size="26">` +
  `<rect width="640" height="${height}" fill="#eef0f3"/>${parts.join('')}</svg>`

/**
 * The first character of the account's name serves as its picture, so the name must not be empty.
 * A height of 192 leaves room for a button below the name.
 */
const accountCard = (y: number, height: number) =>
  box(24, y, 592, height) +
  box(48, y + 20, 72, 72, BLUE) +
  words(84, y + 65, ACCOUNT[0]!, '#fff', 'middle') +
  words(140, y + 48, ACCOUNT) +
  words(140, y + 86, '公众号', GREY)

/**
 * Without a `fill`, `undefined` is passed on and `box` falls back to white.
 */
const bubble = (x: number, y: number, width: number, text: string, fill?: string) =>
  box(x, y, width, 60, fill) + words(x + 20, y + 39, text)

/**
 * The entries are functions, so a guide is drawn when asked for. All of them return SVG text,
 * whatever the ending of the name. The QR code's own tag is rewritten to add a size and a white
 * background, keeping its attributes.
 */
const guides: Record<string, () => string> = {
  'pusher1.png': () =>
    screen(240, bubble(24, 24, 460, ACCOUNT), button(500, 26, 116, '搜索'), accountCard(104, 112)),
  'pusher2.png': () => screen(240, accountCard(24, 192), button(48, 140, 544, '关注公众号')),
  'pusher3.png': () =>
    screen(
      280,
      bubble(316, 24, 300, 'usr1024,school,101', '#b5eba0'),
      bubble(24, 104, 400, '绑定成功，通知将推送到这里'),
      bubble(24, 196, 460, '长按此处，选择“粘贴”'),
      button(500, 198, 116, '发送'),
    ),
  'official.jpg': () =>
    encodeQR('https://official.example.org/torvane', 'svg', { border: 4 }).replace(
      /<svg([^>]*)>/,
      '<svg width="640" height="640"$1><rect width="100%" height="100%" fill="#fff"/>',
    ),
  'official1.png': () => screen(240, accountCard(24, 192), button(48, 140, 544, '发消息')),
  'official2.png': () =>
    screen(
      200,
      button(224, 36, 192, '下载APP'),
      ...['校园动态', '服务', '联系我们'].map(
        (name, at) => box(24 + at * 200, 116, 192, 60) + words(120 + at * 200, 155, name, GREY, 'middle'),
      ),
    ),
}

export const drawGuide = (name: string): string | undefined =>
  Object.hasOwn(guides, name) ? guides[name]!() : undefined

/**
 * The title of the screen, then the message shown on it.
 */
const FAULTS = new Map([
  ['clock', ['考勤打卡', '获取位置信息失败']],
  ['upload', ['提交训练', '上传失败，请重试']],
  ['chat', ['班级群', '课外辅导报名，限时优惠']],
])

export function drawScreenshot(name: string): string | undefined {
  // An unknown name gives an empty list, so both are undefined and the next line returns.
  const [title, fault] = FAULTS.get(name) ?? []
  if (!title || !fault) return undefined
  // Cards of 88 with gaps of 16. The message is drawn last, at 200, so that it lies over the
  // middle card.
  const cards = [80, 184, 288].map((y) => box(24, y, 592, 88) + box(48, y + 32, 320, 24, '#e2e5ea'))
  return screen(
    400,
    words(320, 50, title, undefined, 'middle'),
    ...cards,
    button(140, 200, 360, fault, '#3b404c'),
  )
}

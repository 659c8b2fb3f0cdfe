// Photographs of exercise books, with and without a teacher's marks.
import type { School } from '../core/index.ts'

/** The lines in the exercise books of each subject. */
const PAGES: Record<number, string[][]> = {
  1: [
    [
      '观沧海',
      '东临碣石，以观沧海。',
      '水何澹澹，山岛竦峙。',
      '树木丛生，百草丰茂。',
      '秋风萧瑟，洪波涌起。',
    ],
    [
      '次北固山下',
      '客路青山外，行舟绿水前。',
      '潮平两岸阔，风正一帆悬。',
      '海日生残夜，江春入旧年。',
      '乡书何处达？归雁洛阳边。',
    ],
    ['夜雨寄北', '君问归期未有期，', '巴山夜雨涨秋池。', '何当共剪西窗烛，', '却话巴山夜雨时。'],
  ],
  2: [
    ['第1题', '3x − 7 = 2x + 5', '3x − 2x = 5 + 7', 'x = 12', '检验：29 = 29'],
    ['第2题', '2(x + 4) = 5x − 1', '2x + 8 = 5x − 1', '3x = 9', 'x = 3'],
  ],
  3: [
    ['Unit 6', 'carrot  胡萝卜', 'tomato  西红柿', 'breakfast  早餐', 'vegetable  蔬菜'],
    ['Unit 7', 'sweater  毛衣', 'trousers  裤子', 'twenty  二十', 'woman  女子'],
  ],
  7: [['锻炼记录', '第一组：126次', '第二组：118次', '第三组：109次', '家长签字：已确认']],
}
const LINE_HEIGHT = 120
const RED_PEN =
  '<g fill="none" stroke="red" stroke-width="11" stroke-linecap="round" stroke-linejoin="round">' +
  '<path d="M720 330l40 45 90-120M720 570l40 45 90-120M100 505q40-22 80 0t80 0t80 0"/></g>'

interface BookPage {
  /** used as the file's name */
  name: string
  writer: string
  subjectid: number
  number: number
  isWide?: boolean
}

const sizeOf = ({ isWide }: BookPage) => (isWide ? [1200, 900] : [900, 1200])

function svg(page: BookPage, body: string): string {
  const [width, height] = sizeOf(page)
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 ${width} ${height}">${body}</svg>`
}

function paper(page: BookPage): string {
  const [width, height] = sizeOf(page)
  const rules = Array.from(
    { length: Math.floor(height / LINE_HEIGHT) - 1 },
    (_, line) => `M50 ${(line + 1) * LINE_HEIGHT + 20}H${width - 50}`,
  )
  const pages = PAGES[page.subjectid]
  const lines = [page.writer, ...pages[page.number % pages.length]].map(
    (words, line) => `<text x="90" y="${(line + 1) * LINE_HEIGHT}">${words}</text>`,
  )
  return (
    `<rect width="${width}" height="${height}" fill="#fbf7ec"/><path d="${rules.join('')}" stroke="#b9cdb4" stroke-width="2"/>` +
    `<g font-family="KaiTi,serif" font-size="52" fill="#26355c">${lines.join('')}</g>`
  )
}

/** Creates the picture of a page, and returns its address. */
export function photograph(school: School, page: BookPage): string {
  return school.files.put(`/uploads/homework/${page.name}.svg`, () => svg(page, paper(page)))
}

/** Creates the picture of a marked page, and returns its entry in `checkes`. */
export function markedPhotograph(school: School, page: BookPage) {
  return {
    url: photograph(school, page),
    check: school.files.put(`/uploads/homework/${page.name}-1.svg`, () => svg(page, RED_PEN)),
    result: school.files.put(`/uploads/homework/${page.name}-2.svg`, () => svg(page, paper(page) + RED_PEN)),
  }
}

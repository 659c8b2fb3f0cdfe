/**
 * Describes the toolbar as data: which tools there are, how they are grouped into rows, and which
 * format and value each one applies. `stateOf` turns a tool into the name under which `formatsAt`
 * reports it, which is how the editor knows whether a tap should apply or remove. `isWanted`
 * filters names against the page's `notools`.
 */
export interface Tool {
  /** The name that pages use in `notools`. */
  name: string
  label: string
  /** The format that it changes, and the new value. */
  format: string
  value?: string
}

/**
 * The format defaults to the tool's name, as for "bold". Tools that share a format, such as "left"
 * and "center", pass it along with their value.
 */
const tool = (name: string, label: string, format = name, value?: string): Tool => ({
  name,
  label,
  format,
  value,
})

export const rows = {
  font: {
    label: '字体',
    tools: [
      tool('color', '文字颜色'),
      tool('backgroundColor', '背景颜色'),
      tool('bold', '加粗'),
      tool('italic', '斜体'),
      tool('underline', '下划线'),
      tool('strike', '删除线'),
      tool('header', '一级标题', 'header', '1'),
      tool('header', '二级标题', 'header', '2'),
      tool('header', '三级标题', 'header', '3'),
      tool('header', '四级标题', 'header', '4'),
    ],
  },
  format: {
    label: '格式',
    tools: [
      tool('left', '左对齐', 'align', 'left'),
      tool('center', '居中', 'align', 'center'),
      tool('right', '右对齐', 'align', 'right'),
      tool('justify', '两端对齐', 'align', 'justify'),
      tool('indentReduce', '减少缩进', 'indent', '-1'),
      tool('indentAdd', '增加缩进', 'indent', '+1'),
      tool('marginTop', '段前距', 'marginTop', '1em'),
      tool('marginBottom', '段后距', 'marginBottom', '1em'),
      tool('lineHeight', '行高', 'lineHeight', '2'),
      tool('letterSpacing', '字间距', 'letterSpacing', '2em'),
      tool('removeFormat', '清除格式'),
    ],
  },
  layout: {
    label: '布局',
    tools: [
      tool('list', '待办列表', 'list', 'check'),
      tool('ordered', '编号列表', 'list', 'ordered'),
      tool('bullet', '项目列表', 'list', 'bullet'),
      tool('date', '插入日期'),
      tool('divider', '分割线'),
      tool('sub', '下标', 'script', 'sub'),
      tool('super', '上标', 'script', 'super'),
    ],
  },
}
export type RowName = keyof typeof rows

/**
 * "image" and "link" have no entry in `changes`, so `Surface.format` would change nothing for
 * them; pictures and links go through their own methods.
 */
export const directTools = [
  tool('image', '插入图片'),
  tool('link', '插入链接'),
  tool('undo', '撤销'),
  tool('redo', '重做'),
  tool('clear', '清空'),
]

const CHOICES = ['header', 'align', 'list', 'script']

/** The state name of a tool in `Formats.on`. */
export function stateOf({ format, value }: Pick<Tool, 'format' | 'value'>): string {
  // Formats with alternatives need the value in their name: "align" with "left" gives
  // "align-left", but "lineHeight" stays as it is. The result must equal what `formatsAt` adds.
  return CHOICES.includes(format) ? `${format}-${value}` : format
}

export const FONT_SIZES = ['12px', '14px', '16px', '18px', '20px', '24px', '28px', '32px']
export const USUAL_SIZE = '16px'

/** Whether a tool isn't in `notools`, where "all" stands for every tool. */
export function isWanted(name: string, notools: string[]): boolean {
  // The four heading tools share the name "header", so a single entry hides them all.
  return !notools.some((other) => other === 'all' || other.replace(/^qor-/, '') === name)
}

import { colorCss, type ChartColor } from './data'

export interface TipLine {
  text: string
  color?: ChartColor
}

/** The content of a tooltip. It is created from text nodes, since names may contain HTML. */
export function tipOf(lines: TipLine[]): HTMLElement {
  const tip = document.createElement('div')
  tip.style.cssText = 'font-size: 12px; line-height: 1.7; white-space: pre-wrap'
  for (const { text, color } of lines) {
    const line = tip.appendChild(document.createElement('div'))
    line.textContent = text
    if (!color) continue
    const dot = document.createElement('i')
    dot.style.cssText =
      'display: inline-block; width: 8px; height: 8px; margin-right: 6px; border-radius: 4px'
    dot.style.background = colorCss(color)
    line.prepend(dot)
  }
  return tip
}

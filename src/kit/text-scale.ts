/**
 * How much larger than written the phone shows its texts, as its settings ask: 1, or up to 2. Neither px nor em follow
 * it, so boxes that must grow with their text multiply by it. Styles read it as `--text-scale`.
 */
export const textScale = measure()

/** From this scale on, `.large-text` lets styles give texts more lines. */
const LARGE = 1.3

document.documentElement.style.setProperty('--text-scale', String(textScale))
document.documentElement.classList.toggle('large-text', textScale > LARGE)

function measure(): number {
  const probe = document.createElement('i')
  probe.style.cssText = 'position:absolute;font-size:100px;line-height:1'
  probe.textContent = '中'
  document.documentElement.append(probe)
  const scale = probe.offsetHeight / 100
  probe.remove()
  return scale || 1
}

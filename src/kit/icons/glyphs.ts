import { shallowReactive } from 'vue'
import { ahead } from '@/runtime/late'
import first from './first.json'

/** The icons of a font, each as an SVG path in a square of 256. To add one, add a line to the font's .json file. */
type Glyphs = Record<string, string>

// The first screen's icons are included in the app. The others are loaded on demand, font by font.
const fonts = {
  basic: () => import('./basic.json'),
  qoricon: () => import('./qoricon.json'),
  iconfont: () => import('./iconfont.json'),
  bureau: () => import('./bureau.json'),
}
type Font = keyof typeof fonts

const loaded = shallowReactive<Partial<Record<Font, Glyphs>>>({})
const loading = new Set<Font>()

async function load(font: Font): Promise<void> {
  if (loading.has(font)) return
  loading.add(font)
  try {
    loaded[font] = (await fonts[font]()).default
  } catch (error) {
    // The next icon of this font tries again.
    console.warn(`icons of "${font}" are missing`, error)
  } finally {
    loading.delete(font)
  }
}

const named = (glyphs: Glyphs, name: string) => (Object.hasOwn(glyphs, name) ? glyphs[name] : '')

function glyphOf(font: Font, name: string): string {
  const glyphs = loaded[font]
  if (!glyphs) void load(font)
  return glyphs ? named(glyphs, name) : ''
}

// Load these two in advance, so that they work offline: all screens' controls need the first, and the tabs' tiles the
// second.
ahead(() => Promise.all([load('basic'), load('iconfont')]))

const KIT_GLYPH = /^qoricon-/

/** The path of an icon; '' if it isn't known, or while its font is loading. A computed value then updates by itself. */
export function findGlyph(type: string, glyphClass: string, font: string): string {
  // The service may send a list of classes, of which the last one names the icon.
  const name = glyphClass.trim().split(/\s+/).pop() ?? ''
  const atOnce = named(first, name) || named(first, type)
  if (atOnce) return atOnce
  if (font === 'iconfont' || font === 'bureau') {
    const path = name.startsWith('icon-') && glyphOf(font, name)
    if (path) return path
  }
  const kitName = [name, type].find((candidate) => KIT_GLYPH.test(candidate))
  if (kitName) return glyphOf('qoricon', kitName.replace(KIT_GLYPH, ''))
  return glyphOf('basic', type)
}

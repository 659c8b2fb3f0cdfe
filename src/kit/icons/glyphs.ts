import { shallowReactive } from 'vue'
import { ahead } from '@/runtime/late'
import first from './first.json'

/** A glyph is one path within a square of 256; to add one, add a line to the .json file of its font. */
type Glyphs = Record<string, string>

// What the first screen shows is there at once; the others come font by font.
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
    // The next icon that needs the font asks again.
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

// Every screen's controls need the one and the tabs' tiles the other, offline too.
ahead(() => Promise.all([load('basic'), load('iconfont')]))

const KIT_GLYPH = /^qoricon-/

/** The path of a glyph, '' for an unknown one. While its font is on the way it is '' too, and a computed value follows. */
export function findGlyph(type: string, glyphClass: string, font: string): string {
  // A server may send a whole class list; its last word is the glyph.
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

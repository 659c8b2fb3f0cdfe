import { encodeReg } from '../text'
import { empty, toText } from '../utils'
import { ATTRIBUTES } from './tags'

type Styles = readonly (readonly [tag: string, style: string])[]

const BOX = 'background:#F6F7F8;'
const CELL = 'border-right:1px solid #F2F3F4; border-bottom:1px solid #F2F3F4;'
const LIST = 'list-style:none; padding:0; margin:0;'

const STYLES: Styles = [
  ['div', 'line-height:1.5em;'],
  ['h1', 'font-size:2em; line-height:1.5em;'],
  ['h2', 'font-size:1.8em; line-height:1.5em;'],
  ['h3', 'font-size:1.5em; line-height:1.5em;'],
  ['h4', 'font-size:1.2em; line-height:1.5em;'],
  ['h5', 'font-size:1em; line-height:1.5em;'],
  ['h6', 'font-size:0.9em; line-height:1.5em;'],
  ['p', 'font-size:1em; line-height:1.5em;'],
  ['b', 'font-size:1em; line-height:1.5em;'],
  ['strong', 'font-size:1em; line-height:1.5em;'],
  ['code', `font-size:1em; line-height:1.5em; ${BOX} padding:8px 2%; width:96%;`],
  ['img', 'width:100%; margin:8px 0;'],
  [
    'blockquote',
    `font-size:1em; border-left:3px solid #D1D1D1; line-height:1.5em; border-radius:5px; ${BOX} padding:8px 2%;`,
  ],
  ['ul', `padding:5px 0; ${LIST}`],
  ['li', `line-height:1.5em; padding:5px 0; ${LIST} margin-top:10px;`],
  ['table', 'width:100%; border-left:1px solid #F2F3F4; border-top:1px solid #F2F3F4;'],
  ['th', CELL],
  ['td', `${CELL} padding-left:5px;`],
]

const PREFORMATTED = `font-size:1em; margin:12px 0; line-height:1.5em; ${BOX} border-radius:5px; padding:8px 4%; width:92%;`
const INDENT = '<span style="padding-left:2em;"></span>'

/** Converts preformatted blocks to paragraphs, so that their lines wrap. */
function wrapPreformatted(html: string): string {
  return html
    .replace(/<pre[^]*pre>?/i, (block) => block.replaceAll('\n', '<br />').replace(/ {4}|\t/g, INDENT))
    .replace(/<pre/gi, `<p style="${PREFORMATTED}"`)
    .replace(/<\/pre/gi, '</p')
}

function addStyle(attributes: string, style: string): string {
  if (/style=/i.test(attributes))
    return attributes.replace(/(\sstyle="[^"]*)"/i, (_, own) => `${own} ${style}"`)
  return attributes.replace(/\s*\/?$/, (end) => ` style="${style}"${end}`)
}

/** Adds styles to the tags of a rich text, to make it readable on a phone. */
export function format(html: unknown, styles?: Styles | null): string {
  const table = Array.isArray(styles) && styles.length ? styles.filter(Array.isArray) : STYLES
  return table.reduce<string>(
    (text, [tag, style]) => {
      const opening = new RegExp(`<${encodeReg(tag)}(\\s${ATTRIBUTES})?>`, 'gi')
      return text.replace(opening, (whole, attributes = '') => {
        const styled = addStyle(attributes, toText(style))
        return styled === attributes ? whole : `<${toText(tag)}${styled}>`
      })
    },
    wrapPreformatted(toText(html)),
  )
}

const PICTURE = 'display:block;max-width:100%;height:auto;margin:0 auto;'

/** Makes pictures and everything else in a rich text fit the width of the screen. */
export function setImgStyle(html: unknown): string {
  if (typeof html !== 'string' || empty(html)) return ''
  const size = /\s(?:style|width|height)\s*=\s*(?:"[^"]*"|'[^']*')/gi
  return html
    .replace(/<img\b[^>]*>/gi, (tag) => tag.replace(size, ''))
    .replace(/style="[^"]*"/gi, (style) => style.replace(/width:[^;"]*;/gi, 'max-width:100%;'))
    .replace(/<br[^<>]*\/>/gi, '')
    .replace(/<img/gi, `<img style="${PICTURE}"`)
    .replace(/<(?![a-z|/])/g, '&lt;')
}

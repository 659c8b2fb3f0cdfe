/** The formats at the cursor, by the tools' state names: "bold", "header-1", "align-left" … */
export interface Formats {
  color?: string
  backgroundColor?: string
  fontSize?: string
  /**
   * Names as built by `stateOf`, so that a tool can look itself up.
   */
  on: Set<string>
}

const TAGS: Record<string, string> = {
  B: 'bold',
  STRONG: 'bold',
  I: 'italic',
  EM: 'italic',
  U: 'underline',
  INS: 'underline',
  S: 'strike',
  DEL: 'strike',
  STRIKE: 'strike',
  SUB: 'script-sub',
  SUP: 'script-super',
  H1: 'header-1',
  H2: 'header-2',
  H3: 'header-3',
  H4: 'header-4',
  A: 'link',
}
/**
 * These count as on with any inline value that starts with a number other than 0: "1em" does,
 * while "0" and an unset style don't.
 */
const SWITCHED = ['marginTop', 'marginBottom', 'lineHeight', 'letterSpacing'] as const
export const VALUES = ['color', 'backgroundColor', 'fontSize'] as const

/**
 * The inner quotes belong to the CSS value, which is a string used as the item's marker.
 */
export const CHECKED = '"☑ "'
export const UNCHECKED = '"☐ "'

function listName({ nodeName, style }: HTMLElement): string {
  if (nodeName === 'OL') return 'list-ordered'
  return style.listStyleType.includes('☐') ? 'list-check' : 'list-bullet'
}

/** Lists can be nested; only the innermost one counts. */
const isList = ({ nodeName }: Element) => nodeName === 'OL' || nodeName === 'UL'

/**
 * Climbs from the node to the root, which is itself excluded, and reads tags and inline styles,
 * not computed ones. A null node gives no formats.
 */
export function formatsAt(node: Node | null, root: Element): Formats {
  const formats: Formats = { on: new Set() }
  let hasList = false
  for (let at = node; at && at !== root; at = at.parentNode) {
    if (!(at instanceof HTMLElement)) continue
    const { style } = at
    if (TAGS[at.nodeName]) formats.on.add(TAGS[at.nodeName])
    for (const name of SWITCHED) if (parseFloat(style[name])) formats.on.add(name)
    // The first value found is kept, so the innermost colour or size wins.
    for (const name of VALUES) formats[name] ||= style[name]
    if (style.textAlign) formats.on.add(`align-${style.textAlign}`)
    if (isList(at) && !hasList) formats.on.add(listName(at))
    hasList ||= isList(at)
  }
  return formats
}

/** Converts "rgb(31, 36, 48)" to "#1F2430". Other values are returned unchanged. */
export function hexOf(color = ''): string {
  const [, ...parts] = /^rgb\((\d+), ?(\d+), ?(\d+)\)$/.exec(color) ?? []
  if (!parts.length) return color.toUpperCase()
  // Padding keeps two digits per channel: "rgb(5, 0, 255)" becomes "#0500FF".
  return `#${parts.map((part) => Number(part).toString(16).padStart(2, '0')).join('')}`.toUpperCase()
}

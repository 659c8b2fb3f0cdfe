/**
 * Turns nested plain objects into the text of Apple property lists; linesOf calls itself for
 * nested values, and each level around them adds one tab.
 */
type Value = string | boolean | Value[] | Entries
export type Entries = { [key: string]: Value }

const indented = (lines: string[]) => lines.map((line) => `\t${line}`)

/**
 * Keys and texts go in unescaped, so they must not contain & or <. The dict tags have to be the
 * first and last line, as plistEntries cuts those off.
 */
function linesOf(value: Value): string[] {
  if (typeof value === 'boolean') return [`<${value}/>`]
  if (typeof value === 'string') return [`<string>${value}</string>`]
  if (Array.isArray(value)) return ['<array>', ...indented(value.flatMap(linesOf)), '</array>']
  const entries = Object.entries(value).flatMap(([key, item]) => [`<key>${key}</key>`, ...linesOf(item)])
  return ['<dict>', ...indented(entries), '</dict>']
}

/** The lines of keys and values alone, to be added to an existing dictionary. */
export const plistEntries = (entries: Entries) => linesOf(entries).slice(1, -1).join('\n')

export const plist = (entries: Entries) => `<?xml version="1.0" encoding="UTF-8"?>
<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">
<plist version="1.0">
${linesOf(entries).join('\n')}
</plist>
`

/** The colour of a status. */
export type Tone = 'good' | 'warn' | 'bad' | 'neutral' | 'accent'

/** Text in that tone. */
export function toneInk(tone: Tone): string {
  if (tone === 'neutral') return 'var(--ink-soft)'
  return tone === 'accent' ? 'var(--accent-ink)' : `var(--${tone})`
}

/** Text in that tone on its tint. */
export function toneStyle(tone: Tone): { color: string; backgroundColor: string } {
  return {
    color: toneInk(tone),
    backgroundColor: tone === 'neutral' ? 'var(--ground)' : `var(--${tone}-soft)`,
  }
}

/** The colour of a status. */
export type Tone = 'good' | 'warn' | 'bad' | 'neutral' | 'accent'

/** The text colour for a tone. */
export function toneInk(tone: Tone): string {
  if (tone === 'neutral') return 'var(--ink-soft)'
  return tone === 'accent' ? 'var(--accent-ink)' : `var(--${tone})`
}

/** The text colour and background for a tone. */
export function toneStyle(tone: Tone): { color: string; backgroundColor: string } {
  return {
    color: toneInk(tone),
    backgroundColor: tone === 'neutral' ? 'var(--ground)' : `var(--${tone}-soft)`,
  }
}

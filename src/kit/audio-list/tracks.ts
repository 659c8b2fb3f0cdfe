export interface Track {
  src: string
  poster?: string
  name?: string
  author?: string
}

export type PlayMode = 'loop' | 'random' | 'single'

const NEXT_MODES: Record<string, PlayMode> = { loop: 'random', random: 'single', single: 'loop' }

export const nextMode = (mode: string): PlayMode => NEXT_MODES[mode] ?? 'loop'

/** A track's name in the list; by default its file's name. */
export function trackName({ name, src }: Track, index: number): string {
  if (name) return name
  const file = src.slice(src.lastIndexOf('/') + 1).split(/[?#]/)[0]
  const point = file.lastIndexOf('.')
  return (point < 0 ? file : file.slice(0, point)) || `第${index}音频`
}

/** Picks a track that wasn't played yet. When all were played, it starts again. */
export function pickRandom(heard: number[], count: number): { index: number; heard: number[] } {
  const all = Array.from({ length: count }, (_, index) => index)
  const open = all.filter((index) => !heard.includes(index))
  const choice = open.length ? open : all
  return { index: choice[Math.floor(Math.random() * choice.length)] ?? 0, heard: open.length ? heard : [] }
}

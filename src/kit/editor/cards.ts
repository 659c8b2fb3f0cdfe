import { escapeHtml } from '@/lib/html/escape'

const MOST_LETTERS = 22

/**
 * The editing surface only supports text and images. Other elements are replaced by an image whose address contains the
 * original element, so that they survive copying and undo, and are stored unchanged.
 */
export const KEPT = '#kept='

/** Whether an image is a placeholder for another element. */
export const isCard = ({ src }: HTMLImageElement) => src.startsWith('data:') && src.includes(KEPT)

const DRAWINGS: Record<string, (name: string) => string> = {
  video: (
    name,
  ) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 180"><rect width="320" height="180" rx="6"
    fill="#1f2430"/><circle cx="160" cy="82" r="26" fill="#fff" fill-opacity=".2"/><path d="M152 68v28l24-14z" fill="#fff"/>
    <text x="160" font-family="sans-serif" y="152" fill="#fff" font-size="13" text-anchor="middle">${name}</text></svg>`,
  audio: (
    name,
  ) => `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 44"><rect width="320" height="44" rx="8"
    fill="#eef3ff"/><path d="M18 13v18l15-9z" fill="#5784f7"/>
    <text x="46" font-family="sans-serif" y="27" fill="#1f2430" font-size="14">${name}</text></svg>`,
  hr: () =>
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 12"><path d="M0 6h320" stroke="#c8ccd4"/></svg>`,
}

/** The placeholder image for audio, video or a divider in the editor. */
export function drawCard(tag: string, name: string): string {
  const letters = [...name]
  const short = letters.length > MOST_LETTERS ? `${letters.slice(0, MOST_LETTERS).join('')}…` : name
  return `data:image/svg+xml,${encodeURIComponent(DRAWINGS[tag](escapeHtml(short)))}`
}

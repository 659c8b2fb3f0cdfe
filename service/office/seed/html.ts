import { scene } from '../../core/index.ts'

export const paragraphs = (...lines: string[]) => lines.map((line) => `<p>${line}</p>`).join('')

export const picture = (name: string) => `<p><img src="${scene(name)}" alt=""></p>`

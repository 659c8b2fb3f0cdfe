export const paragraphs = (...lines: string[]) => lines.map((line) => `<p>${line}</p>`).join('')

export const scene = (name: string) => `/uploads/image/scene/${name}.jpg`

export const picture = (name: string) => `<p><img src="${scene(name)}" alt=""></p>`

export const SHELL: string
export function findChromium(): string | undefined

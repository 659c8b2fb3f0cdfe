import { loadEnv } from 'vite'

const MODES = ['production', 'development', 'test']

/** All settings of this clone, emptied, as tests must not write to the service of a real school. */
export function noSettings(): Record<string, string> {
  const names = MODES.flatMap((mode) => Object.keys(loadEnv(mode, '.')))
  return Object.fromEntries(names.map((name) => [name, '']))
}

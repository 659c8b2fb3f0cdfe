import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

/** The folder of the school's own short films. Not found by `URL`: in a test's browser that knows no files. */
export const FILMS = join(fileURLToPath(import.meta.url), '../films')

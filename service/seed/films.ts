import { readdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

// Without `URL`: in a test's browser that is the page's, which knows no files.
const FOLDER = join(fileURLToPath(import.meta.url), '../films')

/** The school's own short films, by the addresses they are served at. */
export const FILMS = readdirSync(FOLDER).map((name) => {
  const path = join(FOLDER, name)
  return { url: `/uploads/video/${name}`, path, size: statSync(path).size }
})

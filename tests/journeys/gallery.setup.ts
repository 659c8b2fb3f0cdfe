import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { build } from 'vite'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder of the gallery, built for development. */
    gallery: string
  }
}

/** The gallery is no part of the built app: journeys through it walk a build of their own, anew for each run. */
export default async function buildGallery(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'gallery-'))
  project.provide('gallery', folder)
  await build({
    mode: 'development',
    logLevel: 'warn',
    build: { outDir: folder, emptyOutDir: true, minify: false },
  })
  return () => rmSync(folder, { recursive: true, force: true })
}

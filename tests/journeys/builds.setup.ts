import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder in which the workers of this run share their builds. */
    builds: string
  }
}

export default function makeBuildsFolder(project: TestProject) {
  const folder = mkdtempSync(join(tmpdir(), 'journey-builds-'))
  project.provide('builds', folder)
  return () => rmSync(folder, { recursive: true, force: true })
}

import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { promisify } from 'node:util'
import { inject } from 'vitest'
import { PARENT_PASSWORD } from '../../service/classes/students.ts'
import { noSettings } from '../settings.ts'

/** In ms. */
const POLL_TIME = 100

/** In any mode but "production", the app checks that it would find each new record after a lost reply. */
const CHECKED = '--mode=journeys'

/** Each is built once per run, when the first journey needs it. */
const EDITIONS = {
  main: { env: { NODE_ENV: 'production' }, args: [CHECKED] },
  parents: {
    env: { NODE_ENV: 'production', VITE_SOFTNAME: 'Dorrimel', VITE_PARENT_PASSWORD: PARENT_PASSWORD },
    args: [CHECKED],
  },
  gallery: { env: { NODE_ENV: 'development' }, args: ['--mode=development', '--minify=false'] },
}

export type Edition = keyof typeof EDITIONS

/** The folder with the build of an edition. */
export async function buildOf(edition: Edition): Promise<string> {
  const folder = join(inject('builds'), edition)
  const errorLog = `${folder}.log`
  // `mkdirSync` only returns a path for the worker that creates the lock folder. The others wait for its build.
  if (mkdirSync(`${folder}.lock`, { recursive: true })) {
    await build(EDITIONS[edition], folder).catch((error) => writeFileSync(errorLog, String(error)))
  }
  while (!existsSync(folder) && !existsSync(errorLog)) await pause(POLL_TIME)
  if (existsSync(errorLog)) throw new Error(readFileSync(errorLog, 'utf8'))
  return folder
}

/** Makes a build whose service and parents' edition are at other addresses. */
export async function buildForService(address: string): Promise<string> {
  const folder = join(inject('builds'), `service-${new URL(address).port}`)
  const env = { VITE_SERVICE_URL: address, VITE_DORRIMEL_URL: `${address}/parents` }
  await build({ env: { NODE_ENV: 'production', ...env }, args: [] }, folder)
  return folder
}

/** Builds in a separate process, as Vite reads its settings from the environment variables. */
async function build({ env, args }: { env: Record<string, string>; args: string[] }, folder: string) {
  const unfinished = `${folder}.part`
  const command = [
    'node_modules/vite/bin/vite.js',
    'build',
    '--logLevel=warn',
    `--outDir=${unfinished}`,
    // Vite refuses to build a project twice at once. These builds have folders of their own.
    '--bypass-lock',
    ...args,
  ]
  await promisify(execFile)(process.execPath, command, { env: { ...process.env, ...noSettings(), ...env } })
  renameSync(unfinished, folder)
}

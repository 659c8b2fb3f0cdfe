import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { UPLOADS } from './core/rest.ts'
import { operations } from './core/routes.ts'

const TABLES = ['src/lib/api.ts', 'src/lib/api/start-up.ts']
/** The app also has a page event of this name. */
const NAMESAKES = ['payView']

const read = (files: string[]) => files.map((file) => readFileSync(file, 'utf8')).join('\n')

test('the demo school answers every operation that the app names', () => {
  const sources = readdirSync('src', { recursive: true, encoding: 'utf8' })
    .map((file) => `src/${file.replaceAll('\\', '/')}`)
    .filter((file) => /\.(ts|vue)$/.test(file) && !file.endsWith('.test.ts') && !TABLES.includes(file))
  const words = new Set(read(sources).match(/\w+/g))
  const used = [...read(TABLES).matchAll(/(\w+): '((?:GET|POST) [^']+)'/g)]
    .filter(([, name]) => words.has(name) && !NAMESAKES.includes(name))
    .map(([, , operation]) => operation)
  expect(used).toContain('GET /Electronic.Leave/index')
  expect(used.filter((operation) => !operations.has(operation) && !UPLOADS.includes(operation))).toEqual([])
}, 30_000)

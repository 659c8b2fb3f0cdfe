/*
 * Reads the built main edition from disk, without opening a browser, and checks that the licence
 * texts lie beside the app and that the code mentioning libheif sits in a script of its own.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { buildOf } from '../builds.ts'

test('the build carries its licence notices, and heic-to in a file that can be replaced', async () => {
  const build = await buildOf('main')
  const read = (path: string) => readFileSync(`${build}/${path}`, 'utf8')
  const notices = read('licenses/packages.md')
  for (const name of ['@vue/runtime-core', 'vant', 'echarts', 'pdfjs-dist', 'maplibre-gl', 'heic-to'])
    expect(notices).toContain(`## ${name} - `)
  expect(notices).toContain('GNU LESSER GENERAL PUBLIC LICENSE')
  expect(readdirSync(`${build}/licenses`)).toEqual(
    expect.arrayContaining(['GPL-3.0.txt', 'pdfjs-cmaps-LICENSE.txt']),
  )
  const scripts = readdirSync(`${build}/assets`).filter((name) => name.endsWith('.js'))
  // Exactly one script may match: a second one with this text fails the test, whatever its name.
  expect(scripts.filter((name) => read(`assets/${name}`).includes('libheif'))).toEqual([
    expect.stringMatching(/^heic-to-/),
  ])
})

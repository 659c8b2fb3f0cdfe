/*
 * Bundles a fixture in memory and runs it in a blank browser page. `stage` registers hooks, so it
 * has to be called while the tests are being collected, whereas the function it returns has a page
 * to give only after `beforeAll`, that is inside a test.
 */
import { fileURLToPath } from 'node:url'
import vue from '@vitejs/plugin-vue'
import { chromium, type Browser, type Page } from 'playwright-core'
import { build } from 'vite'
import { afterAll, beforeAll } from 'vitest'
import { findChromium } from '../../scripts/chromium.mjs'

const ADDRESS = 'http://school.example/'

/** A control by itself in a real browser: an otherwise empty page with what the fixture puts on it. */
export function stage(fixture: string): () => Page {
  let browser: Browser | undefined
  let page: Page

  beforeAll(async () => {
    const built = await build({
      configFile: false,
      logLevel: 'silent',
      plugins: [vue()],
      define: { 'process.env.NODE_ENV': '"production"' },
      resolve: { alias: { '@': fileURLToPath(new URL('../../src', import.meta.url)) } },
      build: { write: false, lib: { entry: fixture, formats: ['iife'], name: 'fixture' } },
    })
    browser = await chromium.launch({ executablePath: findChromium() })
    page = await browser.newPage({ viewport: { width: 390, height: 844 } })
    // Answers any request with an empty document, so the address needs no server.
    await page.route('**', (route) => route.fulfill({ contentType: 'text/html', body: '<!doctype html>' }))
    await page.goto(ADDRESS)
    // `build` may return one result or several, so both are flattened into one list of files;
    // results without output add nothing.
    for (const file of [built].flat().flatMap((result) => ('output' in result ? result.output : []))) {
      if (file.type === 'chunk') await page.addScriptTag({ content: file.code })
      else await page.addStyleTag({ content: String(file.source) })
    }
  })
  afterAll(() => browser?.close())

  return () => page
}

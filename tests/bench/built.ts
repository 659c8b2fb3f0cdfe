import { readFileSync } from 'node:fs'
import type { Browser } from 'playwright-core'
import { build, preview, type Plugin, type Rolldown } from 'vite'
import type { SchoolService } from '../../service/core/service.ts'
import { schoolService } from '../../service/index.ts'
import { launchBrowser } from '../browser.ts'
import { noSettings } from '../settings.ts'
import type { Figure } from './figure.ts'

export const KILOBYTE = 1024
/** Not `dist`, which is the school's own build. */
const FOLDER = 'node_modules/.cache/bench'
/** A page with a single word, served beside the app to compare its start with. */
export const EMPTY_PAGE = 'empty.html'

const emptyPage: Plugin = {
  name: 'empty-page',
  configurePreviewServer({ middlewares }) {
    middlewares.use(`/${EMPTY_PAGE}`, (_, reply) => {
      reply.setHeader('Content-Type', 'text/html; charset=utf-8')
      reply.end(
        '<!doctype html><html lang="zh-Hans"><meta name="viewport" content="width=device-width"><p>主页',
      )
    })
  },
}

/** Builds the app for all benchmarks. Neither it nor the development server knows the service of a real school. */
export async function buildApp() {
  Object.assign(process.env, noSettings(), { NODE_ENV: 'production' })
  const { output } = (await build({
    logLevel: 'warn',
    build: { outDir: FOLDER },
  })) as Rolldown.RolldownOutput
  // With "production", the development server would have no gallery.
  delete process.env.NODE_ENV
  return output
}

export const builtFile = (path: string) => readFileSync(`${FOLDER}/${path}`)

/** Serves the built app with a school, a fresh one unless given, and runs `measure` with its address. */
export async function onBuiltApp(
  measure: (browser: Browser, address: string) => Promise<Figure[]>,
  school?: SchoolService,
): Promise<Figure[]> {
  const app = await preview({
    configFile: false,
    base: './',
    logLevel: 'silent',
    plugins: [schoolService(school), emptyPage],
    build: { outDir: FOLDER },
    preview: { host: '127.0.0.1', port: 0 },
  })
  const browser = await launchBrowser()
  try {
    return await measure(browser, app.resolvedUrls?.local[0] ?? '')
  } finally {
    await browser.close()
    await app.close()
  }
}

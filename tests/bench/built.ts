import type { Browser } from 'playwright-core'
import { preview, type Plugin } from 'vite'
import type { SchoolService } from '../../service/core/service.ts'
import { schoolService } from '../../service/index.ts'
import { launchBrowser } from '../browser.ts'
import type { Figure } from './figure.ts'

export const KILOBYTE = 1024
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

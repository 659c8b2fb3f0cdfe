import { gzipSync } from 'node:zlib'
import type { Browser } from 'playwright-core'
import type { Rolldown } from 'vite'
import { pagesConfig, routeTable } from '../../src/config/routes.ts'
import { screenFile } from '../../src/config/screen-files.ts'
import { phonePage } from '../browser.ts'
import { comeBackAs } from './app.ts'
import { builtFile, KILOBYTE, onBuiltApp } from './built.ts'
import type { Figure } from './figure.ts'

type Chunk = Rolldown.OutputChunk

/** The heavy libraries: charts, editor, PDF, map, HEIC and video. */
const HEAVY =
  /node_modules\/(echarts|zrender|squire-rte|pdfjs-dist|maplibre-gl|terra-draw|heic-to|mediabunny)\//
/** What every screen has loaded already: the first screen, the table of screens and `$fn`. */
const SHARED = ['src/main.ts', 'src/screens.ts', 'src/lib/index.ts']
/** The most that a screen may load, in KB. */
const BUDGET = 100
const LARGEST_SHOWN = 3
const PRELOAD_TIMEOUT = 300_000

const sizeOf = (file: string) => gzipSync(builtFile(file)).length / KILOBYTE

class Bundle {
  constructor(private readonly chunks: Chunk[]) {}

  chunkOf(source: string): Chunk | undefined {
    return this.chunks.find(({ moduleIds }) => moduleIds.some((id) => id.endsWith(`/${source}`)))
  }

  /** The scripts and styles that have to be loaded before a source file can run. */
  filesFor(source: string): string[] {
    const needed = new Set([this.chunkOf(source)])
    for (const chunk of needed) {
      for (const name of chunk?.imports ?? [])
        needed.add(this.chunks.find(({ fileName }) => fileName === name))
    }
    return [...needed].flatMap((chunk) =>
      chunk ? [chunk.fileName, ...(chunk.viteMetadata?.importedCss ?? [])] : [],
    )
  }

  heavyFiles(): string[] {
    return this.chunks
      .filter(({ moduleIds }) => moduleIds.some((id) => HEAVY.test(id)))
      .map(({ fileName }) => fileName)
  }
}

function screenSizes(bundle: Bundle): Figure[] {
  const shared = new Set(SHARED.flatMap((source) => bundle.filesFor(source)))
  const heavy = bundle.heavyFiles()
  const screens = routeTable.map(({ path }) => {
    const files = bundle.filesFor(screenFile(path)).filter((file) => !shared.has(file))
    return { path, files, size: files.reduce((sum, file) => sum + sizeOf(file), 0) }
  })
  const largest = screens
    .toSorted((a, b) => b.size - a.size)
    .filter(({ size }, rank) => rank < LARGEST_SHOWN || size > BUDGET)
  const burdened = screens.filter(({ files }) => files.some((file) => heavy.includes(file)))
  return [
    ...largest.map(({ path, size }) => ({
      what: `Largest screens: ${path}`,
      value: size,
      unit: 'KB',
      budget: BUDGET,
    })),
    counted(
      'Screens that wait for a heavy library',
      burdened.map(({ path }) => path),
    ),
  ]
}

function counted(what: string, faults: string[]): Figure {
  return { what: [what, ...faults].join(', '), value: faults.length, unit: '', budget: 0 }
}

/** Opens each tab that loads folders in advance, and waits until all their screens have arrived. */
async function loadedInAdvance(bundle: Bundle, browser: Browser, address: string): Promise<Figure[]> {
  const page = await phonePage(browser)
  const fetched = new Set<string>()
  page.on('request', (request) => fetched.add(request.url().slice(address.length)))
  await comeBackAs(page, address, 'teacher')
  for (const [tab, { packages }] of Object.entries(pagesConfig.preloadRule)) {
    await page.goto(`${address}#/${tab}`)
    const screens = routeTable.filter(({ path }) => packages.includes(path.split('/')[0]))
    for (const file of screens.flatMap(({ path }) => bundle.filesFor(screenFile(path)))) {
      if (!fetched.has(file)) await page.waitForRequest(address + file, { timeout: PRELOAD_TIMEOUT })
    }
  }
  const code = [...fetched].filter((file) => /^assets\/.*\.(js|css)$/.test(file))
  return [
    {
      what: 'Script and style with all folders loaded in advance',
      value: code.reduce((sum, file) => sum + sizeOf(file), 0),
      unit: 'KB',
    },
    counted(
      '… heavy libraries among them',
      bundle.heavyFiles().filter((file) => fetched.has(file)),
    ),
  ]
}

/** What a screen loads in addition to the first one and `$fn`, compressed, and what the app loads in advance. */
export default async function screens(built: (Chunk | Rolldown.OutputAsset)[]): Promise<Figure[]> {
  const bundle = new Bundle(built.filter((file) => file.type === 'chunk'))
  const inAdvance = await onBuiltApp((browser, address) => loadedInAdvance(bundle, browser, address))
  return [...screenSizes(bundle), ...inAdvance]
}

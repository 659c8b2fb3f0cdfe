import { renameSync, rmSync } from 'node:fs'
import { ensurePackages, stop } from './packages.mjs'

/** The page for engines without import maps, such as iOS before 16.4. */
const OLD_PAGE = 'old-engines.html'

const chooseBuild = {
  name: 'torvane-choose-build',
  transformIndexHtml: () => [
    {
      tag: 'script',
      // A Chromium without toSpliced may know the map, but not yet import.meta.resolve, which preloading needs.
      children: `if (!([].toSpliced && HTMLScriptElement.supports && HTMLScriptElement.supports('importmap'))) {
        window.stop()
        location.replace('${OLD_PAGE}' + location.search + location.hash)
      }`,
      injectTo: 'head-prepend',
    },
  ],
}

ensurePackages()
const { build } = await import('vite')
try {
  await build({ logLevel: 'warn' })
  renameSync('dist/index.html', `dist/${OLD_PAGE}`)
  // Every screen names the app's own file: without a map, a changed word in it renames them all, and a browser fetches
  // them all again. The map holds this one name, since each start loads it.
  await build({
    plugins: [chooseBuild],
    build: {
      emptyOutDir: false,
      chunkImportMap: true,
      rolldownOptions: { experimental: { chunkImportMap: { include: 'index' } } },
    },
  })
  rmSync('dist/importmap.json')
} catch (error) {
  stop(error.message)
}

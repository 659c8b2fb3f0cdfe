import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const pathOf = (file: string) => fileURLToPath(new URL(`../${file}`, import.meta.url)).replaceAll('\\', '/')

/**
 * The modules that most screens need. They go into one file, as on a slow line each small file costs another round
 * trip.
 */
const COMMON = [
  'lib/index.ts',
  'lib/html/escape.ts',
  'lib/upload/config.ts',
  'kit/attach/item.ts',
  'kit/attach/rich-text.ts',
  'kit/attach/text.ts',
  'kit/button/qor-button.vue',
  'kit/button/qor-icon-button.vue',
  'kit/cell/qor-cell.vue',
  'kit/empty/qor-empty.vue',
  'kit/file-picker/uploads.ts',
  'kit/forms-item/row.ts',
  'kit/forms/rules.ts',
  'kit/layer/Layer.vue',
  'kit/page/qor-page.vue',
  'common/dialogs.ts',
  'common/forms/keep.ts',
  'common/latest.ts',
  'common/list.ts',
  'common/sending.ts',
  'common/stored.ts',
  'common/times.ts',
].map((file) => pathOf(`src/${file}`))

const LIBRARIES = pathOf('src/libraries.ts')
const IMPORTS = COMMON.map((file) => `import ${JSON.stringify(file)};\n`).join('')
/** The files that are loaded after the start: all screens but the home page, and a few other parts. */
const SCREEN =
  /\/src\/((?!pages\/index\/index\.vue)pages[^?]*\/[a-z][^/?]*\.vue|pages\/index\/scan\.ts|app\/(extras|clock-assistant)\.ts|lib\/later\.ts|kit\/(modal\/qor-modal|imager\/qor-imager)\.vue)$/
const STYLES = /\s*<link rel="stylesheet"[^>]*>/g
const OWN_STYLES = /<link rel="stylesheet" href="\/(src\/[^"]+)"[^>]*>/g

/**
 * Writes the styles that `index.html` links to into the page itself, so that it can be drawn without waiting for them.
 */
function firstStyles(): Plugin {
  return {
    name: 'torvane-first-styles',
    apply: 'build',
    transformIndexHtml: {
      order: 'pre',
      handler: (html) =>
        html.replace(OWN_STYLES, (_, file) => `<style>${readFileSync(pathOf(file), 'utf8')}</style>`),
    },
  }
}

/**
 * Makes the build put what a slow line waits for into few files, and lets the first text appear before the styles load.
 */
export function loadOrder(): Plugin[] {
  return [
    firstStyles(),
    {
      name: 'torvane-load-order',
      apply: 'build',
      enforce: 'post',
      buildStart() {
        this.emitFile({ type: 'chunk', id: LIBRARIES, preserveSignature: 'allow-extension' })
      },
      // The build splits files by which screens import them, so every screen imports all of `COMMON`: that keeps it
      // together.
      transform(code, id) {
        if (SCREEN.test(id)) return { code: IMPORTS + code, map: null }
        if (COMMON.includes(id)) return { code, map: null, moduleSideEffects: 'no-treeshake' }
        if (id.endsWith('vite/preload-helper.js')) {
          // Screens' styles are added to the end of the body, after the app's: of two equal rules, the screen's own
          // then wins.
          const late = code.replace('document.head.appendChild', 'document.body.appendChild')
          return late === code
            ? this.error("can't put the screens' styles behind the app's")
            : { code: late, map: null }
        }
      },
      // Moves the app's styles from the head to the end of the body. In the head, they would delay what index.html
      // shows by itself.
      transformIndexHtml: {
        order: 'post',
        handler(html) {
          const styles = html.match(STYLES) ?? []
          return html.replace(STYLES, '').replace(/\s*<\/body>/, (end) => styles.join('') + end)
        },
      },
    },
  ]
}

import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import type { Plugin } from 'vite'

const pathOf = (file: string) => fileURLToPath(new URL(`../${file}`, import.meta.url)).replaceAll('\\', '/')

/** What most screens need. In one file: on a slow line, each small one costs another wait for its answer. */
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
  'common/latest.ts',
  'common/list.ts',
  'common/sending.ts',
  'common/stored.ts',
  'common/times.ts',
  'common/unsent.ts',
].map((file) => pathOf(`src/${file}`))

const LIBRARIES = pathOf('src/libraries.ts')
const IMPORTS = COMMON.map((file) => `import ${JSON.stringify(file)};\n`).join('')
/** Not the home page, which comes with the app itself; and what else is loaded later than the library. */
const SCREEN =
  /\/src\/((?!pages\/index\/index\.vue)pages[^?]*\/[a-z][^/?]*\.vue|pages\/index\/scan\.ts|app\/(extras|clock-assistant)\.ts|lib\/later\.ts|kit\/(modal\/qor-modal|imager\/qor-imager)\.vue)$/
const STYLES = /\s*<link rel="stylesheet"[^>]*>/g
const OWN_STYLES = /<link rel="stylesheet" href="\/(src\/[^"]+)"[^>]*>/g

/** The page brings the styles of what it shows at once. */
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

/** Has the build load what a slow line waits for in few files, and the first words before the styles. */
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
      // Files are split by which screens use them: what all of them import stays together.
      transform(code, id) {
        if (SCREEN.test(id)) return { code: IMPORTS + code, map: null }
        if (COMMON.includes(id)) return { code, map: null, moduleSideEffects: 'no-treeshake' }
        if (id.endsWith('vite/preload-helper.js')) {
          // The app's styles stand in the body, and of two equal rules the later one holds: a screen's own.
          const late = code.replace('document.head.appendChild', 'document.body.appendChild')
          return late === code
            ? this.error("can't put the screens' styles behind the app's")
            : { code: late, map: null }
        }
      },
      // In the head, the app's styles would keep back what index.html shows by itself.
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

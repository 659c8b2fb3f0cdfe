import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

const PDF = 'node_modules/pdfjs-dist'
/** Character tables, fonts and decoders that are copied as they are; each has a licence of its own. */
const PDF_PARTS = ['cmaps', 'standard_fonts', 'wasm']

/** Writes `licenses/`: the notices of the bundled packages, and of the files that come along with them. */
export function licenceNotices(): Plugin {
  return {
    name: 'torvane-licence-notices',
    apply: 'build',
    config: () => ({ build: { license: { fileName: 'licenses/packages.md' } } }),
    generateBundle() {
      for (const part of PDF_PARTS) {
        for (const name of readdirSync(`${PDF}/${part}`).filter((file) => file.startsWith('LICENSE'))) {
          const source = readFileSync(`${PDF}/${part}/${name}`)
          this.emitFile({ type: 'asset', fileName: `licenses/pdfjs-${part}-${name}.txt`, source })
        }
      }
    },
  }
}

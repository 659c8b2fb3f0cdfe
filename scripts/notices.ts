import { readdirSync, readFileSync } from 'node:fs'
import type { Plugin } from 'vite'

const PDF = 'node_modules/pdfjs-dist'
/** Folders of pdf.js that are copied as they are: character tables, fonts and decoders, each with its own licence. */
const PDF_PARTS = ['cmaps', 'standard_fonts', 'wasm']

/** Writes the licences of all packages in the build, and of the files copied with them, to `licenses/`. */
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

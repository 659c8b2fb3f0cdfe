// The library's build for old browsers.
import { getDocument, GlobalWorkerOptions, type PDFDocumentProxy } from 'pdfjs-dist/legacy/build/pdf.mjs'
import workerUrl from './pdf-worker?worker&url'

export type { PDFDocumentProxy, RenderTask } from 'pdfjs-dist/legacy/build/pdf.mjs'

GlobalWorkerOptions.workerSrc = workerUrl

// Loaded on demand, one by one: character tables for Chinese documents, default fonts, and decoders for scanned pages.
const parts = import.meta.glob<string>(
  [
    '/node_modules/pdfjs-dist/cmaps/*.bcmap',
    '/node_modules/pdfjs-dist/standard_fonts/Foxit{Symbol,Dingbats}.pfb',
    '/node_modules/pdfjs-dist/wasm/*.wasm',
  ],
  { query: '?url&no-inline', import: 'default', eager: true },
)

class Parts {
  async fetch({ filename }: { filename: string }): Promise<Uint8Array> {
    const path = Object.keys(parts).find((name) => name.endsWith(`/${filename}`))
    const reply = path && (await fetch(parts[path]))
    if (!reply || !reply.ok) throw new Error(`${filename} is missing`)
    return new Uint8Array(await reply.arrayBuffer())
  }
}

/** Opens a document. If the server supports it, only the pages that are viewed are loaded. */
export function openPdf(source: { url: string } | { data: ArrayBuffer }): Promise<PDFDocumentProxy> {
  return getDocument({ ...source, BinaryDataFactory: Parts, useWorkerFetch: false, isEvalSupported: false })
    .promise
}

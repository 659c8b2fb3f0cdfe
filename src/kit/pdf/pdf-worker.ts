// A worker has none of the page's stand-ins.
import '@/runtime/stand-ins/language'
import 'pdfjs-dist/legacy/build/pdf.worker.min.mjs'

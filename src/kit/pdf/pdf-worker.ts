// Workers don't have the built-ins that the page has added for old browsers, so load them here as well.
import '@/runtime/stand-ins/language'
import 'pdfjs-dist/legacy/build/pdf.worker.min.mjs'

/**
 * Works on the rich text that the school stores. What is exported here is `$fn.html`. Nothing of it makes HTML safe:
 * HTML from outside is sanitised where it is shown, and what `getText` gives is shown as text.
 */
export * from './html/address'
export * from './html/attributes'
export * from './html/clean'
export * from './html/path'
export * from './html/read'
export * from './html/style'

/**
 * Helpers for the rich text that the school stores, available as `$fn.html`. None of them makes HTML safe: untrusted
 * HTML is sanitised where it is shown, and the result of `getText` has to be shown as text.
 */
export * from './html/address'
export * from './html/attributes'
export * from './html/clean'
export * from './html/path'
export * from './html/read'
export * from './html/style'

/**
 * Works on the rich text that the school stores. What is exported here is `$fn.html`. Nothing of it makes HTML safe:
 * whoever shows some from outside sanitises it there, and shows what `getText` gives as text.
 */
export * from './html/address'
export * from './html/clean'
export * from './html/read'
export * from './html/style'

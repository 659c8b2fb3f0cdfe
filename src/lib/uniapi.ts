/**
 * The platform calls in one form: the app's defaults filled in, one promise, the sign-in guard. What is exported
 * here is `$fn.uniapi`: a further group of calls joins it with a line of its own.
 */
export { download, downloadAll } from './download'
export * from './uniapi/components'
export * from './uniapi/data'
export * from './uniapi/device'
export * from './uniapi/dialogs'
export * from './uniapi/navigation'
export * from './uniapi/on-demand'
export * from './uniapi/phone'
export { uploadAll } from './upload/batch'

/**
 * The platform's functions in a uniform style: with the app's defaults, as promises, and with a sign-in check where
 * needed. Everything exported here is available as `$fn.uniapi`.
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

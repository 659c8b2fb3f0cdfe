/*
 * Collects the file helpers and the download functions behind one import; `s3UploaderFile` comes
 * from a dynamically imported module.
 */
import { late } from '@/runtime/late'

export { cancelDownload, getDownload, initDownload, startDownload } from './download'
export * from './file/convert'
export * from './file/folders'
export * from './file/kinds'
export * from './file/mime'
export * from './file/paths'
export * from './file/sizes'

export const { s3UploaderFile } = late(() => import('./later'))

import { late } from '@/runtime/late'

export { cancelDownload, getDownload, initDownload, startDownload } from './download'
export * from './file/convert'
export * from './file/folders'
export * from './file/kinds'
export * from './file/paths'

export const { s3UploaderFile } = late(() => import('./upload'))

/*
 * Gathers the file helpers under one import and defers loading the uploader through `late`.
 */
import { late } from '@/runtime/late'

export { cancelDownload, getDownload, initDownload, startDownload } from '../download'
export * from './convert'
export * from './folders'
export * from './kinds'
export * from './paths'

export const { s3UploaderFile } = late(() => import('../upload'))

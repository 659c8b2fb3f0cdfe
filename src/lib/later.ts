/** The parts of the library that the first screen doesn't need, loaded as one file. */
export { startDownload } from './download'
export { getFileList } from './file/listing'
export { checkAndroid, judgePermission, offerPermission, openSettings } from './permission'
export * from './pickers'
export { s3UploaderFile, upload } from './upload'

export { downloadAll, type DownloadItem } from './batch'
export {
  cancelDownload,
  download,
  getDownload,
  initDownload,
  startDownload,
  type DownloaderOptions,
  type DownloadOptions,
} from './start'
export { systemDownload, type DownloadFailure, type DownloadRecord, type OnProgress } from './transfer'

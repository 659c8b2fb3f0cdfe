export { downloadAll, type DownloadItem } from './batch'
export { cancelDownload, download, getDownload, initDownload, startDownload } from './start'
export { systemDownload, type DownloadFailure, type DownloadRecord } from './transfer'

export { downloadAll, type DownloadItem } from './download/batch'
export { cancelDownload, download, getDownload, initDownload, startDownload } from './download/start'
export { systemDownload, type DownloadFailure, type DownloadRecord } from './download/transfer'

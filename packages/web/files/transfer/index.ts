export { downloadByUrl, uploadByUrl } from './byUrl'
export { DownloadQueue } from './downloadQueue'
export { type ShowTransfers, currentTransfers, startTransferHost } from './transferHost'
export { UploadQueue } from './uploadQueue'

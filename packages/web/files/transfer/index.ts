export { DownloadQueue } from './downloadQueue'
export { getLocationByFid } from './getLocationByFid'
export { startTransferHost } from './transferHost'
export { UploadQueue } from './uploadQueue'

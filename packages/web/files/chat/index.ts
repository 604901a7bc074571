export { retryImageTextMessage, sendImageTextMessage } from './imageText'
export { retryImageUpload, sendImageMessage, sendImageToTargets } from './pictures'
export { uploadIMFile } from './uploadIMFile'

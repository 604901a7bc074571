export { retryImageTextMessage, sendImageTextMessage } from './imageText'
export { retryImageUpload, sendImageMessage } from './pictures'
export { uploadIMFile } from './uploadIMFile'

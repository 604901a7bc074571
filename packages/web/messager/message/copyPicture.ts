import { envFlags } from '#common/appConfig'

/** Puts a picture on the clipboard, as large as the service has it. */
export function copyPicture(address: string) {
  const original = envFlags.privateStage ? address.replace(/mediaType=2$/, 'mediaType=1') : address
  const src = original.replace(/\.thumb\.jpg$/, '')
  globalThis.renderer?.cmdAsync('transcoding-getImageDataUrl', { isClipboard: true, src })
}

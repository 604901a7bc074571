import { hasShell, runCommand } from '#common/shell'

/** Puts a picture on the clipboard, as large as the service has it. */
export function copyPicture(address: string) {
  const src = address.replace(/(?<=[?&]mediaType=)2\b/, '1').replace(/\.thumb\.jpg$/, '')
  if (hasShell()) runCommand('transcoding-getImageDataUrl', { isClipboard: true, src })
}

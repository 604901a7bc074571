import { base64ToBytes } from '#common/base64'

/** A drawn signature, as it is uploaded. */
export function dataUrlToSignatureFile(dataUrl: string): File | '' {
  if (!dataUrl) return ''
  return new File([base64ToBytes(dataUrl.split(',')[1] ?? '')], 'sinName.png', { type: 'image/png' })
}

/** A drawn signature, as it is uploaded. */
export function dataUrlToSignatureFile(dataUrl: string): File | '' {
  if (!dataUrl) return ''
  const bytes = Uint8Array.from(atob(dataUrl.split(',')[1] ?? ''), sign => sign.charCodeAt(0))
  return new File([bytes], 'sinName.png', { type: 'image/png' })
}

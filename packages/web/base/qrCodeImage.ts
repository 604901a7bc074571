import qrcode from 'qrcode-generator'

qrcode.stringToBytes = text => [...new TextEncoder().encode(text)]

/** The picture of a QR code as a data address: sharp in any size, without a margin. */
export function qrCodeImage(text: string): string {
  const code = qrcode(0, 'M')
  code.addData(text)
  code.make()
  const picture = code.createSvgTag({ cellSize: 1, margin: 0, scalable: true })
  return `data:image/svg+xml,${encodeURIComponent(picture)}`
}

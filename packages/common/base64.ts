/**
 * Turns bytes and text into Base64 and back; text becomes UTF-8 first, because btoa refuses
 * characters above 255.
 */
const encoder = new TextEncoder()

export const toBase64 = (bytes: Uint8Array): string =>
  btoa(Array.from(bytes, byte => String.fromCharCode(byte)).join(''))
export const textToBase64 = (text: string): string => toBase64(encoder.encode(text))

export const base64ToBytes = (text: string): Uint8Array<ArrayBuffer> =>
  Uint8Array.from(atob(text), sign => sign.charCodeAt(0))

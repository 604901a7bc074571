import { base64ToBytes } from '#common/base64'

/** Reads one element of a key's DER structure; returns its content and what follows it. */
function element(bytes: Uint8Array): { content: Uint8Array; rest: Uint8Array } {
  let length = bytes[1] ?? 0
  let start = 2
  if (length > 0x80) {
    const digits = length - 0x80
    length = Number(toNumber(bytes.subarray(2, 2 + digits)))
    start += digits
  }
  return { content: bytes.subarray(start, start + length), rest: bytes.subarray(start + length) }
}

const toNumber = (bytes: Uint8Array) => bytes.reduce((value, byte) => (value << 8n) | BigInt(byte), 0n)

/** A public key as services hand it out: PEM, or its Base64 text alone. */
function readPublicKey(text: string) {
  const der = base64ToBytes(text.replace(/-----[^-]+-----|\s/g, ''))
  const { rest: keyBits } = element(element(der).content)
  const numbers = element(element(keyBits).content.subarray(1)).content
  const modulus = element(numbers)
  return { modulus: toNumber(modulus.content), exponent: toNumber(element(modulus.rest).content) }
}

function power(base: bigint, exponent: bigint, modulus: bigint) {
  let result = 1n
  for (let left = exponent, square = base; left > 0n; left >>= 1n, square = (square * square) % modulus) {
    if (left & 1n) result = (result * square) % modulus
  }
  return result
}

function randomFill(length: number) {
  const bytes = crypto.getRandomValues(new Uint8Array(length))
  // a zero would end the padding early
  while (bytes.includes(0)) crypto.getRandomValues(bytes.subarray(bytes.indexOf(0)))
  return bytes
}

/**
 * Encrypts a short text with PKCS#1 v1.5 padding, in Base64. The service's keys expect this padding, which
 * the browser's own cryptography no longer offers.
 */
export function rsaEncrypt(text: string, publicKey: string) {
  const { modulus, exponent } = readPublicKey(publicKey)
  const size = Math.ceil(modulus.toString(16).length / 2)
  const message = new TextEncoder().encode(text)
  if (message.length > size - 11) throw new Error('the text is too long for the key')
  const block = new Uint8Array([0, 2, ...randomFill(size - message.length - 3), 0, ...message])
  const sealed = power(toNumber(block), exponent, modulus)
  const digits = sealed.toString(16).padStart(size * 2, '0')
  return btoa(digits.replace(/../g, pair => String.fromCharCode(Number.parseInt(pair, 16))))
}

import { ecb } from '@noble/ciphers/aes.js'
import { bytesToHex, utf8ToBytes } from '@noble/ciphers/utils.js'
import { base64ToBytes, toBase64 } from '#common/base64'
import { rsaEncrypt } from './rsa'

type Sealed<Value> = Value extends readonly unknown[] ? string[] : string

/**
 * Encrypts one value, or each of a list, with a key of its own, which travels encrypted for the service. The
 * service answers with the same key: `decrypt` opens what it sends back.
 */
export function hybridEncrypt<Value>(value: Value, publicKey: string) {
  const key = bytesToHex(crypto.getRandomValues(new Uint8Array(16)))
  const cipher = () => ecb(utf8ToBytes(key))
  const encrypt = (one: unknown) => {
    const text = typeof one === 'object' ? JSON.stringify(one) : String(one)
    return toBase64(cipher().encrypt(utf8ToBytes(text)))
  }
  return {
    data: (Array.isArray(value) ? value.map(encrypt) : encrypt(value)) as Sealed<Value>,
    encryptedKey: rsaEncrypt(key, publicKey),
    decrypt: (text: string) => new TextDecoder().decode(cipher().decrypt(base64ToBytes(text))),
  }
}

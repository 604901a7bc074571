import {
  type KeyObject,
  constants,
  createCipheriv,
  createDecipheriv,
  createPrivateKey,
  createPublicKey,
  generateKeyPair,
  privateDecrypt,
} from 'node:crypto'
import { promisify } from 'node:util'
import type { Database } from 'better-sqlite3'
import { Refusal } from '../http/reply'

/** The private halves of the keys that clients encrypt with. */
export interface Keys {
  identity: KeyObject
  device: KeyObject
  contacts: KeyObject
}

const sizes = { identity: 2048, device: 512, contacts: 1024 }
const names = Object.keys(sizes) as (keyof Keys)[]
const generate = promisify(generateKeyPair)

/** A large key takes up to half a second: services of one process share theirs. */
let generated: Promise<Record<keyof Keys, string>> | undefined

async function generateKeys() {
  const entries = names.map(async name => {
    const { privateKey } = await generate('rsa', { modulusLength: sizes[name] })
    return [name, privateKey.export({ type: 'pkcs8', format: 'pem' })]
  })
  return Object.fromEntries(await Promise.all(entries)) as Record<keyof Keys, string>
}

/** The keys stay with the database, so that a client outlives a restart of the service. */
export async function loadKeys(database: Database): Promise<Keys> {
  const select = database.prepare<[], string>(`SELECT value FROM setting WHERE name = 'keys'`).pluck()
  let stored = select.get()
  if (!stored) {
    stored = JSON.stringify(await (generated ??= generateKeys()))
    database.prepare(`INSERT INTO setting (name, value) VALUES ('keys', ?)`).run(stored)
  }
  const texts = JSON.parse(stored) as Record<keyof Keys, string>
  return {
    identity: createPrivateKey(texts.identity),
    device: createPrivateKey(texts.device),
    contacts: createPrivateKey(texts.contacts),
  }
}

export const publicKeyText = (key: KeyObject) =>
  createPublicKey(key).export({ type: 'spki', format: 'pem' }).toString().trim()

/** The public key as one line of Base64, without marker lines. */
export const publicKeyLine = (key: KeyObject) =>
  createPublicKey(key).export({ type: 'spki', format: 'der' }).toString('base64')

/** Node refuses to take PKCS#1 v1.5 padding off by itself: 0, 2, random bytes, 0, then the text. */
export function decryptText(key: KeyObject, base64: string): string {
  try {
    const block = privateDecrypt({ key, padding: constants.RSA_NO_PADDING }, Buffer.from(base64, 'base64'))
    const end = block.indexOf(0, 2)
    if (block[0] === 0 && block[1] === 2 && end > 9) return block.subarray(end + 1).toString('utf8')
  } catch {
    // falls through: what cannot be decrypted is refused like a wrong padding
  }
  throw new Refusal(1031010500001, '数据解密失败')
}

/** The cipher that one request brings along for its own fields and for those of its reply. */
export interface FieldCipher {
  encrypt: (text: string) => string
  decrypt: (base64: string) => string
}

export function fieldCipher(identity: KeyObject, wrappedKey: string): FieldCipher {
  const hex = decryptText(identity, wrappedKey)
  if (!/^[0-9a-f]{32}$/.test(hex)) throw new Refusal(1031010500001, '数据解密失败')
  const key = Buffer.from(hex, 'ascii')
  return {
    encrypt(text) {
      const cipher = createCipheriv('aes-256-ecb', key, null)
      return Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]).toString('base64')
    },
    decrypt(base64) {
      try {
        const decipher = createDecipheriv('aes-256-ecb', key, null)
        return Buffer.concat([decipher.update(base64, 'base64'), decipher.final()]).toString('utf8')
      } catch {
        throw new Refusal(1031010500001, '数据解密失败')
      }
    },
  }
}

import { deploymentSettings } from '#common/deployment'
import { type CallSettings, call, settle } from './call'

/** What is no sealed record stays as it came. */
function open(text: string, decrypt: (text: string) => string): unknown {
  try {
    return JSON.parse(decrypt(text))
  } catch {
    return text
  }
}

/** Personal data comes sealed with a key that the request brings along. */
export const getSealed = <Data>(path: string, query: object, settings: CallSettings) =>
  settle(async () => {
    const { contactsPublicKey } = deploymentSettings
    const sealing = contactsPublicKey
      ? (await import('./hybridEncrypt')).hybridEncrypt(query, contactsPublicKey)
      : undefined
    const headers = { aeskey: sealing?.encryptedKey }
    const reply = await call.get<Data>(path, query, { ...settings, headers })
    return typeof reply === 'string' && sealing ? (open(reply, sealing.decrypt) as Data) : reply
  })

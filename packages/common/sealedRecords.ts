import { fieldsOf, textOf } from './json'
import { type KeptKind, type KeptRecords, keptRecords } from './keptRecords'
import { logger } from './logger'
import { askShell } from './shell'

interface Locked {
  nonce: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

type Written = [kind: KeptKind, id: string, value: unknown]

interface SealedRecords {
  /** Sealed by the shell. */
  key: string
  records: Locked
  /** Files among them, as the records number them. */
  files: Locked[]
  tempZips: string[]
}

/** The files of the moment that a record needs on the disk, also while it is sealed. */
export function tempZipsOf(record: unknown): string[] {
  const { tempZips, file } = fieldsOf(record)
  return Array.isArray(tempZips) ? tempZips.map(textOf) : [textOf(fieldsOf(file).tempZip)].filter(Boolean)
}

interface NumberedFile {
  fileNumber: number
  name: string
  type: string
  lastModified: number
}

const kinds: KeptKind[] = ['draft', 'message', 'upload', 'receipt']

const algorithm = 'AES-GCM'

async function lock(key: CryptoKey, data: BufferSource): Promise<Locked> {
  const nonce = crypto.getRandomValues(new Uint8Array(12))
  return { nonce, data: await crypto.subtle.encrypt({ name: algorithm, iv: nonce }, key, data) }
}
const unlock = (key: CryptoKey, { nonce, data }: Locked) =>
  crypto.subtle.decrypt({ name: algorithm, iv: nonce }, key, data)

async function recordsOf(member: string): Promise<Written[]> {
  const found = await Promise.all(kinds.map(kind => keptRecords.all(kind, member)))
  return kinds.flatMap((kind, place) => [...found[place]!].map(([id, value]): Written => [kind, id, value]))
}

async function seal(written: Written[]): Promise<SealedRecords> {
  const key = await crypto.subtle.generateKey({ name: algorithm, length: 256 }, true, ['encrypt', 'decrypt'])
  const files: File[] = []
  const text = JSON.stringify(written, (_name, value: unknown) => {
    if (!(value instanceof File)) return value
    const { name, type, lastModified } = value
    return { fileNumber: files.push(value) - 1, name, type, lastModified } satisfies NumberedFile
  })
  return {
    key: await askShell('seal-text', { text: JSON.stringify(await crypto.subtle.exportKey('jwk', key)) }),
    records: await lock(key, new TextEncoder().encode(text)),
    files: await Promise.all(files.map(async file => lock(key, await file.arrayBuffer()))),
    tempZips: written.flatMap(([, , value]) => tempZipsOf(value)),
  }
}

async function unseal({ key: sealedKey, records, files }: SealedRecords) {
  const jwk = JSON.parse(await askShell('unseal-text', { text: sealedKey })) as JsonWebKey
  const key = await crypto.subtle.importKey('jwk', jwk, algorithm, false, ['decrypt'])
  const contents = await Promise.all(files.map(file => unlock(key, file)))
  const isNumbered = (value: unknown): value is NumberedFile =>
    typeof value === 'object' && value !== null && 'fileNumber' in value
  const text = new TextDecoder().decode(await unlock(key, records))
  return JSON.parse(text, (_name, value: unknown) =>
    isNumbered(value) ? new File([contents[value.fileNumber]!], value.name, value) : value,
  ) as Written[]
}

async function putBack(member: string): Promise<void> {
  for (const [place, sealed] of await keptRecords.all<SealedRecords>('sealed', member)) {
    try {
      const newer = new Set((await recordsOf(member)).map(([kind, id]) => `${kind} ${id}`))
      for (const [kind, id, value] of await unseal(sealed)) {
        if (!newer.has(`${kind} ${id}`)) await keptRecords.put(kind, member, id, value)
      }
      await keptRecords.remove('sealed', member, place)
    } catch (error) {
      logger.error({ message: '未发送内容解密失败', extra: { error } })
    }
  }
}

/** Member → his records are where they were. */
const returned = new Map<string, Promise<void>>()

function unsealRecords(member: string): Promise<void> {
  const running = returned.get(member) ?? putBack(member)
  returned.set(member, running)
  return running
}

/**
 * The member signs out: nothing that he had not sent can be read on this computer until he is back. Where the computer seals
 * nothing it stays as it is, as the messages themselves do.
 */
export async function sealRecords(member: string): Promise<void> {
  // he may leave before anything was read
  await unsealRecords(member)
  const written = await recordsOf(member)
  try {
    const sealed = written.length ? [await seal(written)] : []
    // what could not be opened this time stays for another
    const closed = (await keptRecords.all<SealedRecords>('sealed', member)).values()
    await keptRecords.forget(member, [...sealed, ...closed])
  } catch (error) {
    logger.error({ message: '未发送内容加密失败', extra: { error } })
  }
  returned.delete(member)
}

/** The records of the member who is signed in. What he had left sealed is among them. */
export const ownRecords: KeptRecords = {
  ...keptRecords,
  async all(kind, member) {
    await unsealRecords(member)
    return keptRecords.all(kind, member)
  },
}

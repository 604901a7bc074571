import { keptRecords } from '#common/keptRecords'
import { logger } from '#common/logger'
import { askShell } from '#common/shell'
import type { KeptDraft } from './keptDrafts'

interface Locked {
  nonce: Uint8Array<ArrayBuffer>
  data: ArrayBuffer
}

interface SealedDrafts {
  /** Sealed by the shell. */
  key: string
  drafts: Locked
  /** The pictures, as the drafts number them. */
  files: Locked[]
}

interface NumberedFile {
  fileNumber: number
  name: string
  type: string
  lastModified: number
}

const algorithm = 'AES-GCM'

async function lock(key: CryptoKey, data: BufferSource): Promise<Locked> {
  const nonce = crypto.getRandomValues(new Uint8Array(12))
  return { nonce, data: await crypto.subtle.encrypt({ name: algorithm, iv: nonce }, key, data) }
}
const unlock = (key: CryptoKey, { nonce, data }: Locked) =>
  crypto.subtle.decrypt({ name: algorithm, iv: nonce }, key, data)

async function seal(drafts: Map<string, KeptDraft>): Promise<SealedDrafts> {
  const key = await crypto.subtle.generateKey({ name: algorithm, length: 256 }, true, ['encrypt', 'decrypt'])
  const files: File[] = []
  const text = JSON.stringify([...drafts], (_name, value: unknown) => {
    if (!(value instanceof File)) return value
    const { name, type, lastModified } = value
    return { fileNumber: files.push(value) - 1, name, type, lastModified } satisfies NumberedFile
  })
  return {
    key: await askShell('seal-text', { text: JSON.stringify(await crypto.subtle.exportKey('jwk', key)) }),
    drafts: await lock(key, new TextEncoder().encode(text)),
    files: await Promise.all(files.map(async file => lock(key, await file.arrayBuffer()))),
  }
}

async function unseal({ key: sealedKey, drafts, files }: SealedDrafts) {
  const jwk = JSON.parse(await askShell('unseal-text', { text: sealedKey })) as JsonWebKey
  const key = await crypto.subtle.importKey('jwk', jwk, algorithm, false, ['decrypt'])
  const contents = await Promise.all(files.map(file => unlock(key, file)))
  const isNumbered = (value: unknown): value is NumberedFile =>
    typeof value === 'object' && value !== null && 'fileNumber' in value
  const text = new TextDecoder().decode(await unlock(key, drafts))
  return JSON.parse(text, (_name, value: unknown) =>
    isNumbered(value) ? new File([contents[value.fileNumber]!], value.name, value) : value,
  ) as [string, KeptDraft][]
}

/** The member signs out: what he had not sent is gone from this computer, but his drafts wait sealed until he is back. */
export async function sealDrafts(member: string): Promise<void> {
  const drafts = await keptRecords.all<KeptDraft>('draft', member)
  const sealed = drafts.size
    ? await seal(drafts).catch((error: unknown) =>
        logger.error({ message: '草稿加密失败', extra: { error } }),
      )
    : undefined
  await keptRecords.forget(member, sealed || undefined)
}

/** Puts the drafts back of a member who has signed in again. */
export async function unsealDrafts(member: string): Promise<void> {
  const sealed = await keptRecords.get<SealedDrafts>('sealed', member, '')
  if (!sealed) return
  try {
    const newer = await keptRecords.all('draft', member)
    for (const [id, draft] of await unseal(sealed)) {
      if (!newer.has(id)) await keptRecords.put('draft', member, id, draft)
    }
    await keptRecords.remove('sealed', member, '')
  } catch (error) {
    logger.error({ message: '草稿解密失败', extra: { error } })
  }
}

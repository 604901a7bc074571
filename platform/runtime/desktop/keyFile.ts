import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { link, mkdir, readFile, rename, rm, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Vault } from '#runtime/types'

/** Tells sealed texts of this form from those of a later one. */
const mark = 'v1:'
const keySize = 32
const nonceSize = 12
const tagSize = 16

/** How a system guards the key's file beyond the rights of the user. */
export interface KeyGuard {
  protect(key: Buffer): Promise<Buffer>
  unprotect(guarded: Buffer): Promise<Buffer>
}
const unguarded: KeyGuard = { protect: async key => key, unprotect: async key => key }

/** Nothing when there is no such file, or when the power failed while it was written: then it is empty or all zeros. */
export async function readKey(file: string, { unprotect } = unguarded) {
  const found = await readFile(file).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return undefined
    throw error
  })
  if (!found?.some(byte => byte !== 0)) return undefined
  const key = await unprotect(found)
  return key.length === keySize ? key : undefined
}

/** A file that only this user reads. Of two clients that make it at once, one wins and both use its key. */
export async function keyInFile(file: string, guard = unguarded): Promise<Buffer> {
  const known = await readKey(file, guard)
  if (known) return known
  await mkdir(dirname(file), { recursive: true })
  const draft = `${file}.${process.pid}.${randomBytes(4).toString('hex')}`
  await writeFile(draft, await guard.protect(randomBytes(keySize)), { mode: 0o600, flag: 'wx', flush: true })
  try {
    await link(draft, file)
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code !== 'EEXIST') throw error
    // a damaged one gives way
    if (!(await readKey(file, guard))) await rename(draft, file)
  } finally {
    await rm(draft, { force: true })
  }
  return (await readKey(file, guard))!
}

/** Seals texts with a key that `findKey` is asked for once. */
export function createVault(findKey: () => Promise<Buffer>): Vault {
  let key: Promise<Buffer> | undefined
  const theKey = () => {
    key ??= findKey().catch(error => {
      key = undefined
      throw error
    })
    return key
  }
  return {
    async seal(text) {
      const nonce = randomBytes(nonceSize)
      const cipher = createCipheriv('aes-256-gcm', await theKey(), nonce)
      const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return mark + Buffer.concat([nonce, cipher.getAuthTag(), body]).toString('base64')
    },
    async unseal(sealed) {
      const data = Buffer.from(sealed.slice(mark.length), 'base64')
      if (!sealed.startsWith(mark) || data.length < nonceSize + tagSize)
        throw new Error('the text is not sealed')
      const decipher = createDecipheriv('aes-256-gcm', await theKey(), data.subarray(0, nonceSize), {
        authTagLength: tagSize,
      })
      decipher.setAuthTag(data.subarray(nonceSize, nonceSize + tagSize))
      return Buffer.concat([decipher.update(data.subarray(nonceSize + tagSize)), decipher.final()]).toString()
    },
  }
}

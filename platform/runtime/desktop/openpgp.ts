import { spawn } from 'node:child_process'
import { mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'

/** The key without its armour: the checker takes no other. */
const bytesOf = (armoured: string) =>
  Buffer.from(armoured.replaceAll(/^-----.*$|^[\w-]+: .*$|^=.{4}\s*$/gm, ''), 'base64')

function check(folder: string, content: Readable, key: string) {
  const args = [
    '--homedir',
    folder,
    '--status-fd',
    '1',
    '--keyring',
    join(folder, 'key'),
    join(folder, 'signature'),
  ]
  return new Promise<string | undefined>((done, failed) => {
    // it comes with the package manager
    const child = spawn('gpgv', [...args, '-'], { stdio: ['pipe', 'pipe', 'ignore'], windowsHide: true })
    let status = ''
    child.stdout.on('data', text => (status += String(text)))
    child.on('error', failed)
    child.on('close', code => {
      const isOwn = code === 0 && /^\[GNUPG:\] VALIDSIG /m.test(status)
      done(isOwn ? key : /^\[GNUPG:\] NO_PUBKEY (\w+)/m.exec(status)?.[1])
    })
    pipeline(content, child.stdin).catch((error: NodeJS.ErrnoException) => {
      // a signature that is none at all ends the checker before it has read everything
      if (error.code !== 'EPIPE') failed(error)
    })
  })
}

/**
 * The key itself when it signed the content, the id of another one that claims to have; nothing when the content has
 * changed since. Rejects where signatures cannot be checked.
 */
export async function signerOf(
  content: Readable,
  signature: Uint8Array | string,
  key: string,
): Promise<string | undefined> {
  const folder = await mkdtemp(join(tmpdir(), 'signature-'))
  try {
    await writeFile(join(folder, 'key'), bytesOf(key))
    await writeFile(join(folder, 'signature'), typeof signature === 'string' ? bytesOf(signature) : signature)
    return await check(folder, content, key)
  } finally {
    await rm(folder, { recursive: true, force: true })
  }
}

import { randomBytes } from 'node:crypto'
import type { runTool } from '#runtime/desktop/runTool'

const tool = '/usr/bin/security'
const entry = ['-s', 'Korvane', '-a', 'key']
const notFound = 44

/** The client's key in the user's keychain, made when it is missing. Rejects when the keychain stays locked. */
export async function keyInKeychain(run: typeof runTool): Promise<Buffer> {
  const find = async () => {
    const { code, stdout, stderr } = await run(tool, ['find-generic-password', ...entry, '-w'])
    if (code === notFound) return undefined
    const key = Buffer.from(stdout.trim(), 'hex')
    if (code || key.length !== 32) throw new Error(`the keychain gives no key: ${stderr.trim()}`)
    return key
  }
  const known = await find()
  if (known) return known
  // Others could read the words of a command. Of two clients that do this at once, the first one's key stays.
  const input = `add-generic-password ${entry.join(' ')} -w ${randomBytes(32).toString('hex')}\n`
  await run(tool, ['-i'], { input })
  const made = await find()
  if (!made) throw new Error('the keychain takes no key')
  return made
}

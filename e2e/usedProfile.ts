import { createHash } from 'node:crypto'
import { cpSync, existsSync, mkdtempSync, readFileSync, renameSync, rmSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { findChromium } from '../scripts/setup.js'
import { removeProfile, runClient } from './client'

const root = join(import.meta.dirname, '..')

/**
 * Before the stories: a client runs once, because the first start of a profile takes twice as long as any
 * other. The stories' clients begin with copies of its profile, without what its pages stored.
 */
export default async function prepare() {
  const chromium = statSync(findChromium()!)
  const digest = createHash('sha256')
    .update(readFileSync(join(root, 'platform/runtime/browser/isolatedApp.ts')))
    .update(`${chromium.size} ${chromium.mtimeMs}`)
  const folder = join(root, '.cache', `profile-${digest.digest('hex').slice(0, 12)}`)
  process.env.KORVANE_USED_PROFILE = folder
  if (existsSync(folder) || !existsSync(join(root, 'dist/main/index.js'))) return
  const profile = mkdtempSync(join(tmpdir(), 'client-'))
  const client = runClient({ profile })
  await (await client.attach()).page('index.html')
  await client.stop()
  for (const name of ['log', 'DevToolsActivePort', 'Default/Storage', 'Default/Session Storage']) {
    rmSync(join(profile, name), { recursive: true, force: true })
  }
  // Whole at once: another run may look for it.
  cpSync(profile, `${folder}.${process.pid}`, { recursive: true, verbatimSymlinks: true })
  if (!existsSync(folder)) renameSync(`${folder}.${process.pid}`, folder)
  rmSync(`${folder}.${process.pid}`, { recursive: true, force: true })
  await removeProfile(profile)
}

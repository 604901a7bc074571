import { access } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import type { runTool } from '#runtime/desktop/runTool'

const tool = '/usr/bin/codesign'

/** Nothing for what was signed without a team, which anybody can do. */
export const teamIn = (description: string) => /^TeamIdentifier=([A-Z\d]{10})$/m.exec(description)?.[1]

/** Of a bundle in which nothing has changed since, by a team for which the system's maker vouches. */
export const createSignatureOf = (run: typeof runTool) => async (path: string) => {
  const file = resolve(path)
  await access(file)
  const team = teamIn((await run(tool, ['-d', '--verbose=4', file])).stderr)
  if (!team) return undefined
  const rule = `=anchor apple generic and certificate leaf[subject.OU] = "${team}"`
  const { code } = await run(tool, ['--verify', '--deep', '--strict', '-R', rule, file])
  if (code) return undefined
  const description = ['read', join(file, 'Contents/Info'), 'CFBundleShortVersionString']
  return { publisher: team, release: (await run('/usr/bin/defaults', description)).stdout.trim() }
}

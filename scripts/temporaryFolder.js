// What tests leave in the temporary folder goes with the run, and what other users have there disturbs none.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'

const prefix = 'tests-'

export default function setup() {
  // Each project of a run comes here, and one folder will do: the names of sockets may not be long.
  if (basename(tmpdir()).startsWith(prefix)) return undefined
  const folder = mkdtempSync(join(tmpdir(), prefix))
  process.env.TMPDIR = folder
  // A browser that was killed may still write for a moment.
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
}

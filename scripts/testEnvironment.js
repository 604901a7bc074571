// Tests are on their own, whatever the user's session and other people's programs are like.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'

const prefix = 'tests-'

export default function setup() {
  // Those that need a display start an X server.
  delete process.env.WAYLAND_DISPLAY
  delete process.env.XDG_SESSION_TYPE
  // Each project of a run comes here, and one folder will do: the names of sockets may not be long.
  if (basename(tmpdir()).startsWith(prefix)) return undefined
  const folder = mkdtempSync(join(tmpdir(), prefix))
  process.env.TMPDIR = folder
  // What they leave goes with the run. A browser that was killed may still write for a moment.
  return () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 })
}

/*
 * Times the scan of a folder with 10,000 small files, spread over 100 subfolders, with the shell's
 * part called directly instead of through another process.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { scan } from '#main/files/scan'
import { scanFolder } from '#web/files/sync/scanFolder'
import { report, time } from './report'

const folder = mkdtempSync(join(tmpdir(), 'many-files-'))
for (let part = 0; part < 100; part++) {
  mkdirSync(join(folder, `${part}`))
  for (let number = 0; number < 100; number++) writeFileSync(join(folder, `${part}/${number}.txt`), 'text')
}

/** The shell's own part runs in this process. */
const invoke = (_channel: string, paths: string[], options: object) =>
  Promise.all(paths.map(path => scan(path, options)))
// Must be in place before the scan, which finds the shell through this global.
Object.assign(globalThis, { korvane: { invoke } })

try {
  report('folder of 10,000 files, scanned', await time(() => scanFolder(folder), 3), 2000)
} finally {
  // Runs after a failed scan too, so no folder is left behind.
  rmSync(folder, { recursive: true, force: true })
}

import { execFileSync } from 'node:child_process'
import {
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createBundleSwap } from '#main/update/bundleSwap'
import { createUpdateLog } from '#main/update/updateLog'
import { runTool } from '#runtime/desktop/runTool'

let folder: string
const at = (...parts: string[]) => join(folder, ...parts)
function write(path: string, text: string) {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
}

/** What the system's own tools do, as far as the swap needs them. An archive is a folder here. */
const tools = {
  ditto:
    'if [ "$1" = -x ]; then cp -R "$3/." "$4"; else [[ "$2" != *.new.* || -z "$READ_ONLY" ]] || exit 1; mkdir -p "$2"; cp -R "$1/." "$2"; fi',
  md5: 'md5sum',
  open: 'echo "open $*" >> "$CALLS"',
  killall: 'echo "killall $*" >> "$CALLS"',
}

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'swap-'))
  for (const [name, text] of Object.entries(tools)) {
    write(at('bin', name), `#!/bin/bash\n${text}\n`)
    chmodSync(at('bin', name), 0o755)
  }
  vi.stubEnv('PATH', `${at('bin')}:${process.env.PATH}`)
  vi.stubEnv('TMPDIR', at('tmp'))
  vi.stubEnv('CALLS', at('calls'))
  mkdirSync(at('tmp'))
  write(at('Applications/Korvane.app/Contents/MacOS/old'), '')
  write(at('Applications/Korvane.app/Contents/Resources/a.icns'), 'icon')
})
afterEach(() => vi.unstubAllEnvs())

const quit = vi.fn<() => void>()
const swapWith = (publisher = 'team', release = '9.0.0') =>
  createBundleSwap({
    isPackaged: true,
    isMac: true,
    execPath: at('Applications/Korvane.app/Contents/MacOS/korvane'),
    log: createUpdateLog(at('log')),
    run: runTool,
    running: { version: '8.6.0', build: 3 },
    signatureOf: async bundle => ({
      publisher: bundle.includes('Applications') ? 'team' : publisher,
      release,
    }),
    quit,
    start(script, env) {
      // nobody waits here for this process to end
      writeFileSync(script, readFileSync(script, 'utf8').replace(/kill -0 \d+/, 'false'))
      execFileSync('/bin/bash', [script], { env })
    },
  })

it.each([
  ['Korvane.app', 'icon', []],
  ['Korvane.app', 'new icon', ['killall Dock']],
  ['Korvane 9.app', 'icon', []],
])('puts %s with the icon "%s" into the place of the old bundle', async (name, icon, more) => {
  write(at('new.zip/deep', name, 'Contents/MacOS/new'), '')
  write(at('new.zip/deep', name, 'Contents/Resources/a.icns'), icon)
  await swapWith().applyZipUpdate(at('new.zip'))
  expect(readdirSync(at('Applications'))).toEqual([name])
  expect(readdirSync(at('Applications', name, 'Contents/MacOS'))).toEqual(['new'])
  const calls = readFileSync(at('calls'), 'utf8').trim().split('\n')
  expect(calls).toEqual([...more, `open -n ${at('Applications', name)}`])
  expect(readdirSync(at('tmp'))).toEqual([])
  await vi.waitFor(() => expect(quit).toHaveBeenCalled())
})

it('installs at the end of the client what was readied before, and opens nothing', async () => {
  write(at('new.zip/Korvane.app/Contents/MacOS/new'), '')
  const install = await swapWith().prepareZipUpdate(at('new.zip'))
  expect(readdirSync(at('Applications/Korvane.app/Contents/MacOS'))).toEqual(['old'])
  install()
  expect(readdirSync(at('Applications/Korvane.app/Contents/MacOS'))).toEqual(['new'])
  expect(readFileSync(at('calls'), 'utf8')).toBe('killall Dock\n')
  expect(existsSync(at('new.zip.unpacked'))).toBe(false)
})

it('copies the new bundle over the old one where nothing may be written beside it', async () => {
  vi.stubEnv('READ_ONLY', 'yes')
  write(at('new.zip/Korvane.app/Contents/MacOS/new'), '')
  await swapWith().applyZipUpdate(at('new.zip'))
  expect(readdirSync(at('Applications/Korvane.app/Contents/MacOS'))).toEqual(['new', 'old'])
})

it.each([
  ['a bundle of somebody else', 'Korvane.app', 'other', '9.0.0', '代码签名校验失败，拒绝操作'],
  ['an older bundle', 'Korvane.app', 'team', '8.5.9', '更新包比当前版本旧，已拒绝安装'],
  ['an archive without a bundle', 'Korvane', 'team', '9.0.0', 'ZIP 中未找到 .app bundle'],
])('leaves the old bundle for %s', async (_name, name, publisher, release, reason) => {
  write(at('new.zip', name, 'Contents/MacOS/new'), '')
  await expect(swapWith(publisher, release).applyZipUpdate(at('new.zip'))).rejects.toThrow(reason)
  expect(existsSync(at('Applications/Korvane.app/Contents/MacOS/old'))).toBe(true)
  expect(readdirSync(at('tmp'))).toEqual([])
})

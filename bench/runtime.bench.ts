import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { startRuntime } from '#runtime'
import { HeadlessDesktop } from '#runtime/desktop/headless'
import { report, time } from './report'

// Windows and messages of the desktop runtime with an empty page, so that nothing of the client counts.

const folder = mkdtempSync(join(tmpdir(), 'korvane-bench-'))
const pages = join(folder, 'pages')
const preload = join(folder, 'preload.js')
mkdirSync(pages)
writeFileSync(join(pages, 'index.html'), '<!doctype html><title>bench</title>')
writeFileSync(preload, 'window.shell = runtime')

async function start(profile: string) {
  const desktop = new HeadlessDesktop(profile)
  const runtime = await startRuntime({ profile, headless: true, pages, preloads: { own: preload }, desktop })
  const window = await runtime.windows.create({ page: 'index.html' })
  return { runtime, page: window.page }
}
const profile = join(folder, 'profile')
const startAndStop = async (where: string) => {
  const begin = performance.now()
  const { runtime } = await start(where)
  const took = performance.now() - begin
  await runtime.stop()
  return took
}

report('first start of a profile, to its first page', await startAndStop(profile), 2500)
const warm: number[] = []
for (let turn = 0; turn < 5; turn++) warm.push(await startAndStop(profile))
report('start, to the first page', warm.toSorted((a, b) => a - b)[2]!, 600)

const { runtime, page } = await start(profile)
report('a further window', await time(() => runtime.windows.create({ page: 'index.html' })), 200)

const megabyte = 'x'.repeat(1 << 20)
runtime.ipc.handle('echo', (_page, value: unknown) => value)
runtime.ipc.handle('give', () => megabyte)
runtime.ipc.handle('take', () => undefined)
runtime.ipc.handleSync('echo', (_page, value: unknown) => value)
/** Milliseconds that one run of the code takes in the page. */
const inPage = (code: string, runs: number) =>
  page.evaluate<number>(`(async () => {
    const megabyte = 'x'.repeat(1 << 20)
    const run = async () => { ${code} }
    await run()
    const begin = performance.now()
    for (let turn = 0; turn < ${runs}; turn++) await run()
    return (performance.now() - begin) / ${runs}
  })()`)
report('a call to the shell and back', await inPage(`await shell.invoke('echo', 1)`, 200), 1)
report('a call while the page stands still', await inPage(`shell.sendSync('echo', 1)`, 100), 3)
report('1 MB to the shell', await inPage(`await shell.invoke('take', megabyte)`, 10), 35)
report('1 MB to the page', await inPage(`await shell.invoke('give')`, 10), 35)

await runtime.stop()
rmSync(folder, { recursive: true, force: true })

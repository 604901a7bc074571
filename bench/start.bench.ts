/*
 * Starts the whole client as a process of its own and times it until its main page shows text.
 * Then it leaves one client idle and measures its memory and processor use. All starts share one
 * profile, so the first is reported apart from the five after it.
 */
import { spawn } from 'node:child_process'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import puppeteer from 'puppeteer-core'
import { report } from './report'
import { memoryOf, watchWork } from './usage'

// The client as `npm start` opens it, with its main page and the local service.

const profile = mkdtempSync(join(tmpdir(), 'korvane-bench-'))
const program = join(process.cwd(), 'scripts/start.js')

async function open() {
  const portFile = join(profile, 'DevToolsActivePort')
  // A file left by an earlier run would name a port that no longer answers.
  rmSync(portFile, { force: true })
  const begin = performance.now()
  const options = ['--headless', '--profile', profile, '--debug-port', '0']
  const client = spawn(process.execPath, [program, ...options], { stdio: 'ignore' })
  const ended = new Promise(done => client.once('exit', done))
  // The file can exist before its text is written; the empty string then keeps the loop waiting.
  const readPort = () => (existsSync(portFile) ? readFileSync(portFile, 'utf8').split('\n')[0] : '')
  while (!readPort()) await sleep(5)
  const browserURL = `http://127.0.0.1:${readPort()}`
  const browser = await puppeteer.connect({ browserURL, defaultViewport: null })
  const target = await browser.waitForTarget(found => found.url().includes('index.html'))
  const page = await target.asPage()
  await page.waitForFunction(() => document.body?.innerText.trim())
  const took = performance.now() - begin
  // Disconnecting only lets go of the browser; the signal ends the client. Its exit is awaited so
  // that the next start does not meet it on the same profile.
  const close = async () => {
    await browser.disconnect()
    client.kill()
    await ended
  }
  return { took, pid: client.pid!, close }
}

const first = await open()
report('first start of a profile, to something on the page', first.took, 5000)
await first.close()
const times: number[] = []
for (let turn = 0; turn < 5; turn++) {
  const client = await open()
  times.push(client.took)
  await client.close()
}
report('start, to something on the page', times.toSorted((a, b) => a - b)[2]!, 2000)

const client = await open()
// Until then the spare window is made, and the caret blinks.
await sleep(10_000)
report('memory of the idle client', memoryOf(client.pid), 400, 'MB')
/**
 * Counting begins with this call, after the wait, so the start is left out. If 20 hundredths of a
 * second are computed in the next 20 seconds, the result is 1 percent.
 */
const work = watchWork(client.pid)
await sleep(20_000)
report('work of the idle client, of one core', work(), 1, '%')
await client.close()
rmSync(profile, { recursive: true, force: true, maxRetries: 5 })

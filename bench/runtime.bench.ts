/*
 * Measures a runtime without the client: its start, calls between a page and the shell, memory, an
 * upload and further windows. The starts come first, each timed by `plain`; then a single runtime
 * stays up and serves all later figures. Its echo handlers must be in place before the page calls
 * them. The calls are timed inside the page, so their figures leave out the trip of the evaluation
 * itself.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { measureFurtherWindows } from './furtherWindow'
import { plainWindow } from './plainWindow'
import { report } from './report'
import { privateMemory } from './usage'

const plain = plainWindow()
report('first start with a new profile, to the first window', await plain.time(), 3000)
const starts: number[] = []
for (let turn = 0; turn < 4; turn++) starts.push(await plain.time())
// Of four sorted times this takes the second: 500, 520, 560 and 900 give 520, so one slow start
// does not move the figure.
report('start to the first window', starts.sort((a, b) => a - b)[1]!, 800)

const { runtime, page } = await plain.start()
runtime.ipc.handle('echo', (_from, value: unknown) => value)
runtime.ipc.handleSync('echo', (_from, value: unknown) => value)

/** The middle time of many runs in milliseconds, measured in the page itself. */
const inPage = (runs: number, code: string) =>
  page.evaluate<number>(`(async () => {
    const large = 'x'.repeat(1_000_000)
    const chinese = '消息与会话，好的吧。'.repeat(33_334)
    const times = []
    for (let turn = 0; turn < ${runs}; turn++) {
      const begin = performance.now()
      await (${code})
      times.push(performance.now() - begin)
    }
    return times.sort((a, b) => a - b)[${runs} >> 1]
  })()`)

report('a call to the shell and back', await inPage(300, `bridge.invoke('echo', 1)`), 1)
report('a synchronous call', await inPage(100, `bridge.sendSync('echo', 1)`), 3)
report('1 MB to the shell and back', await inPage(15, `bridge.invoke('echo', large)`), 65)
report('1 MB of Chinese text to the shell and back', await inPage(15, `bridge.invoke('echo', chinese)`), 65)
report('1 MB to the shell and back, synchronously', await inPage(15, `bridge.sendSync('echo', large)`), 110)

const processes = await runtime.processes()
const memory = processes.reduce((sum, { pid }) => sum + privateMemory(pid), 0)
report('memory of the browser with one small page', memory, 250, 'MB')

/**
 * `resume` discards the body as it arrives; without a reader 'end' would not come and the upload
 * would get no answer.
 */
const site = createServer((request, response) => request.on('end', () => response.end()).resume())
// Port 0 lets the system choose, so the address can be read only once listening has begun.
await new Promise<void>(done => site.listen(0, '127.0.0.1', done))
const service = `127.0.0.1:${(site.address() as AddressInfo).port}`
runtime.setServiceOrigins([`http://${service}`])
/**
 * This is source text for the page: the 30,000,000 bytes are allocated inside the timed
 * expression, anew in each run.
 */
const upload = `{ method: 'PUT', url: 'http://${service}/', headers: {}, body: new Uint8Array(3e7) }`
report('30 MB from a page to a service', await inPage(5, `bridge.sendLarge(${upload})`), 300)

await measureFurtherWindows(runtime)

await runtime.stop()
site.close()
plain.remove()

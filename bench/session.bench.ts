import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { loginPage } from '../e2e/loginPage'
import { runClient, startClient } from '../e2e/client'
import { startService } from '#service'
import { filledProfile } from './filledProfile'
import { watchMainWindow } from './onlooker'
import { plainWindow } from './plainWindow'
import { report } from './report'

// From the start of the client to the frame and the conversations of a member who stays signed in, and has many.

const service = await startService()
const { profile, remove } = await filledProfile()

const first = await startClient({ service: service.url, profile })
const page = await first.page('index.html')
await loginPage(page).enter(1001, { remembered: true })
await page.waitForSelector('.KW_IM-digest-item')
await first.stop()

/** A list counts when every row has its name. */
const namedRow = '.digest-bar:not(:has(.unnamed)) .KW_IM-digest-item'

async function warmStart() {
  rmSync(join(profile, 'DevToolsActivePort'), { force: true })
  const begin = performance.now()
  const client = runClient({ service: service.url, profile })
  const window = await watchMainWindow(profile)
  const when = (selector: string) => window.sees(selector).then(() => performance.now() - begin)
  void window.sees(namedRow).then(window.click)
  const [frame, list, answer, chat] = await Promise.all([
    when('.app-top-nav'),
    when(namedRow),
    when('.KW_IM-digest-item.selected'),
    when('.ql-editor'),
  ])
  await client.stop()
  return { frame, list, answer, chat }
}

const plain = plainWindow()
await plain.time()

/** How much longer the middle one of several starts takes than the runtime's own first window, one after the other. */
async function warmStarts(count: number) {
  const times: Awaited<ReturnType<typeof warmStart>>[] = []
  const windows: number[] = []
  for (let turn = 0; turn < count; turn++) {
    windows.push(await plain.time())
    times.push(await warmStart())
  }
  const middle = (values: number[]) => values.toSorted((a, b) => a - b)[count >> 1]!
  return (name: keyof (typeof times)[0]) => middle(times.map(time => time[name])) - middle(windows)
}

const later = await warmStarts(5)
report('warm start, after the runtime alone: to the frame', later('frame'), 600)
report('… to the conversations', later('list'), 600)
report('… to the answer of a click on one of them', later('answer'), 600)
report('… to the chat that the click opens', later('chat'), 600)

const alone = async (name: string) =>
  report(`… to the conversations while the service is ${name}`, (await warmStarts(3))('list'), 600)
service.control.addRule({ path: '/*', delay: 20_000, status: 503, times: 10_000 })
await alone('silent')
await service.stop()
await alone('gone')
remove()
plain.remove()

import { setTimeout as sleep } from 'node:timers/promises'
import { startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { chatPage } from '../e2e/chatPage'
import { startClient } from '../e2e/client'
import { loginPage } from '../e2e/loginPage'
import { filledProfile } from './filledProfile'
import { report } from './report'
import { memoryOf, watchWork } from './usage'

// A member with 2,000 conversations reads a message, begins an answer, and leaves the client alone for ten minutes.

const minutes = 10

const service = await startService()
const { profile, remove } = await filledProfile()
const client = await startClient({ service: service.url, profile })
const page = await client.page('index.html')
const login = loginPage(page)
await login.signIn(mobileOf(1001))
await login.agree()
await page.waitForSelector('.KW_IM-digest-item')
service.control.message({ from: 2001, to: 1001, content: '在吗' })
// The row moves when the message comes.
await page.waitForSelector('.KW_IM-digest-item ::-p-text(在吗)')
const chat = chatPage(page)
await chat.open('李四')
await chat.hears('在吗')
await chat.write('在')
// A driver is told of everything that the pages do; the user has none.
await client.detach()

const pid = client.process.pid!
const work = watchWork(pid)
/** Memory swings with the collection of garbage, so each minute counts with its middle figure. */
const memory: number[] = []
while (memory.length < minutes) {
  const figures: number[] = []
  while (figures.length < 5) figures.push(await sleep(12_000).then(() => memoryOf(pid)))
  memory.push(figures.toSorted((a, b) => a - b)[2]!)
}
report('work of a signed-in client in ten idle minutes, of one core', work(), 1, '%')
report('its memory, at the most', Math.max(...memory), 400, 'MB')
// In the first two it still gives back what its start needed, which would hide a growth.
report('its growth from the third minute to the tenth', memory.at(-1)! - memory[2]!, 5, 'MB')

// A client that has lost its connection would have had an easy time.
service.control.message({ from: 2001, to: 1001, content: '还在吗' })
await chatPage(await (await client.attach()).page('index.html')).hears('还在吗')

await client.stop()
await service.stop()
remove()

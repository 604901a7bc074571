import { conversation } from '#im/database/testing/messages'
import { startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { startClient } from '../e2e/client'
import { loginPage } from '../e2e/loginPage'
import { messageSource, openMessageDatabase } from './messageDatabase'
import { report } from './report'

// A member with 2,000 conversations and 500,000 messages goes from one to the next, and back through a long one.

const conversations = 2000
const { database, profile, close, remove } = await openMessageDatabase()

const next = messageSource()
const newest = new Map<string, number>()
async function store(messages: ReturnType<typeof conversation> | ReturnType<typeof next>) {
  await database.message.insertMessage(messages)
  for (const { oppositeId, sessionVersion } of messages) newest.set(oppositeId, sessionVersion)
}
await store(conversation('long', 10_000))
for (let stored = 0; stored < 500_000; stored += 10_000) await store(next(10_000))
for (let number = newest.size; number < conversations; number++) newest.set(`quiet${number}`, 1)

const ids = [...newest.keys()]
await database.digest.insertGropinfo(ids.map(id => ({ id, name: `群 ${id}`, numberOfMembers: 3 })))
await database.digest.insertDigest(
  ids.map((id, place) => {
    const sessionVersion = newest.get(id)!
    const ts = Date.now() - place * 1000
    const last = { packetId: id, mucid: id, sender: '2001', type: 'groupchat', sessionVersion, ts }
    return {
      id,
      type: 'groupchat',
      state: 'exists',
      lastMsg: JSON.stringify({ ...last, contentType: 2, content: '{"content":"好的"}' }),
      lastContactTime: ts,
      sessionVersion,
      readedVersion: sessionVersion,
    }
  }),
)
await close()

const service = await startService()
// of these conversations it knows nothing
const versions = '/sysadmin/rest/user/drumlet/zeq/1001/msghistory/chat/sessionVersion'
service.control.addRule({ path: versions, status: 503, times: 10_000 })
const client = await startClient({ profile, service: service.url })
const page = await client.page('index.html')
const login = loginPage(page)
await login.signIn(mobileOf(1001))
await login.agree()
await login.opens('/main/im')
await page.waitForFunction(() => document.querySelectorAll('.KW_IM-digest-item').length > 5)

/** The times from a click on a row of the list until the messages are painted, the shortest first. */
const switches = (rows: number) =>
  page.evaluate(async count => {
    const painted = async () => {
      await new Promise(requestAnimationFrame)
      await new Promise(done => setTimeout(done))
    }
    const times: number[] = []
    for (let turn = 0; turn < count; turn++) {
      const row = document.querySelectorAll<HTMLElement>('.KW_IM-digest-item')[turn % 5]!
      const before = document.querySelector('.messages')
      const begin = performance.now()
      row.click()
      do await painted()
      while (document.querySelector('.messages') === before || !document.querySelector('.messages li'))
      times.push(performance.now() - begin)
      await new Promise(done => setTimeout(done, 200))
    }
    return times.toSorted((one, other) => one - other)
  }, rows)

function reportSwitches(what: string, times: number[]) {
  report(`${what}, in the middle`, times[Math.floor(times.length / 2)]!, 100)
  report(`${what}, 99 of 100`, times[Math.ceil(times.length * 0.99) - 1]!, 150)
}
await switches(10)
reportSwitches('from one conversation to the next', await switches(100))
service.control.addRule({ path: '/*', delay: 2000, times: 10_000 })
reportSwitches('the same with a slow service', await switches(50))
service.control.clearRules()

await page.evaluate(() => void (location.hash = '#/main/im/long/groupchat/0'))
await page.waitForSelector('[data-id="long-10000"]')

/** Scrolls back for 1,000 frames, or to the first message, and counts the frames that waited for a second turn of the screen. */
const scrollBack = () =>
  page.evaluate(async () => {
    const frame = () => new Promise<number>(requestAnimationFrame)
    const list = document.querySelector('.message-scroll')!
    let [frames, slow] = [0, 0]
    for (let before = await frame(); frames < 1000; frames++) {
      if (document.querySelector('[data-id="long-1"]')) break
      list.scrollTop -= 200
      const now = await frame()
      if (now - before > 25) slow++
      before = now
    }
    return { frames, slow }
  })
const counts = [await scrollBack()]
while (counts.at(-1)!.frames) counts.push(await scrollBack())
const sum = (name: 'frames' | 'slow') => counts.reduce((total, count) => total + count[name], 0)
report('slow frames on the way back through 10,000 messages', (sum('slow') / sum('frames')) * 100, 1, '%')

await client.stop()
await service.stop()
remove()

/*
 * Drives a real client on a prepared profile through switching conversations, scrolling back
 * through the long one and typing at its end. Service, client and page are shared by all steps, so
 * each starts where the last one left the page. The times are taken in the page and held against a
 * bar in each report.
 */
import { startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { startClient } from '../e2e/client'
import { loginPage } from '../e2e/loginPage'
import { busyProfile, longLength } from './chat/profile'
import { scrollTo } from './chat/scrolling'
import { switches } from './chat/switching'
import { prepareFlood, typing } from './chat/typing'
import { report } from './report'

// A member with 2,000 conversations and 500,000 messages goes from one to the next, back through a long one, and
// writes in it.

const service = await startService()
/**
 * The folder must be filled before the client starts on it.
 */
const { profile, longId, remove } = await busyProfile(service)
// of the other conversations it knows nothing
const versions = '/sysadmin/rest/user/drumlet/zeq/1001/msghistory/chat/sessionVersion'
service.control.addRule({ path: versions, status: 503, times: 10_000 })
const client = await startClient({ profile, service: service.url, networkEnabled: false })
const page = await client.page('index.html')
const login = loginPage(page)
await login.signIn(mobileOf(1001))
await login.agree()
await login.opens('/main/im')
// More than five rows, because the switching below clicks on the first five in turn.
await page.waitForFunction(() => document.querySelectorAll('.KW_IM-digest-item').length > 5)
await page.evaluate(() => korvane.invoke('win-setBounds', { options: { width: 1280, height: 800 } }))

/** What so many of 100 stay within. */
const within = (share: number, times: number[]) =>
  times.toSorted((one, other) => one - other)[Math.ceil((times.length * share) / 100) - 1]!

/**
 * Of 100 times, the second value is the 99th in rising order, so one outlier is forgiven. Of 50 it
 * is the slowest, since 49.5 is rounded up.
 */
function reportSwitches(what: string, times: number[]) {
  report(`${what}, in the middle`, within(50, times), 100)
  report(`${what}, 99 of 100`, within(99, times), 150)
}
// A first round to warm up; its times are dropped.
await switches(page, 10)
reportSwitches('from one conversation to the next', await switches(page, 100))
// The bars stay at 100 and 150 ms, so a switch that waited 2 s for an answer would break them.
service.control.addRule({ path: '/*', delay: 2000, times: 10_000 })
reportSwitches('the same with a slow service', await switches(page, 50))
service.control.clearRules()

/**
 * The title shows that the right conversation is open, the first row that its messages are drawn.
 */
async function open(id: string) {
  await page.evaluate(hash => void (location.hash = hash), `#/main/im/${id}/groupchat/0`)
  await page.waitForSelector(`.chat-pane header ::-p-text(${id === longId ? '长谈' : id})`)
  await page.waitForSelector('.messages li')
}

await open(longId)
const { moving, standing, slow, stops, seconds } = await scrollTo(page, 'long-1', -200)
report('slow frames on the way back through 10,000 messages', (slow / moving) * 100, 1, '%')
console.log(
  `    ${Math.round(seconds)} s, ${moving} frames; ${stops} stops for a page, of ${standing} frames in all`,
)

// at the end, with as many rows as the list ever has
await open('group1')
// The way over group1 is needed: setting the hash to the value it already has would open nothing.
await open(longId)
await scrollTo(page, `long-${longLength - 150}`, -200)
await page.$eval('.message-scroll', list => (list.scrollTop = list.scrollHeight))
report('from a key to its character, 99 of 100', within(99, await typing(page, 200)), 50)

const count = 50_000
const flood = await prepareFlood(service, page, longId, count)
/**
 * Both start together: 110 keys at 45 ms each take about 5 s, so the typing falls into the flood.
 */
const [times, { sending, storing, lost }] = await Promise.all([typing(page, 110), flood()])
report('the same while 10,000 messages a second come in', within(99, times), 50)
report('storing 10,000 of these', (storing / count) * 10_000, 1000)
report('not stored', lost, 0, 'messages')
console.log(`    the service sent all 50,000 in ${(sending / 1000).toFixed(1)} s`)

// The client goes first, while its service still answers; its folder goes last, when nobody uses
// it.
await client.stop()
await service.stop()
remove()

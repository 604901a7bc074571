import { loginPage } from '../e2e/loginPage'
import { startClient } from '../e2e/client'
import { startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { filledProfile } from './filledProfile'
import { report } from './report'

// From the start of the client to the frame and the conversations of a member who stays signed in, and has many.

const service = await startService()
const { profile, remove } = await filledProfile()

async function open() {
  const begin = performance.now()
  const client = await startClient({ service: service.url, profile })
  const page = await client.page('index.html')
  return { client, page, took: () => performance.now() - begin }
}

const first = await open()
await first.page.locator('::-p-text(15天内自动登录)').click()
const login = loginPage(first.page)
await login.signIn(mobileOf(1001))
await login.agree()
await login.opens('/main/im')
await first.page.waitForSelector('.KW_IM-digest-item')
await first.client.stop()

const times: { frame: number; list: number; answer: number }[] = []
for (let turn = 0; turn < 5; turn++) {
  const { client, page, took } = await open()
  await page.waitForSelector('.app-top-nav')
  const frame = took()
  const row = await page.waitForSelector('.KW_IM-digest-item')
  const list = took()
  await row!.click()
  await page.waitForSelector('.KW_IM-digest-item.selected')
  times.push({ frame, list, answer: took() })
  await client.stop()
}
const middle = (name: keyof (typeof times)[0]) => times.map(time => time[name]).toSorted((a, b) => a - b)[2]!
report('warm start, to the frame', middle('frame'), 1000)
report('warm start, to the conversations', middle('list'), 1000)
report('warm start, to the answer of a click on one of them', middle('answer'), 1000)

/** What a start without the help of the service takes. */
async function alone(name: string) {
  const taken: number[] = []
  for (let turn = 0; turn < 3; turn++) {
    const { client, page, took } = await open()
    await page.waitForSelector('.KW_IM-digest-item')
    taken.push(took())
    await client.stop()
  }
  report(
    `warm start, to the conversations while the service is ${name}`,
    taken.toSorted((a, b) => a - b)[1]!,
    1000,
  )
}
service.control.addRule({ path: '/*', delay: 20_000, status: 503, times: 10_000 })
await alone('silent')
await service.stop()
await alone('gone')
remove()

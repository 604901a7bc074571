import { rmSync } from 'node:fs'
import { loginPage } from '../e2e/loginPage'
import { newProfile, startClient } from '../e2e/client'
import { startService } from '#service'
import { mobileOf } from '#service/company/seed'
import { report } from './report'

// From the start of the client to the frame and the conversations of a member who stays signed in.

const service = await startService()
const profile = newProfile()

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
await first.client.stop()

const times: { frame: number; page: number }[] = []
for (let turn = 0; turn < 5; turn++) {
  const { client, page, took } = await open()
  await page.waitForSelector('.app-top-nav')
  const frame = took()
  await page.waitForFunction(() => document.querySelector('.page-container')?.textContent.trim())
  times.push({ frame, page: took() })
  await client.stop()
}
const middle = (name: 'frame' | 'page') => times.map(time => time[name]).toSorted((a, b) => a - b)[2]!
report('warm start, to the frame', middle('frame'), 1000)
report('warm start, to the conversations', middle('page'), 1000)
await service.stop()
rmSync(profile, { recursive: true, force: true, maxRetries: 5 })

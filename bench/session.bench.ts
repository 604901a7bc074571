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

/** The middle one of three starts. */
async function measure(what: string, isThere: () => unknown) {
  const times: number[] = []
  for (let turn = 0; turn < 3; turn++) {
    const { client, page, took } = await open()
    await page.waitForFunction(isThere)
    times.push(took())
    await client.stop()
  }
  report(what, times.toSorted((a, b) => a - b)[1]!, 1000)
}

await measure('warm start, to the conversations', () =>
  document.querySelector('.page-container')?.textContent.trim(),
)
service.control.addRule({ path: '/*', delay: 20_000, status: 503, times: 10_000 })
await measure('warm start with a service that does not answer, to the frame', () =>
  document.querySelector('.app-summary .menu-item'),
)
await service.stop()
rmSync(profile, { recursive: true, force: true, maxRetries: 5 })

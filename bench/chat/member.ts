/*
 * Makes a busy client ready for a bench: it fills a profile, starts a service and a client on it,
 * signs in and gives the page a fixed size. The caller must call stop at the end, or both keep
 * running and the folder stays.
 */
import { startService } from '#service'
import { startClient } from '../../e2e/client'
import { loginPage } from '../../e2e/loginPage'
import { busyProfile } from './profile'

/** The client of a member with 2,000 conversations and 500,000 messages, signed in at a service of its own. */
export async function busyMember() {
  const service = await startService()
  const { profile, longId, remove } = await busyProfile(service)
  // of the other conversations it knows nothing
  const versions = '/sysadmin/rest/user/drumlet/zeq/1001/msghistory/chat/sessionVersion'
  service.control.addRule({ path: versions, status: 503, times: 10_000 })
  const client = await startClient({ profile, service: service.url })
  const page = await client.page('index.html')
  await loginPage(page).enter(1001)
  // The switching bench clicks on the first five rows, so these must be drawn.
  await page.waitForFunction(() => document.querySelectorAll('.KW_IM-digest-item').length > 5)
  await page.evaluate(() => korvane.invoke('win-setBounds', { options: { width: 1280, height: 800 } }))

  return {
    service,
    page,
    longId,
    // Comes back only when the title and a first message are drawn, so scrolling can begin at
    // once.
    async openLongConversation() {
      await page.evaluate(hash => void (location.hash = hash), `#/main/im/${longId}/groupchat/0`)
      await page.waitForSelector('.chat-pane header ::-p-text(长谈)')
      await page.waitForSelector('.messages li')
    },
    async stop() {
      await client.stop()
      await service.stop()
      remove()
    },
  }
}

/*
 * Offers newer versions to running clients and watches what they do with a damaged installer and
 * with a whole one. The service and the first client are set up once for both stories; the second
 * story starts a client of its own. What a client would have opened on the system is read from its
 * stage.
 */
import { rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
let zhang: ChatMember
/** In the user's folder. */
let opened = ''
// The version is published before the client starts. The publisher's file can only follow, as the
// client's start tells where its profile is.
beforeAll(async () => {
  service = await startService({ conversations: false })
  service.control.publish({ version: '9.0.0', delivery: 'damaged' })
  zhang = await startMember(service.url, 1001)
  writeFileSync(join(zhang.profile, 'publisher.json'), JSON.stringify(service.publisher))
})
// The question marks are for a setup that failed halfway, and `force` for an installer that is not
// there.
afterAll(async () => {
  rmSync(opened, { force: true })
  await zhang?.stop()
  await service?.stop()
})

it('brings a newer client, and installs it only when it is whole', async () => {
  const { page, press, stage } = zhang
  await page.waitForSelector('.fs-update-icon ::-p-text(Korvane V9.0.0 升级说明)')
  await press('立即安装并重启')
  await page.waitForSelector('::-p-text(安装失败，请稍后重试)')
  // The damaged file must not have been opened, whatever the page says.
  expect((await stage.look()).opened).toEqual([])

  service.control.publish({ version: '9.0.0' })
  await press('下载并安装')
  await press('立即安装并重启')
  // Undefined while nothing was opened, so `until` goes on asking. The path is kept outside the
  // story for the cleaning up.
  opened = await until('the installer', async () => (await stage.look()).opened[0])
  expect(opened).toContain('zeq_9.0.0_1.deb')
})

it('asks for an update that must be in a small window with a large page, where its button is in sight', async () => {
  service.control.publish({ version: '9.1.0', forced: true, delivery: 'damaged' })
  const li = await startMember(service.url, 2001)
  try {
    await li.page.evaluate(async () => {
      await korvane.invoke('win-setBounds', { options: { width: 800, height: 500 } })
      await korvane.invoke('browser.zoomFactor', null, { zoomFactor: 1.5 })
    })
    const button = await li.page.waitForSelector('[role=dialog] button ::-p-text(立即安装并重启)')
    await until('the button in sight', () =>
      button!.evaluate(element => {
        // At most 500 shows that the small window is in force; with the zoom of 1.5 about 333 are
        // left. Without this a button in the still large window would pass.
        const { top, bottom } = element.getBoundingClientRect()
        return top > 0 && bottom < innerHeight && innerHeight <= 500
      }),
    )
  } finally {
    // Only this story knows of the client, so it is stopped here even when a step fails.
    await li.stop()
  }
})

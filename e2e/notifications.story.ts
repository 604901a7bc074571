import { type Page } from 'puppeteer-core'
import { afterAll, beforeAll, expect, it } from 'vitest'
import { type Service, startService } from '#service'
import { type ChatMember, startMember } from './chatPage'

let service: Service
let zhang: ChatMember
beforeAll(async () => {
  service = await startService()
  zhang = await startMember(service.url, 1001)
})
afterAll(async () => {
  await zhang?.stop()
  await service?.stop()
})

const cards = (page: Page) => page.evaluate(() => document.body.innerText.trim().split(/\n+/))
const iconChanges = async () => (await zhang.stage.look()).tray?.iconChanges ?? 0
const isBlinking = async () => {
  const before = await iconChanges()
  await new Promise(done => setTimeout(done, 1800))
  return (await iconChanges()) > before
}

it('calls the user to a message while he works elsewhere, until he has read it', async () => {
  await zhang.page.evaluate(() => korvane.invoke('win-minimize'))
  service.control.message({ from: 2001, to: 1001, content: '发布说明好了' })
  service.control.message({ from: 1002, to: 1001, content: '一起吃饭吗' })
  const popUp = await zhang.window('notification.html')
  await expect.poll(() => cards(popUp)).toEqual(['李四', '发布说明好了'])
  expect(await isBlinking()).toBe(true)

  await popUp.evaluate(() => document.querySelector<HTMLElement>('.card')!.click())
  await zhang.hears('发布说明好了')
  await expect.poll(async () => (await cards(popUp))[1]).toBe('一起吃饭吗')
  await popUp.evaluate(() => document.querySelector<HTMLElement>('.card')!.click())
  await zhang.hears('一起吃饭吗')
  await expect.poll(isBlinking).toBe(false)
})

import { expect, it } from 'vitest'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001])

it('casts the screen to the receiver whose code is typed, until its window closes', async () => {
  // as an assistant's command does; this system has no entry for it
  await zhang.page.evaluate(async () => {
    const { userInfo } = await korvane.context.getContextData()
    await korvane.dataSync.sendToCast('dataSync.webPageInfo', { userInfo })
  })
  const cast = await zhang.window('screen-cast.html')
  const field = (await cast.waitForSelector('input.code'))!
  await field.type('1111')
  await field.press('Enter')
  await cast.waitForSelector('::-p-text(未找到匹配设备)')

  await field.click({ count: 3 })
  await field.type('68 87')
  await field.press('Enter')
  await cast.waitForSelector('::-p-text(退出投屏)')
  const receiver = await zhang.window('/cast-receivers/')
  await expect.poll(() => receiver.title()).toBe('天狼星会议室')

  // the receiver's window has taken the focus: a small box is left
  await (await cast.waitForSelector('.cast-box'))!.click()
  await (await cast.waitForSelector('button::-p-text(退出投屏)'))!.click()
  await cast.waitForSelector('button::-p-text(开始投屏)')
  await expect.poll(() => receiver.isClosed()).toBe(true)
})

it('casts to a room of the meeting provider by its letters, and can do so again after that', async () => {
  const cast = await zhang.window('screen-cast.html')
  const field = (await cast.waitForSelector('input.code[placeholder*=Rooms]'))!
  for (const _time of ['first', 'second']) {
    await field.click({ count: 3 })
    await field.type('xinghe')
    for (let press = 0; press < 3; press++) await field.press('Enter')
    const room = await zhang.window('/meeting-sdk/seats/')
    await room.waitForSelector('::-p-text(天狼星会议室)')
    await room.locator('button.leave').click()
    await cast.waitForSelector('button:not(:disabled)::-p-text(开始投屏)')
    await expect.poll(() => room.isClosed()).toBe(true)
  }
  const casts = service.control.requests().filter(({ path }) => path.endsWith('/StartScreenCast'))
  expect(casts).toHaveLength(2)
})

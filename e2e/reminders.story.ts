import { expect, it } from 'vitest'
import { TestDevice } from '#service/testing/imClient'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001])

const card = (text: string) => zhang.page.waitForSelector(`.reminder ::-p-text(${text})`)
/** A card that is still on its way in cannot be clicked. */
const press = async (text: string) =>
  (await zhang.page.waitForSelector(`.reminder:not(.card-enter-active) ::-p-text(${text})`))!.click()
const titles = () => zhang.page.$$eval('.reminder h3', found => found.map(title => title.textContent))

const text = (defaultText: string) => ({ defaultText })
const button = (name: string, operationType: string) => ({
  text: text(name),
  actions: [{ type: 'custom', data: { operationType, sid: 's1', scheduleIds: ['s1'], businessIds: ['b1'] } }],
})

it('reminds of urgent messages and invitations until they are dealt with', async () => {
  await zhang.open('赵六')
  const { id: packetId } = service.control.message({ from: 2001, to: 1001, content: '合同今天要签 & 寄出' })
  const li = await TestDevice.connect(service, 2001)
  await li.rest('POST', 'ding/userChat/message', { chatId: '1001.zeq.drumlet', packetId })
  li.close()
  await card('李四: 合同今天要签 & 寄出')

  const dialog = {
    dialogId: 7,
    titleZone: { text: text('日程邀请') },
    contentZones: [{ title: { text: text('复盘会') }, body: [] }],
    bottomZone: { buttons: [button('拒绝', 'rejectSchedule'), button('接受', 'allowSchedule')] },
  }
  const attributes = { noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE', dialogs: [dialog] }
  service.control.push({ member: 1001, category: 'KorvaneNotice', attributes })
  await card('复盘会')
  expect(await titles()).toEqual(['消息加急', '日程邀请'])

  // whoever is about to refuse may think again
  await press('拒绝')
  await (await zhang.page.waitForSelector('.reason ::-p-text(取消)'))!.click()
  await press('接受')
  await expect.poll(titles).toEqual(['消息加急'])

  await press('立即查看')
  await zhang.page.waitForSelector('.chat-pane header ::-p-text(李四)')
  await zhang.hears('合同今天要签')
  await expect.poll(titles).toEqual([])
})

/*
 * Lets two clients call each other and meet in a separate window, then drives the plugin of a
 * second provider directly, without a client. In the first test the calls follow one another: one
 * is taken and ended, the next is declined with a ready-made reply. What a member sees is read
 * from his meeting window, his chat and the pop-up.
 */
import { expect, it } from 'vitest'
import { join } from 'node:path'
import { until } from '#common/testing/until'
import { startPlugin } from '#main/plugins/pluginProcess'
import type { ChatMember } from './chatPage'
import { startCompany } from './company'
import { openNotice } from './noticePage'

const [service, zhang, li] = await startCompany([1001, 2001])

const press = async ({ page }: Pick<ChatMember, 'page'>, selector: string) =>
  (await page.waitForSelector(selector))!.click()

/** What the member's meeting shows. */
async function roomOf(member: ChatMember, ...people: string[]) {
  const page = await member.window('meeting-sdk/seats')
  const names = () => page.$$eval('li', found => found.map(entry => entry.textContent))
  // Polled until the names match exactly and in this order, since the list and the note behind a
  // name, such as 呼叫中…, change while a call goes on.
  await expect.poll(names).toEqual(people)
  return { page }
}

const isMeeting = async ({ page }: ChatMember) => {
  const state = await page.evaluate(() => korvane.invoke('inZhumuOrTencent-meeting'))
  // An answer without tencentCode counts as no meeting.
  return 'tencentCode' in state && state.tencentCode === 1
}

async function call() {
  await press(zhang, '[aria-label="视频会议"]')
  await zhang.press('发起会议')
  await li.page.waitForSelector('.meeting-call ::-p-text(张三)')
}

it('brings two members together, and tells why one does not come', async () => {
  await zhang.open('李四')
  await call()
  await roomOf(zhang, '张三', '李四，呼叫中…')
  await press(li, '[aria-label="接听"]')
  const room = await roomOf(li, '张三', '李四')
  await roomOf(zhang, '张三', '李四')
  await press(room, '.leave')
  await openNotice(await zhang.window('notification.html'), '李四已离开，会议已结束')
  await expect.poll(() => isMeeting(zhang)).toBe(false)
  await expect.poll(() => isMeeting(li)).toBe(false)
  // The window goes in its own time after the state has changed, so it is waited for separately.
  await until('the window of the meeting to go', () => !zhang.hasWindow('meeting-sdk/seats'))

  await li.open('张三')
  // Begun before the call and finished after it: 我先 and 写完 must arrive as one message, 我先写完.
  await li.write('我先')
  await call()
  await press(li, '.meeting-call [aria-label="拒绝"]')
  await press(li, '.meeting-call .reply')
  await press(li, '.meeting-call ::-p-text(正在开会，稍后联系你。)')
  await zhang.hears('正在开会，稍后联系你。')
  // the buttons took him out of no sentence
  await li.send('写完')
  await zhang.hears('我先写完')
  await press(await roomOf(zhang, '张三'), '.leave')
})

it('meets at the second provider, too, where its program exists', async () => {
  // These are built files under dist, so a build has to come before this test.
  const built = (name: string) => join(import.meta.dirname, '../dist/main', `${name}.js`)
  const heard: unknown[] = []
  const plugin = startPlugin({
    program: built('plugin'),
    file: built('zhumuMeeting'),
    env: { ...process.env, KORVANE_STAND_INS: service.settings.standIns },
    onHeard: result => void heard.push(result),
    onEnd: how => void heard.push(how),
  })
  const start = (meetingNum: number) =>
    plugin.callWithListener('initAndStart', { userZAK: service.control.tokens(1001).imToken, meetingNum })
  // Number 1 leaves the status at 0, the long number brings it to 3, and closing takes it back to
  // 0.
  await start(1)
  expect(await plugin.call('getMeetingStatus')).toBe(0)
  await start(4_829_131_001)
  expect(await plugin.call('getMeetingStatus')).toBe(3)
  await plugin.call('closeMeeting')
  expect(await plugin.call('getMeetingStatus')).toBe(0)
  // Ends are collected in the same list, so a plugin that had stopped by itself would show here as
  // one more entry.
  expect(heard).toEqual([
    { type: 'SDKError', code: 1 },
    { type: 'AuthResult', code: 0 },
  ])
  await expect(plugin.call('unheardOf')).rejects.toThrow('unheardOf')
  plugin.stop()
})

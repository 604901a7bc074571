import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001])

const calendar = () =>
  until('the calendar', async () => {
    const target = zhang.page
      .browser()
      .targets()
      .find(found => found.url().includes('/schedule/index.html'))
    return target?.asPage()
  })
const asked = async () => {
  const page = await calendar()
  const lines = await page.$$eval('li', found => found.map(line => line.textContent ?? '')).catch(() => [])
  return lines.filter(line => !line.startsWith('refreshCalendar'))
}

const text = (defaultText: string) => ({ defaultText })
function invite(sid: string) {
  const data = { operationType: 'openScheduleDetailPage', sid, startTime: 1_800_000_000 }
  const dialog = {
    dialogId: Number(sid.slice(1)),
    titleZone: { text: text('日程邀请') },
    contentZones: [{ title: { text: text('复盘会') }, body: [] }],
    bottomZone: { buttons: [{ text: text('查看详情'), actions: [{ type: 'custom', data }] }] },
  }
  const attributes = { noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE', dialogs: [dialog] }
  service.control.push({ member: 1001, category: 'KorvaneNotice', attributes })
}
async function look() {
  await (await zhang.page.waitForSelector('.reminder:not(.card-enter-active) ::-p-text(查看详情)'))!.click()
  await zhang.page.waitForFunction(() => !document.querySelector('.reminder'))
}
const detail = (id: string) => `showScheduleDetail {"curDate":1800000000,"id":"${id}"}`

it('leads from an invitation to the calendar, and begins a new appointment there', async () => {
  await zhang.open('李四')
  invite('s1')
  await look()
  await expect.poll(asked).toEqual([detail('s1')])

  invite('s2')
  await look()
  await expect.poll(asked).toEqual([detail('s1'), detail('s2')])

  await zhang.page.evaluate(() => void (location.hash = '/main/schedule?isBuildSchedule=true'))
  await expect.poll(asked).toEqual([detail('s1'), detail('s2'), 'BUILD_SCHEDULE {}'])
})

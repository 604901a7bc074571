import { expect, it } from 'vitest'
import { until } from '#common/testing/until'
import { TestClient } from '#service/testing/client'
import { TestDevice } from '#service/testing/imClient'
import { startCompany } from './company'

const [service, zhang] = await startCompany([1001])
const li = new TestClient(service)
li.cookie = `a00=${service.control.tokens(2001).accessToken}`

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
  const phone = await TestDevice.connect(service, 2001)
  await phone.rest('POST', 'ding/userChat/message', { chatId: '1001.zeq.drumlet', packetId })
  phone.close()
  await card('李四: 合同今天要签 & 寄出')

  const dialog = {
    dialogId: 7,
    titleZone: { text: text('日程邀请') },
    contentZones: [
      {
        title: { text: text('复盘会') },
        body: ['今天 15:00', '三楼会议室', '李四'].map(line => ({ text: text(line) })),
      },
    ],
    bottomZone: { buttons: [button('拒绝', 'rejectSchedule'), button('接受', 'allowSchedule')] },
  }
  const attributes = { noticeType: 'ZEQ_SCHEDULE_INVITE_NOTICE', dialogs: [dialog] }
  service.control.push({ member: 1001, category: 'KorvaneNotice', attributes })
  await card('复盘会')
  // who asks stands last
  await zhang.page.waitForFunction(() => {
    const last = [...document.querySelectorAll('.reminder .line p')].at(-1)
    const { left, top, height } = last!.getBoundingClientRect()
    return last!.textContent === '李四' && document.elementFromPoint(left + 2, top + height / 2) === last
  })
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

const calendar = () =>
  until('the calendar', async () => {
    const target = zhang.page
      .browser()
      .targets()
      .find(found => found.url().includes('/schedule/index.html'))
    return target?.asPage()
  })
/** What stands before the week: an appointment, or its form. */
const front = async () => {
  const page = await calendar()
  const read = (dialogs: Element[]) => dialogs.map(dialog => dialog.querySelector('h1')?.textContent)
  return page.$$eval('dialog', read).catch(() => [])
}

const pages = '/sorrel-ec-schedule/zul-wh/schedule'
const tomorrow = new Date().setHours(24 + 3, 0, 0, 0) / 1000

async function invite(title: string) {
  const times = { startTime: tomorrow, endTime: tomorrow + 1800 }
  const { data } = await li.request('POST', `${pages}/save`, { title, members: [1001], ...times })
  return (data as { id: string }).id
}
async function look() {
  await (await zhang.page.waitForSelector('.reminder:not(.card-enter-active) ::-p-text(查看详情)'))!.click()
  await zhang.page.waitForFunction(() => !document.querySelector('.reminder'))
}

/** Keys go where the focus is. */
async function escape() {
  const page = await calendar()
  await page.waitForFunction(() => document.hasFocus())
  await page.keyboard.press('Escape')
  await expect.poll(front).toEqual([])
}

it('leads from an invitation or a reminder to the calendar, and begins a new appointment there', async () => {
  await zhang.open('李四')
  const id = await invite('复盘 <b>会</b>')
  await look()
  await expect.poll(front).toEqual(['复盘 <b>会</b>'])
  await (await calendar()).locator('dialog .theme-btn').click()
  const answers = async () => {
    const { data } = await li.request('GET', `${pages}/appointment?id=${id}`)
    return (data as { people: { name: string; answer: number }[] }).people.map(({ answer }) => answer)
  }
  await expect.poll(answers).toEqual([1, 1])

  await invite('走查')
  await look()
  await expect.poll(front).toEqual(['走查'])
  await escape()

  // what the sample company has planned for now comes first
  service.remind()
  const reminders = service.control
    .frames(1001)
    .filter(({ body }) => JSON.stringify(body ?? '').includes('agenda_alert'))
  for (let left = reminders.length; left; left--) {
    await expect.poll(titles).toHaveLength(left)
    await press('我知道了')
  }
  await expect.poll(titles).toEqual([])
  const own = new TestClient(service)
  const { accessToken } = service.control.tokens(1001)
  own.cookie = `a00=${accessToken}`
  // what was pressed away waits nowhere else to be read
  const notices = '/ombra-apcom-messagecenter/client/mobile/notify/NOTIFY/PC/query?readStatus=UNREAD'
  const unread = () => own.request('GET', `${notices}&accessToken=${accessToken}`).then(JSON.stringify)
  await expect.poll(unread).not.toContain('日程提醒')
  const soon = Math.ceil(Date.now() / 1000) + 600
  const times = { startTime: soon, endTime: soon + 1800 }
  await own.request('POST', `${pages}/save`, { title: '马上开始', ...times })
  service.remind()
  await expect.poll(titles).toEqual(['日程提醒'])
  await look()
  await expect.poll(front).toEqual(['马上开始'])
  await escape()

  await zhang.page.evaluate(() => void (location.hash = '/main/schedule?isBuildSchedule=true'))
  await expect.poll(front).toEqual(['新建日程'])
})

it('shows what was just planned, also late in the evening', async () => {
  const page = await calendar()
  await page.$eval('dialog [name=title]', field => void Object.assign(field, { value: '夜里发布' }))
  await page.select('dialog [name=start]', '22:00')
  await page.select('dialog [name=end]', '23:00')
  await page.locator('dialog .theme-btn').click()
  await page.waitForFunction(() => {
    const made = [...document.querySelectorAll('.entry')].find(entry =>
      entry.textContent.includes('夜里发布'),
    )
    return made && made.getBoundingClientRect().bottom < innerHeight
  })
})

it('ends the repetition of a weekly appointment for all dates, not by one of them', async () => {
  const startTime = new Date().setHours(3, 0, 0, 0) / 1000
  const own = new TestClient(service)
  own.cookie = `a00=${service.control.tokens(1001).accessToken}`
  const times = { startTime, endTime: startTime + 3600 }
  await own.request('POST', `${pages}/save`, { title: '周例会', weekly: true, ...times })
  const page = await calendar()
  await page.locator('.entry ::-p-text(周例会)').click()
  await page.locator('dialog ::-p-text(编辑)').click()
  await page.waitForSelector('dialog [name=weekly]:disabled:checked')
  await page.select('dialog [name=isOnce]', '')
  await page.waitForSelector('dialog [name=weekly]:enabled')
  await escape()
})

it('keeps what was typed for a new appointment, at the time that was pressed last', async () => {
  const page = await calendar()
  /** Presses a free place of the week at that hour. */
  const press = (weekday: number, hour: number) =>
    page.$$eval(
      '.day',
      (days, day, at) => {
        const { left, top, height } = days[day]!.getBoundingClientRect()
        const place = { clientX: left + 1, clientY: top + (height / 24) * at + 1 }
        days[day]!.dispatchEvent(new MouseEvent('click', place))
      },
      weekday,
      hour,
    )
  const typed = () =>
    page.$$eval('dialog :is([name=title], [name=date], [name=start])', fields =>
      fields.map(field => (field as HTMLInputElement).value),
    )
  await press(1, 3)
  const [, tuesday] = await typed()
  await page.type('dialog [name=title]', '夜班交接')
  await page.keyboard.press('Escape')
  await press(4, 5)
  const friday = new Date(`${tuesday}T12:00`)
  friday.setDate(friday.getDate() + 3)
  expect(await typed()).toEqual(['夜班交接', friday.toISOString().slice(0, 10), '05:00'])
})

it('closes by Escape what the workbench has opened', async () => {
  const startTime = Math.floor(Date.now() / 1000)
  await li.request('POST', `${pages}/save`, {
    title: '临时碰头',
    members: [1001],
    startTime,
    endTime: startTime + 1800,
  })
  await zhang.page.evaluate(() => void (location.hash = '/main/webSide'))
  const workbench = await until('the workbench', async () => {
    const targets = zhang.page.browser().targets()
    return targets.find(found => found.url().includes('from=PCClient'))?.asPage()
  })
  await workbench.locator('::-p-text(临时碰头)').click()
  await expect.poll(front).toEqual(['临时碰头'])
  await escape()
})

it('shows a month, whose days open by a press and begin an appointment by two', async () => {
  const page = await calendar()
  await page.locator('#view-month').click()
  await page.locator('.today .more, .today .entry').wait()
  const tenth = async (count: number) => (await page.$$('.cell:not(.other) > .number'))[9]!.click({ count })
  await tenth(2)
  await expect.poll(front).toEqual(['新建日程'])
  expect(await page.$eval('dialog [name=date]', field => (field as HTMLInputElement).value)).toMatch(/-10$/)
  await page.keyboard.press('Escape')
  await tenth(1)
  await page.waitForFunction(() => document.querySelectorAll('.day').length === 1)
  expect(await page.$eval('h1', title => title.textContent)).toContain('月10日')
  // a day that was opened is no choice for the next visit
  await page.evaluate(() => location.reload())
  await page.waitForSelector('.cell')
})

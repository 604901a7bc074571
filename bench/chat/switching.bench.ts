import { setTimeout as sleep } from 'node:timers/promises'
import type { Page } from 'puppeteer-core'
import { report, within } from '../report'
import { busyMember } from './member'

// A busy member goes from one conversation to the next.

/** The times from a click on a tab above the conversations until its list is painted. */
const tabSwitches = (page: Page, count: number) =>
  page.evaluate(async turns => {
    const list = () => document.querySelector('.column .list > *')
    const times: number[] = []
    for (let turn = 0; turn < turns; turn++) {
      const tabs = document.querySelectorAll<HTMLElement>('.strip [role=tab]')
      const before = list()
      const begin = performance.now()
      tabs[(turn + 1) % tabs.length]!.click()
      do {
        await new Promise(requestAnimationFrame)
        await new Promise(done => setTimeout(done))
      } while (list() === before || !list()?.childElementCount)
      times.push(performance.now() - begin)
      await new Promise(done => setTimeout(done, 200))
    }
    return times
  }, count)

/** The times from a click on a row of the list until the messages are painted. */
const switches = (page: Page, rows: number) =>
  page.evaluate(async count => {
    const painted = async () => {
      await new Promise(requestAnimationFrame)
      await new Promise(done => setTimeout(done))
    }
    const times: number[] = []
    for (let turn = 0; turn < count; turn++) {
      const row = document.querySelectorAll<HTMLElement>('.KW_IM-digest-item')[turn % 5]!
      const before = document.querySelector('.messages')
      const begin = performance.now()
      row.click()
      do await painted()
      while (document.querySelector('.messages') === before || !document.querySelector('.messages li'))
      times.push(performance.now() - begin)
      await new Promise(done => setTimeout(done, 200))
    }
    return times
  }, rows)

function reportSwitches(what: string, times: number[]) {
  report(`${what}, in the middle`, within(50, times), 100)
  report(`${what}, 99 of 100`, within(99, times), 150)
}

const { service, page, stop } = await busyMember()
await switches(page, 10)
reportSwitches('from one conversation to the next', await switches(page, 100))
await tabSwitches(page, 10)
reportSwitches('from one tab to the next', await tabSwitches(page, 50))
await page.click('.strip [role=tab]')
service.control.addRule({ path: '/*', delay: 2000, times: 10_000 })
reportSwitches('the same with a slow service', await switches(page, 50))
// what it has put off, the service still answers
service.control.clearRules()
await sleep(2000)
await stop()

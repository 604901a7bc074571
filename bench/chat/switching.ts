/*
 * Clicks on the first five conversations in turn and measures inside the page, so the driver's own
 * delay stays out.
 */
import type { Page } from 'puppeteer-core'

/** The times from a click on a row of the list until the messages are painted. */
export const switches = (page: Page, rows: number) =>
  page.evaluate(async count => {
    const painted = async () => {
      await new Promise(requestAnimationFrame)
      // The frame callback runs before painting; the timer after it lets the frame be painted
      // first.
      await new Promise(done => setTimeout(done))
    }
    const times: number[] = []
    for (let turn = 0; turn < count; turn++) {
      const row = document.querySelectorAll<HTMLElement>('.KW_IM-digest-item')[turn % 5]!
      // A new list is another element, so the old one, still standing, does not end the wait.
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

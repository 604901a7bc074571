import type { Page } from 'puppeteer-core'
import { until } from '#common/testing/until'

/** In the page: once for each document, which has to show rows. */
function take() {
  if ('isTaken' in globalThis || !document.querySelector('.row')) return false
  return Boolean(Object.assign(globalThis, { isTaken: true }))
}

/** The member picker's page in its web view. The one before it may still be there: beneath it, or about to leave. */
export const findPicker = (client: Page) =>
  until('the member picker', async () => {
    for (const target of client.browser().targets()) {
      if (!/select-member|localhost:9/.test(target.url())) continue
      const page = await target.asPage()
      if (await page.evaluate(take).catch(() => false)) return page
    }
    return undefined
  })

/** The client asks once more before it sends something to those who were picked. */
export const confirmPicked = (client: Page) =>
  client.waitForFunction(() => {
    const isAsked = (button: HTMLButtonElement) =>
      button.checkVisibility() && !button.disabled && button.innerText.trim() === '确定'
    const button = [...document.querySelectorAll('button')].find(isAsked)
    button?.click()
    return Boolean(button)
  })

/** Once the rows stand still: a search moves them. */
export const pick = (picker: Page, name: string) => picker.locator(`.rows .name ::-p-text(${name})`).click()

import { type Page } from 'puppeteer-core'
import { until } from '#common/testing/until'

/** The member picker's page in its web view, once it shows rows. A second one lies over the first. */
export const findPicker = (client: Page, below?: Page) =>
  until('the member picker', async () => {
    const targets = client.browser().targets()
    const found = targets.filter(target => /select-member|localhost:9/.test(target.url()))
    const pages = await Promise.all(found.map(target => target.asPage()))
    const page = pages.find(one => one !== below)
    return (await page?.$('.row').catch(() => null)) && page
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

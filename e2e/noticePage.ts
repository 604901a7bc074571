import type { Page } from 'puppeteer-core'
import { until } from '#common/testing/until'

/** Opens a notice as soon as its pop-up takes clicks: it stays for a few seconds. */
export async function openNotice(popUp: Page, message: string) {
  const press = () =>
    popUp.evaluate(text => {
      const card = document.querySelector<HTMLElement>('.card')
      const isShown = Boolean(card?.innerText.includes(text))
      if (isShown) card!.click()
      return isShown
    }, message)
  await until(`the notice of “${message}”`, press)
  await until('it to open', async () => !(await press()))
}

import type { Page } from 'puppeteer-core'
import { until } from '#common/testing/until'

/** Clicks a notice as soon as its pop-up shows it: it stays for a few seconds. */
export const openNotice = (popUp: Page, message: string) =>
  until(`the notice of “${message}”`, () =>
    popUp.evaluate(text => {
      const card = document.querySelector<HTMLElement>('.card')
      if (!card?.innerText.includes(text)) return false
      card.click()
      return true
    }, message),
  )

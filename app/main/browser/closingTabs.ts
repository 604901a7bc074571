import { isTabView, viewsOf } from '#main/browser/tabs'
import { askToLeave } from '#main/windows/askToLeave'
import type { BrelView, BrelWindow, Shell } from '#main/types'
import type { Page } from '#runtime/types'

/** A page that does not answer keeps nobody. */
const patience = 1000

/** The browser asks a page before it is loaded anew, and not when its view closes. */
const asksToStay = `(() => {
  if (!navigator.userActivation.hasBeenActive) return false
  const event = document.createEvent('BeforeUnloadEvent')
  event.initEvent('beforeunload', false, true)
  dispatchEvent(event)
  return event.defaultPrevented || Boolean(event.returnValue)
})()`

const ask = async (page: Page) => (await page.evaluate<boolean>(asksToStay)) === true
const holdsWork = (page: Page) =>
  Promise.race([
    ask(page).catch(() => false),
    new Promise<false>(done => void setTimeout(done, patience, false).unref()),
  ])

/** Whether tabs may be closed, with what their pages hold. One question at a time is open for each of them. */
export function closingTabs(shell: Shell) {
  const questions = new Map<BrelView, Promise<boolean>>()

  async function judge(tab: BrelView) {
    const { webContents: page } = tab
    if (page.closed || page.crashed || !(await holdsWork(page))) return true
    return askToLeave(shell, tab.owner, page.title)
  }

  function mayClose(tab: BrelView) {
    const known = questions.get(tab)
    if (known) return known
    const question = judge(tab).finally(() => questions.delete(tab))
    questions.set(tab, question)
    return question
  }

  return {
    mayClose,
    /** Asks for one after the other, until the user keeps one. */
    async mayCloseAll(window: BrelWindow) {
      for (const tab of viewsOf(shell, window)) if (isTabView(tab) && !(await mayClose(tab))) return false
      return true
    },
  }
}
export type ClosingTabs = ReturnType<typeof closingTabs>

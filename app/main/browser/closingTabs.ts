import { isTabView, viewsOf } from '#main/browser/tabs'
import { askToLeave } from '#main/windows/askToLeave'
import { saysYes } from '#main/windows/saysYes'
import type { BrelView, BrelWindow, Shell } from '#main/types'

/** The browser asks a page before it is loaded anew, and not when its view closes. */
const asksToStay = `(() => {
  if (!navigator.userActivation.hasBeenActive) return false
  const event = document.createEvent('BeforeUnloadEvent')
  event.initEvent('beforeunload', false, true)
  dispatchEvent(event)
  return event.defaultPrevented || Boolean(event.returnValue)
})()`

/** Whether tabs may be closed, with what their pages hold. One question at a time is open for each of them. */
export function closingTabs(shell: Shell) {
  const questions = new Map<BrelView, Promise<boolean>>()

  async function judge(tab: BrelView) {
    const { webContents: page } = tab
    // one that waits for the next site is silent, too: that it may be left has been settled then
    const whenLate = !page.loading
    if (page.closed || page.crashed || !(await saysYes(page, asksToStay, whenLate))) return true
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

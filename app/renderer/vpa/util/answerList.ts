/** The page's own elements, by the names that downloaded cards know. */
export const rootId = '__vpa-root'
export const mainListId = '__vpa-main-list'
export const mainPlaceholderId = '__vpa-main-placeholder'

const mainList = () => document.getElementById(mainListId)

/** Shows the end of the conversation, after `delay` ms. */
export function scrollToBottom(delay?: number, behavior: ScrollBehavior = 'smooth') {
  const scroll = () => mainList()?.scrollTo({ top: mainList()?.scrollHeight, behavior })
  if (delay === undefined) scroll()
  else setTimeout(scroll, delay)
}

/** Whoever looks at the last answer still does when something above it has grown. */
export function keepEnd(change: () => void) {
  const list = mainList()
  const isAtEnd = list && list.scrollTop + list.clientHeight >= list.scrollHeight - 1
  change()
  if (isAtEnd) scrollToBottom(0, 'instant')
}

/** What stood open in earlier cards is settled as soon as the user asks something new. */
export function disableOldButtons() {
  const buttons = mainList()?.querySelectorAll('[vpafeildId="vpa-card-history-disabled-btn"]:not([disabled])')
  buttons?.forEach(button => button.setAttribute('disabled', ''))
}

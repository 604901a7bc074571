import { pageActions } from '#common/pageActions'

/** Whatever names no web address becomes one, so that nothing else of this computer is started. */
export function openWebAddress(address: string): void {
  const given = address.trim()
  const url = /^(?:https?|mailto):/i.test(given) ? given : `http://${given.replace(/^\/\//, '')}`
  if (given) void pageActions.openLink({ url, safeCheck: true }).catch(() => {})
}

/** Where a click inside of markup leads. The links there have no address of their own that the browser would follow. */
export function clickedLink(event: Event): string | undefined {
  const link = event.target instanceof Element && event.target.closest<HTMLElement>('[data-href]')
  if (!link) return
  event.preventDefault()
  return link.dataset.href
}

/** Answers such a click. */
export function openClickedLink(event: Event): void {
  const address = clickedLink(event)
  if (!address) return
  event.stopPropagation()
  openWebAddress(address)
}

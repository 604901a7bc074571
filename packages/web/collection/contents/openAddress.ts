import { pageActions } from '#common/pageActions'

/** Whatever names no web address becomes one, so that nothing else of this computer is started. */
export function openAddress(address: string): void {
  const given = address.trim()
  const url = /^https?:/i.test(given) ? given : `http://${given.replace(/^\/\//, '')}`
  if (given) void pageActions.openLink({ url, safeCheck: true }).catch(() => {})
}

/** Answers a click on a link inside of a text. */
export function openClickedLink(event: MouseEvent): void {
  const link = event.target instanceof Element && event.target.closest<HTMLElement>('[data-href]')
  if (!link) return
  event.preventDefault()
  event.stopPropagation()
  openAddress(link.dataset.href ?? '')
}

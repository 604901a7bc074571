import type { Port } from '#runtime/inPage/port'

/**
 * Own pages stay where they are. Another address goes to the shell, which decides where it is shown; a link to one of the
 * client's own pages would only put that in the place of this one.
 */
export function stayAtHome(port: Port) {
  // What the page itself has made may be saved. The scheme of own pages has no origin for the URL class.
  const homes = [location.href.split('/').slice(0, 3).join('/'), 'blob:', 'data:']
  navigation.addEventListener('navigate', event => {
    const { destination, downloadRequest, cancelable, userInitiated } = event
    if (!cancelable || destination.sameDocument) return
    const isOwn = homes.some(home => destination.url.startsWith(home))
    if (isOwn && (downloadRequest !== null || !userInitiated)) return
    event.preventDefault()
    if (isOwn) return
    port.send(downloadRequest === null ? 'runtime:leave' : 'runtime:download', destination.url)
  })
}

/**
 * Lets the shell stop a window from closing: the browser then asks whether the page may be left, and the shell
 * answers. Going on to another document is no closing.
 */
export function askBeforeClosing(port: Port) {
  let lastDeparture = -Infinity
  const depart = () => void (lastDeparture = performance.now())
  // What the shell loads comes without a word to the page.
  port.offer({ depart })
  navigation.addEventListener('navigate', ({ destination, downloadRequest, defaultPrevented }) => {
    if (!destination.sameDocument && downloadRequest === null && !defaultPrevented) depart()
  })
  addEventListener('beforeunload', event => {
    if (performance.now() - lastDeparture > 2000) event.preventDefault()
  })
}

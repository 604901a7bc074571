import type { Port } from '#runtime/page/port'

/** Own pages stay own pages: another address goes to the shell, which decides where it is shown. */
export function stayAtHome(port: Port) {
  // What the page itself has made may be saved. The scheme of own pages has no origin for the URL class.
  const homes = [location.href.split('/').slice(0, 3).join('/'), 'blob:', 'data:']
  navigation.addEventListener('navigate', event => {
    const { destination, downloadRequest, cancelable } = event
    if (!cancelable || homes.some(home => destination.url.startsWith(home))) return
    event.preventDefault()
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

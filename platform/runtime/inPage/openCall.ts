import type { PageWindows } from '#constant/pageRuntime'
import type { OtherWindows } from '#runtime/inPage/otherWindows'
import { createWrittenWindow } from '#runtime/inPage/writtenWindow'

/** What is done through its answer counts for the click of now, though it comes later. */
export type KeepClick = () => (go: () => void) => void

/** A page may give the address of its own making back as soon as the window is asked for. The window comes later. */
const untilLoaded = 60_000

/** Milliseconds. Who presses twice gets one window, and the page has to know that one. */
const doubleClick = 500

function keepAddresses() {
  const shown = new Set<string>()
  const revoke = URL.revokeObjectURL.bind(URL)
  URL.revokeObjectURL = address =>
    void (shown.delete(address) ? setTimeout(() => revoke(address), untilLoaded) : revoke(address))
  return (address: string) => void (address.startsWith('blob:') && shown.add(address))
}

/** Also one beside the frame whose code asks, as menus lead the page beside them. */
function frameNamed(name: string, around: Window): Window | undefined {
  for (let at = 0; at < around.length; at++) {
    const frame = around[at]!
    try {
      if (frame.name === name) return frame
    } catch {
      // of another site
    }
    const inner = frameNamed(name, frame)
    if (inner) return inner
  }
}

/** What is there already: the page itself, the one around it, or a frame in it. */
function placeNamed(name = '') {
  if (name === '_self') return window
  if (name === '_parent') return parent
  if (name === '_top') return top
  if (!name || name === '_blank') return undefined
  const own = [...document.querySelectorAll('iframe')].find(frame => frame.name === name)
  return own?.contentWindow ?? frameNamed(name, top ?? window)
}

/**
 * In place of the page's own call. Pages expect a window back, and write into it or lead it on. All frames of a page
 * know its windows by the same names.
 */
export function createOpenCall(
  open: PageWindows['open'],
  keepClick: KeepClick,
  others?: OtherWindows,
  named = new Map<string, ReturnType<typeof createWrittenWindow>>(),
): typeof window.open {
  const keep = keepAddresses()
  let last: { asked: string; time: number; opened: ReturnType<typeof createWrittenWindow> } | undefined

  return (url = '', target, features = '') => {
    // pages also give numbers
    const name = target === undefined ? undefined : String(target)
    const address = url ? new URL(url, document.baseURI).href : 'about:blank'
    const place = placeNamed(name)
    if (place) {
      if (url) place.location.href = address
      return place
    }
    const ask = (given: string) => {
      keep(given)
      return open(given, name, features)
    }
    if (/\bno(opener|referrer)\b/.test(features)) {
      ask(address)
      return null
    }
    const isNamed = name && !name.startsWith('_')
    const wish = { asked: `${address} ${features}`, time: performance.now() }
    const isAgain = last?.asked === wish.asked && wish.time - last.time < doubleClick
    if (isAgain && url && !isNamed && !last!.opened.view.closed) return last!.opened.view
    const known = isNamed ? named.get(name) : undefined
    const opened = known && !known.view.closed ? known : createWrittenWindow(ask, keepClick(), others)
    if (name) named.set(name, opened)
    last = { ...wish, opened }
    // an empty one opens with what it gets
    if (!address.startsWith('about:blank')) opened.show(address)
    if (opened === known) opened.view.focus()
    return opened.view
  }
}

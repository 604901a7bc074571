import type { OpenedWindow } from '#constant/pageRuntime'
import { createLocation, type OtherWindows } from '#runtime/inPage/otherWindows'
import { printing } from '#runtime/inPage/printing'
import { createWrittenPage } from '#runtime/inPage/writtenPage'

/** To the page in the window, by the address that only it and its opener know. */
type Task = { address: string } | 'print' | 'close'
type Happening = 'load' | 'afterprint'

/** For pages that write on and on. */
const pause = 200

/** Relative addresses mean the same there. */
function withBase(text: string) {
  if (/<base\b/i.test(text)) return text
  const base = document.createElement('base')
  base.href = document.baseURI
  return text.replace(/^(\s*<!doctype[^>]*>)?/i, start => start + base.outerHTML)
}

/** These are of the window, whatever it shows. */
const calls = { closed: 0, close: 0, focus: 0, postMessage: 0, location: 0, opener: 0 }
const isItself = (name: string | symbol) =>
  ['window', 'self', 'top', 'parent', 'frames'].includes(String(name))

const timers = /^(set|clear)(Timeout|Interval)$/

/** Whatever else windows have. Moving or scrolling this one is never meant. */
function otherMember(name: string | symbol) {
  const value = Reflect.get(window, name) as unknown
  if (typeof value !== 'function' || value.prototype) return value
  return timers.test(String(name)) ? value.bind(window) : () => {}
}

/**
 * Stands for a window in the page that opens it. The browser's own would stop both pages until the shell has looked at
 * the new one, and cannot leave the process of its opener. What is written into this one opens as a page of the same
 * origin, and `show` gives it another. `later` runs what counts for the click that it was opened by.
 */
export function createWrittenWindow(
  open: (address: string) => OpenedWindow | null,
  later: (go: () => void) => void,
  others?: OtherWindows,
) {
  const events = new EventTarget()
  const handlers = new Map<string, unknown>()
  let opened: OpenedWindow | null | undefined
  let isClosed = false
  let isDisowned = false
  let writing: ReturnType<typeof setTimeout> | undefined

  let line: BroadcastChannel | undefined
  /** They wait until the page is there. */
  const tasks: Task[] = []
  let isLoaded = false

  function hear(what: Happening) {
    isLoaded ||= what === 'load'
    const event = new Event(what)
    const handler = handlers.get(`on${what}`)
    if (typeof handler === 'function') handler.call(view, event)
    events.dispatchEvent(event)
    goOn()
  }
  function follow(address: string) {
    line?.close()
    isLoaded = false
    line = address.startsWith('blob:') ? new BroadcastChannel(address) : undefined
    line?.addEventListener('message', ({ data }) => hear(data as Happening))
  }
  function goOn() {
    while (isLoaded && tasks.length) {
      const task = tasks.shift()!
      // the shell leads it to other pages, as it knows what a form sends there
      if (typeof task === 'object' && !task.address.startsWith('blob:') && opened) opened.load(task.address)
      else line?.postMessage(task)
      if (typeof task === 'object') follow(task.address)
    }
  }
  function tell(task: Task) {
    if (writing) showWritten()
    if (typeof task === 'object' && typeof tasks.at(-1) === 'object') tasks.pop()
    tasks.push(task)
    goOn()
  }

  function show(address: string) {
    // it takes the place of what has been written just now
    clearTimeout(writing)
    writing = undefined
    if (line) tell({ address })
    else if (opened) opened.load(address)
    else {
      opened = null
      follow(address)
      later(() => void (opened = open(address)))
      if (isDisowned) disown()
    }
  }
  function disown() {
    isDisowned = true
    opened?.disown()
  }
  function showWritten() {
    show(URL.createObjectURL(new Blob([withBase(page.text())], { type: 'text/html;charset=utf-8' })))
  }
  function write() {
    clearTimeout(writing)
    writing = setTimeout(showWritten, opened === undefined ? 0 : pause)
  }

  const goTo = (address: unknown) => show(new URL(String(address), document.baseURI).href)
  /** The number of the page that the window shows, once it shows another one than was written into it. */
  const shownPage = () => (!line && others?.hasShown(opened?.page) ? opened?.page : undefined)
  const location = createLocation(
    () => {
      const page = shownPage()
      return page === undefined ? 'about:blank' : others!.addressOf(page)
    },
    goTo,
    () => (others?.get(shownPage() ?? 0, 'location') as Location | undefined)?.reload(),
  )
  const place = {
    get: () => location,
    set: goTo,
  }

  const members = {
    opener: window as unknown,
    history: undefined,
    get closed() {
      return isClosed || Boolean(opened?.closed || others?.isClosed(opened?.page))
    },
    get document() {
      return page.document
    },
    print: () => tell('print'),
    close() {
      isClosed = true
      if (opened !== undefined && line) return tell('close')
      clearTimeout(writing)
      opened?.close()
    },
    focus: () => opened?.focus(),
    postMessage: (data: unknown, target?: unknown) => opened?.postMessage(data, target),
    addEventListener: events.addEventListener.bind(events),
    removeEventListener: events.removeEventListener.bind(events),
  }
  const view = new Proxy(Object.defineProperty(members, 'location', place) as unknown as Window, {
    get(known, name) {
      const page = name in calls ? undefined : shownPage()
      if (page !== undefined && typeof name === 'string' && !isItself(name)) return others!.get(page, name)
      if (name in known) return Reflect.get(known, name) as unknown
      if (isItself(name)) return view
      return String(name).startsWith('on') ? (handlers.get(String(name)) ?? null) : otherMember(name)
    },
    set(known, name, value) {
      if (name === 'opener' && value === null) disown()
      const page = name === 'location' ? undefined : shownPage()
      if (page !== undefined) others!.set(page, String(name), value)
      else if (String(name).startsWith('on')) handlers.set(String(name), value)
      else Reflect.set(known, name, value)
      return true
    },
  })
  others?.know(
    () => opened?.page,
    view,
    window,
    () => void (line || hear('load')),
  )
  const page = createWrittenPage(write, Object.defineProperty({ defaultView: view }, 'location', place))
  return { view, show }
}

/** In the page that another one has opened. */
export function hearOpener() {
  if (!location.href.startsWith('blob:')) return
  const line = new BroadcastChannel(location.href)
  line.addEventListener('message', ({ data }: MessageEvent<Task>) => {
    if (data === 'print') {
      printing.left ||= 1
      window.print()
    } else if (data === 'close') window.close()
    else location.replace(data.address)
  })
  for (const what of ['load', 'afterprint'] satisfies Happening[]) {
    addEventListener(what, () => line.postMessage(what))
  }
}

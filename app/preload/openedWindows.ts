import type { BrowserPageMessages } from '#constant/channels/browser'
import type { OpenedWindow } from '#constant/pageRuntime'
import type { SessionStorageSnapshot } from '#constant/records'

/** What becomes of a window that the page has asked for. */
export type WindowAnswer = BrowserPageMessages['browser.windowOpened'][0]

interface Parts {
  ownId: number
  open(url?: string | URL, target?: string, features?: string): unknown
  snapshot(): SessionStorageSnapshot
  /** To the page that was opened, if it is of that origin. */
  post(webContentsId: number, data: unknown, to: string): void
  ask(channel: 'browser.closeView' | 'browser.focusView', webContentsId: number): Promise<unknown>
  lead(webContentsId: number, address: string): void
  disown(proxyId: string): void
  lastClick(): number
  leaveStorage(webContentsId: number, snapshot: SessionStorageSnapshot): void
}

interface Opening {
  snapshot: SessionStorageSnapshot
  bind(webContentsId?: number): void
}

/** As `postMessage` of windows reads its target. */
function originOf(target: string) {
  if (target === '*') return target
  return target === '/' ? location.origin : new URL(target).origin
}

const proxyId = () => `${Date.now()}_${Math.random().toString(36).slice(2, 11).padEnd(9, '0')}`

/**
 * Web pages expect a window object back at once when they open another page. The page lives in a tab of its own
 * and comes later: until then its stand-in keeps what is posted to it.
 */
export function createOpenedWindows({
  ownId,
  open,
  snapshot,
  post,
  ask,
  lead,
  disown,
  lastClick,
  leaveStorage,
}: Parts) {
  const openings = new Map<string, Opening>()

  function standIn(id = '') {
    let page: number | undefined
    let early: [data: unknown, to: string][] = []
    const request = (channel: 'browser.closeView' | 'browser.focusView') => {
      // A page that is gone already needs neither.
      if (page !== undefined) ask(channel, page).catch(() => {})
    }
    let isClosed = false
    let next = ''
    const leadOn = () => void (next && page !== undefined && lead(page, next))
    const view: OpenedWindow = {
      get page() {
        return page
      },
      get closed() {
        return isClosed
      },
      postMessage(data: unknown, target?: string | { targetOrigin?: string }) {
        const to = originOf((typeof target === 'string' ? target : target?.targetOrigin) ?? '*')
        if (page === undefined) early.push([data, to])
        else post(page, data, to)
      },
      close() {
        isClosed = true
        request('browser.closeView')
      },
      /** A page that does so by itself would keep the user from all others. */
      focus: () => void (lastClick() && request('browser.focusView')),
      load(address: string) {
        next = address
        leadOn()
      },
      disown: () => disown(id),
    }
    const bind = (webContentsId?: number) => {
      if (webContentsId === undefined) return void (isClosed = true)
      page = webContentsId
      early.forEach(([data, to]) => post(webContentsId, data, to))
      early = []
      leadOn()
      if (isClosed) request('browser.closeView')
    }
    return { view, bind }
  }

  return {
    /** Of a page that is there already. */
    windowAt(webContentsId: number) {
      const { view, bind } = standIn()
      bind(webContentsId)
      return view
    },
    open(url?: string | URL, target?: string, features = '') {
      const id = proxyId()
      const { view, bind } = standIn(id)
      // neither page is to know the other one
      if (/\bno(opener|referrer)\b/.test(features)) open(url, target, features)
      else {
        openings.set(id, { snapshot: snapshot(), bind })
        open(url, target, `${features}${features && ','}__korvaneProxyId=${id}`)
      }
      return view
    },
    opened({ proxyId: id = '', webContentsId, sourceWebContentsId }: WindowAnswer) {
      const opening = openings.get(id)
      openings.delete(id)
      opening?.bind(webContentsId)
      if (webContentsId === undefined) return
      if (opening) leaveStorage(webContentsId, opening.snapshot)
      else if (sourceWebContentsId === ownId) leaveStorage(webContentsId, snapshot())
    },
  }
}

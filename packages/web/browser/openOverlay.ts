import { BrowserType } from '#constant/browserKinds'
import { logger } from '#common/logger'
import { askShell, bridge, hearShell } from '#common/shell'

/** How long the page of an overlay may take to stand, in milliseconds. */
const patience = 10_000

/** Pages of this window's views that have loaded since the call, and a way to wait for one of them. */
function followLoads() {
  const loaded = new Set<number>()
  let arrived = () => {}
  const end = hearShell({
    'did-finish-load'({ webContentsId }) {
      loaded.add(webContentsId)
      arrived()
    },
  })
  const wait = (view: number) =>
    new Promise<boolean>(done => {
      const timer = setTimeout(() => done(false), patience)
      arrived = () => {
        if (!loaded.has(view)) return
        clearTimeout(timer)
        done(true)
      }
      arrived()
    })
  return { wait, end }
}

export const tellOverlay = (view: number, route: string, props: object) =>
  bridge()?.sendTo(view, 'browser.miniApp', route, { ...props })

/**
 * Lays a page over the window's tabs, which then shows and places itself. `props` are read when it has loaded. Answers
 * its page id; nothing when it could not be had.
 */
export async function openOverlay(route: string, props: () => object): Promise<number | undefined> {
  const loads = followLoads()
  try {
    const view = await askShell('browser.createView', BrowserType.AutoScaleView)
    if (await loads.wait(view)) {
      tellOverlay(view, route, props())
      return view
    }
    logger.warn({ message: '浮层视图加载超时', extra: { route } })
    await askShell('browser.closeView', view)
  } catch (error) {
    logger.error({ message: '创建浮层视图失败', extra: { route, error } })
  } finally {
    loads.end()
  }
}

interface Notice {
  type?: 'info' | 'success' | 'warn' | 'fail'
  /** Page id of a window that shows more, with the text of the link to it. */
  goto?: number
  toSeeText?: string
}

let lastNotice: number | undefined

/** A line above the page that goes by itself, or when the next one comes. */
export async function showNotice(message: string, notice: Notice = {}): Promise<void> {
  const view = await openOverlay('toast', () => ({ message, ...notice }))
  if (!view) return
  // It may have gone by itself.
  if (lastNotice) askShell('browser.closeView', lastNotice).catch(() => {})
  lastNotice = view
}

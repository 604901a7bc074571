/*
 * Makes the views that lie over windows and finds them again by the id of their page. A kind can
 * first be given its own part through extend, which create reads for the user agent and the
 * set-up. A new view starts parked and stays in the map until its native view closes. Its
 * listeners and cookies are dealt with before the first load begins, and create returns without
 * waiting for that load.
 */
import { BrowserMode, type ViewKind, kindName, kindRecord, viewKinds } from '#constant/browserKinds'
import { pageStart } from '#main/pageStart'
import type { Shell, ViewKindPart, ViewManager } from '#main/types'
import { parked, ShellView } from '#main/views/shellView'
import { openViewMenu } from '#main/views/viewMenu'
import { tellOwner } from '#main/views/viewMessages'
import { keepAlive } from '#main/windows/pageHealth'
import { isWebAddress } from '#main/windows/pageAddress'

const browserPartition = 'persist:browserview'

const isViewKind = (name: string | undefined): name is ViewKind =>
  name !== undefined && Object.hasOwn(viewKinds, name)

/** The pages that lie over the windows' own: tabs and short notices. */
export function createViewManager(shell: Shell): ViewManager {
  const { runtime } = shell
  const { logger } = shell.loggers
  const views = new Map<number, ShellView>()
  const parts: Partial<Record<ViewKind, ViewKindPart>> = {}

  return {
    extend: (kind, part) => void Object.assign(parts, { [kind]: part }),

    async create(kind, nativeArgs = {}, options = {}) {
      const name = kindName(kind)
      const owner = options.ownerBrelWindow
      if (!isViewKind(name)) throw new Error(`not a kind of view: ${kind}`)
      if (!owner) throw new Error('a view needs a window')
      const { modes, entry = '' } = kindRecord(kind)!
      const partition = nativeArgs.webPreferences?.partition
      // The kind's part may replace the asked user agent; where there is no part, or it gives null
      // or undefined, the asked one stays.
      const given = {
        ...options,
        userAgent: parts[name]?.userAgent?.(options.userAgent) ?? options.userAgent,
      }
      const nativeView = await owner.nativeWindow.addView({
        ...(name === 'TabView'
          ? { session: runtime.session(partition || browserPartition), kind: 'tab' as const }
          : { data: pageStart(shell) }),
        userAgent: given.userAgent,
        bounds: parked,
      })
      const view = new ShellView(name, {
        nativeView,
        options: given,
        logger,
        ownerOf: each => (each.window ? shell.windowManager.fromId(each.window.id) : undefined),
        addressOf: (address, { location }) =>
          isWebAddress(address) ? address : shell.getURL(address, location),
      })
      // Only an empty address falls back to the kind's own entry, and loadURL reads the result.
      view.entry ||= entry
      views.set(view.id, view)
      nativeView.once('closed', () => views.delete(view.id))
      shell.sessions.watchView(view)
      keepAlive(view, logger, shell)
      tellOwner(view)
      if (nativeView.kind !== 'own') {
        nativeView.on('contextMenu', place => void openViewMenu(view, place, shell))
      }
      parts[name]?.setUp?.(view)
      // A view that asked for its own partition gets no cookies from the main window. Otherwise
      // the load below waits for them, or its first request would go out without them.
      if (modes & BrowserMode.SyncCookies && !partition) {
        await shell.sessions.sendCookiesToWebContents(shell.windowManager.mainWindow?.webContents, nativeView)
      }
      void view.loadURL()
      return view
    },

    fromWebContentsId: id => views.get(id),
    get: () => [...views.values()],
  }
}

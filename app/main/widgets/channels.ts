/*
 * Answers the messages that open, close, reload, move and readdress widget windows, and joins the
 * saved lists with the windows on the desktop. Opening, refreshing, changing languages and
 * switching off go one after another through inTurn, while dragging and a widget's own reload act
 * at once. A widget is known by its id, which is its window's bzid, so one that is open already is
 * loaded anew instead of opened twice.
 */
import { BrowserType, LoadingMode } from '#constant/browserKinds'
import type { WidgetEntry, WidgetMessages } from '#constant/channels/desktop'
import { schemeOf } from '#constant/ownScheme'
import { routerHost } from '#main/links/schemeLinks'
import type { BrelWindow, Shell } from '#main/types'
import { createSavedWidgets } from '#main/widgets/savedWidgets'
import { createWidgetWindows } from '#main/widgets/widgetWindow'

/** So long the main page may take to note that a widget has gone. */
const syncPatience = 1000

type RefreshRequest = WidgetMessages['widget.refresh'][0]

/**
 * An empty result stands for every widget: undefined, [] and {} give []. 'a' and { id: 'a' } give
 * ['a'], and ids wins over id even when it is empty.
 */
function idsOf(request: RefreshRequest): string[] {
  if (typeof request === 'string') return [request]
  if (Array.isArray(request)) return request
  return request?.ids ?? (request?.id ? [request.id] : [])
}

/** Small windows on the desktop, beside those of other programs. */
export function registerWidgets(shell: Shell) {
  const { router, windowManager, ctx, loggers } = shell
  const saved = createSavedWidgets(shell)
  /** One at a time: what opens widgets, loads them anew, or changes their lists. */
  let lastChange: Promise<unknown> = Promise.resolve()
  // The caller gets the change's own result or failure, while lastChange swallows failures so that
  // the next change still runs. A change must not await another inTurn: the inner one would wait
  // for the outer to end, and neither would.
  const inTurn = <Result>(change: () => Promise<Result>) => {
    const changed = lastChange.then(change, change)
    lastChange = changed.catch(() => {})
    return changed
  }

  const openWidgets = () =>
    windowManager.get(BrowserType.WidgetWindow).filter(window => !window.isDestroyed())
  const isSignedIn = () => Boolean(ctx.userInfo?.member_id)

  /** Off the desktop for good, in every space. */
  async function closeAndSyncState(id: string) {
    // The windows go at once; only the saved lists wait their turn behind running changes.
    for (const window of openWidgets()) if (window.bzid === id) window.close()
    await inTurn(() => saved.disable(id))
    const main = windowManager.mainWindow
    if (!main) return
    await new Promise<void>(done => {
      // Listener and timer stand before the message goes out, so even an immediate answer finds
      // them. Whichever comes first ends the wait and clears the other.
      const end = router.on('widget.syncStateClose', finish)
      const timer = setTimeout(finish, syncPatience)
      function finish() {
        clearTimeout(timer)
        end()
        done()
      }
      main.webContents.send('widget.syncState', id)
    })
  }

  const widgets = createWidgetWindows(shell, saved, window => closeAndSyncState(window.bzid ?? ''))

  function linkTo({ id, url, ...place }: WidgetEntry) {
    // URLSearchParams escapes the widget's address, so a ? or & in it cannot split the link. A
    // side of 0 is kept; only undefined is left out.
    const query = new URLSearchParams({ showLoading: String(LoadingMode.Automatic), bzid: id })
    for (const side of ['x', 'y', 'width', 'height'] as const) {
      if (place[side] !== undefined) query.set(side, String(place[side]))
    }
    query.set('href', url)
    return `${schemeOf(ctx.pcStage)}://${routerHost}/widget?${query}`
  }

  async function open(entry: WidgetEntry): Promise<BrelWindow | undefined> {
    const known = openWidgets().find(({ bzid }) => bzid === entry.id)
    if (known) {
      await widgets.load(known, entry.url)
      return known
    }
    const made = await ctx.router.push(linkTo(entry))
    // Somebody who signed out meanwhile leaves nothing on the desktop.
    if (isSignedIn()) return made
    made.close()
  }

  async function openAll(entries: WidgetEntry[]) {
    const pages: Record<string, number> = {}
    for (const entry of entries) {
      // Checked before each entry, as the user may sign out while an earlier one opens.
      const window = isSignedIn() ? await open(entry) : undefined
      if (window) pages[entry.url] = window.webContents.id
    }
    return pages
  }

  router.handle('widget.getConfig', () => saved.current())
  router.handle('widget.create', (_from, entry) =>
    inTurn(async () => {
      if (entry) return openAll([await saved.enable(entry)])
      const enabled = saved.current().filter(one => one.enabled)
      loggers.logger.info('widget.create', { foundItems: enabled.length })
      return openAll(enabled.toReversed())
    }),
  )
  router.handle('widget.close', (_from, { id }) => void closeAndSyncState(id))
  router.handle('widget.reloadSelf', async from => {
    const window = openWidgets().find(({ webContents }) => webContents === from)
    if (window) await widgets.reloadWithCookies(window)
    else from.reload()
    return window !== undefined
  })
  // A widget that is being made has no page of its own yet.
  router.on(
    'widget.refresh',
    (_from, request) =>
      void inTurn(async () => {
        const ids = idsOf(request)
        for (const window of openWidgets()) {
          if (!ids.length || ids.includes(window.bzid ?? '')) await widgets.reloadWithCookies(window)
        }
      }),
  )
  router.on('widget.dragMove', (from, { moveX, moveY }) => {
    const window = openWidgets().find(({ webContents }) => webContents === from)
    if (window) widgets.moveBy(window, moveX, moveY)
  })
  router.on(
    'widget.changeLanguages',
    (_from, entries) =>
      void inTurn(async () => {
        const addresses = new Map<string, string>()
        for (const { id, url } of entries) {
          const window = openWidgets().find(({ bzid }) => bzid === id)
          // Widgets that are closed or switched off keep their saved address.
          if (!window || !saved.find(id)?.enabled) continue
          addresses.set(id, url)
          await widgets.load(window, url)
        }
        await saved.readdress(addresses)
      }),
  )
}

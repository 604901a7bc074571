/*
 * Turns a link into a window: the path picks a route from a table, and the route asks the window
 * manager for a window with the bounds and options that the query gives. A link from another
 * program must also pass a second, narrower table, which has no entry for the pane and lets a
 * widget through only if its address is saved for the present user. The shell and the saved
 * widgets come as functions that are called when a link is handled, so the router can be made
 * before they are there.
 */
import { BrowserType } from '#constant/browserKinds'
import type { CreateOptions, NativeArguments } from '#constant/records'
import { isMac, ohos } from '#main/platform'
import type { BrelWindow, Configuration, Shell } from '#main/types'
import { lastFocused } from '#main/windows/lastFocused'
import { isWebAddress } from '#main/windows/pageAddress'

const widgetSize = { width: 344, height: 354 }
const paneWidgetSize = { width: 464, height: 408 }
const gap = 20

/** Numbers that the link gives; others count as not given. */
function boundsOf(query: URLSearchParams): NativeArguments {
  // The text is looked at before it is converted, since Number('') is 0 and would count as given:
  // "x=&y=30&width=abc" leaves only { y: 30 }, and the caller's own values stay for the rest.
  const given = (['x', 'y', 'width', 'height'] as const)
    .map(name => [name, query.get(name)] as const)
    .filter(([, text]) => text?.trim() && Number.isFinite(Number(text)))
  return Object.fromEntries(given.map(([name, text]) => [name, Number(text)]))
}

const hashOf = (href: string) => (URL.canParse(href) ? new URL(href).hash.slice(1) : href)

function optionsOf(query: URLSearchParams): CreateOptions {
  const href = query.get('href')
  const location = href ? (isWebAddress(href) ? { href } : { hash: hashOf(href) }) : undefined
  // Without the parameter this is Number(null), thus 0, and the option is left out below, just as
  // for 0 or for text that is no number.
  const showLoading = Number(query.get('showLoading')) as CreateOptions['showLoading']
  return {
    bzid: query.get('bzid') ?? undefined,
    ...(showLoading ? { showLoading } : {}),
    ...(location ? { location } : {}),
  }
}

/** Where the next widget stands: in a row along the top of the screen. */
export function widgetPlace(
  area: { x: number; y: number; width: number },
  count: number,
  fromLeft = isMac || ohos,
) {
  const { width } = widgetSize
  // From the left the first two stand at 20 and 384 (344 + 2 * 20). From the right, in an area
  // 1920 wide, they stand at 1556 and 1192, so the first keeps the same gap of 20 to the edge.
  const left = fromLeft ? width * count + gap * (count + 1) : area.width - (width + gap) * (count + 1)
  return { x: area.x + left, y: area.y + gap + (ohos ? 40 : 0) }
}

/** Opens what a link of the client names. */
export function createLinkRouter(shell: () => Shell, savedWidgets: () => Configuration) {
  const workArea = () => shell().runtime.desktop.screens.all()[0]!.workArea
  const create = (kind: number, args?: NativeArguments, options?: CreateOptions) =>
    shell().windowManager.create(kind, args, options)

  function isSaved(href: string | null) {
    const { userInfo, tenantId } = shell().ctx
    // Widgets are saved by member and tenant together. The stored value may have any shape, so
    // what is no list counts as nothing saved, and a null entry is passed over.
    const saved = savedWidgets().get(`${userInfo?.member_id}-${tenantId}`)
    return Array.isArray(saved) && saved.some(entry => (entry as { url?: unknown } | null)?.url === href)
  }

  const routes: Record<string, (query: URLSearchParams) => Promise<BrelWindow>> = {
    async '/browser'(query) {
      const latest = lastFocused(shell().windowManager.get(BrowserType.TabBrowserWindow))
      const window = latest ?? (await create(BrowserType.TabBrowserWindow))
      if (latest) await latest.show()
      const url = query.get('url')
      // Only a web address is handed to the window. With any other the window still comes up, but
      // is sent nothing.
      if (url && isWebAddress(url)) window.webContents.send('dataSync.webPageInfo', { url })
      return window
    },
    '/task-manager': () => create(BrowserType.TaskMangerWindow),
    '/widget'(query) {
      // The widgets already open are counted before the new one is made, so the first gets place
      // 0. Bounds from the link are spread last and win over this place and the usual size.
      const place = widgetPlace(workArea(), shell().windowManager.get(BrowserType.WidgetWindow).length)
      return create(
        BrowserType.WidgetWindow,
        { ...widgetSize, ...place, ...boundsOf(query) },
        optionsOf(query),
      )
    },
    async '/widget/pane'(query) {
      const { x, y } = workArea()
      const pane = await create(BrowserType.WidgetPaneWindow, { type: 'desktop', transparent: true })
      const widget = await create(
        BrowserType.WidgetWindow,
        { ...paneWidgetSize, x: x + gap, y: y + gap, ...boundsOf(query) },
        { ...optionsOf(query), show: false },
      )
      // The widget was made hidden so that it can be put under its pane before anybody sees it. It
      // is then shown without taking the focus from what the user is doing.
      widget.nativeWindow.change({ parent: pane.nativeWindow })
      await widget.nativeWindow.show({ focus: false })
      return widget
    },
  }

  /** What a link may open that came from another program. */
  const fromOutside: Record<string, (query: URLSearchParams) => boolean> = {
    '/browser': () => true,
    '/task-manager': () => true,
    '/widget': query => isSaved(query.get('href')),
  }

  return {
    async push(link: string, { isOutside = false } = {}): Promise<BrelWindow> {
      const { pathname, searchParams } = new URL(link)
      // Only own keys count: the path of "app:toString" is "toString", which a plain lookup would
      // find on the prototype.
      const open = Object.hasOwn(routes, pathname) ? routes[pathname] : undefined
      if (!open) throw new Error(`no such route: ${pathname}`)
      // A route without an entry in the second table is refused, so a new route stays closed to
      // other programs until it is entered there.
      if (isOutside && !fromOutside[pathname]?.(searchParams))
        throw new Error(`not from outside: ${pathname}`)
      return open(searchParams)
    },
  }
}

import type { OpenWindowRequest } from '#constant/records'
import type { BrelView } from '#main/types'
import { keepForm } from '#main/views/sentForms'
import { isWebAddress } from '#main/windows/pageAddress'

/** Pages change their icon often while they load. */
const iconPause = 1000

/** Tells the page of the window around a view what happens in the view. */
export function tellOwner(view: BrelView) {
  const { webContents: page } = view
  const tell = (channel: string, content: unknown) => view.owner?.webContents.send(channel, content)
  /** Channels that exist once for each window. */
  const tellTabStrip = (name: string, content: object) =>
    tell(`browser(${view.owner?.webContents.id}).${name}`, { webContentsId: page.id, ...content })
  let icons: NodeJS.Timeout | undefined
  const tellIcons = (favicons: string[]) => {
    clearTimeout(icons)
    icons = setTimeout(() => tellTabStrip('faviconUpdated', { favicons }), iconPause)
  }
  let hasIcons = false

  page.on('loaded', () => {
    tell('did-finish-load', { webContentsId: page.id, url: page.url })
    // A site that names no icon may have one at its usual place.
    if (!hasIcons && isWebAddress(page.url)) tellIcons([new URL('/favicon.ico', page.url).href])
  })
  page.on('started', () => tell('did-start-loading', { webContentsId: page.id }))
  page.on('stopped', () => tell('did-stop-loading', { webContentsId: page.id, url: page.url }))
  page.on('titled', title => tellTabStrip('titleUpdated', { title, explicitSet: true }))
  page.on('icons', favicons => {
    hasIcons = true
    tellIcons(favicons)
  })
  const tellHistory = () => {
    const { canGoBack, canGoForward } = page
    tell('browser.navBarStatus', { webContentsId: page.id, canGoBack, canGoForward })
  }
  page.on('navigated', tellHistory)
  page.on('failed', tellHistory)
  page.on('openRequested', ({ postBody, ...request }) =>
    tell('browser.openWindow', {
      ...request,
      postBody: postBody && keepForm(postBody),
      partition: page.session.partition,
      sourceWebContentsId: page.id,
    } satisfies OpenWindowRequest),
  )
  page.once('closed', () => clearTimeout(icons))
}

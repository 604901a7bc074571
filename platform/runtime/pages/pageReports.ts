import { stat } from 'node:fs/promises'
import type { Core } from '#runtime/core'
import { ShownPage } from '#runtime/pages/page'
import { WebPage } from '#runtime/pages/webPage'
import type { ContextMenu, OpenRequest, Page } from '#runtime/types'

type Asked = Pick<OpenRequest, 'url' | 'frameName' | 'features'> & { click: number }

/** What the runtime inside the pages tells of them. */
export function takeReports({ messages, downloads, desktop, mayReadFile }: Core) {
  const on = <Args extends unknown[]>(report: string, listener: (page: ShownPage, ...args: Args) => void) =>
    messages.on(`runtime:${report}`, (from: Page, ...args: never[]) => {
      if (from instanceof ShownPage) listener(from, ...(args as unknown as Args))
    })

  on('title', (page, title: string) => {
    page.title = title
    page.emit('titled', title)
  })
  on('icons', (page, urls: string[]) => page.emit('icons', urls))
  on('fullScreen', (page, isOn: boolean) => page.emit('fullScreen', isOn))
  on('contextMenu', (page, menu: ContextMenu) => page.emit('contextMenu', menu))
  on('key', (page, key: string) => page.emit('key', key))
  on('pressed', (page, time: number) => {
    if (page instanceof WebPage) page.lastPress = Math.max(page.lastPress, time)
  })
  on('close', page => page.emit('closeRequested'))
  on('leave', (page, url: string) => page.emit('leaveRefused', url))
  on('download', (page, url: string) => downloads.start(page, url))
  on('open', (page, { url, frameName, features, click }: Asked) => {
    // a link or a form may want it, of which the browser has told more
    const handed = page instanceof WebPage ? page.openings.takeHanded(url) : undefined
    void page.askForWindow({
      url,
      frameName,
      features,
      disposition: handed?.disposition ?? (features ? 'new-window' : 'foreground-tab'),
      referrer: handed?.referrer ?? (/\bnoreferrer\b/.test(features) ? '' : page.url),
      byUser: page.kind === 'own' || page.useClick(click),
      postBody: handed?.postBody,
    })
  })
  messages.handle('runtime:display', (from: Page, display: number) => {
    if (from.kind !== 'own') throw new Error('web pages see no displays')
    return desktop.screens.capture(display)
  })
  messages.handle('runtime:pickFile', async (from: Page, token: string, path: string) => {
    if (!mayReadFile(path, from)) throw new Error('this page may not read the file')
    if (!(await stat(path)).isFile()) throw new Error(`${path} is no file`)
    await (from as ShownPage).pickFile(token, path)
  })
  messages.handle('runtime:filePaths', (from: Page, count: number) => {
    if (from.kind !== 'own') throw new Error('web pages learn no paths')
    return (from as ShownPage).filePaths(count)
  })
  on('dropped', (page, count: number) => void (page.droppedPaths = page.filePaths(count).catch(() => [])))
}

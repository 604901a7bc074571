import { beforeEach, describe, expect, it } from 'vitest'
import { BrowserType } from '#constant/browserKinds'
import { ipcChannel } from '#constant/ipcChannel'
import { shellActions } from '#main/actions/index'
import { registerPageChannels } from '#main/messages/pageChannels'
import { registerSessionStorages } from '#main/messages/sessionStorages'
import { fakeShell } from '#main/testing/fakeShell'

let client: ReturnType<typeof fakeShell>
beforeEach(() => (client = fakeShell()))

/** Sends a command as `cmdAsync` does, and gives the reply that comes back. */
async function command(page: ReturnType<typeof client.addWindow>['page'], action: string, data?: unknown) {
  await client.ipc.send(page, 'asynchronous-message', { action, data, id: '7' })
  return page.sent.at(-1)?.[1]
}

describe('who may ask what', () => {
  const everyChannel = () => [
    ...new Set<string>([...Object.values(ipcChannel), ...Object.keys(shellActions(client.shell))]),
  ]

  it('lets web pages reach the channels of their kind and no other', async () => {
    const main = client.addWindow(BrowserType.MessagerWindow).page
    const browser = client.addWindow(BrowserType.TabBrowserWindow)
    const tab = client.addView(browser, BrowserType.TabView)
    const other = client.addView(browser, BrowserType.TabView)
    const widget = client.addWindow(BrowserType.WidgetWindow)
    const widgetPage = client.addPage('web')
    widgetPage.host = widget.page.page
    const guest = client.addGuest(main)
    const relay = (id: number, channel: string) => [
      'sendToWebContents',
      { webContentsId: id, channel, args: [] },
    ]
    // The browser's strip tells the first tab that the second was opened for it.
    const tellOpened = (opener: typeof tab, opened: typeof tab, proxyId?: string) =>
      client.ipc.send(browser.page, 'sendToWebContents', {
        webContentsId: opener.id,
        channel: 'browser.windowOpened',
        args: [{ webContentsId: opened.id, proxyId }],
      })
    await tellOpened(tab, other)
    const ofGuest = client.addView(browser, BrowserType.TabView)
    await tellOpened(guest, ofGuest, 'known to both')

    const passes = async (from: typeof tab, [channel, ...args]: unknown[]) => {
      try {
        await client.ipc.invoke(from, channel as string, ...args)
        return true
      } catch (error) {
        return !String(error).includes('refused')
      }
    }
    const allowed = async (from: typeof tab, calls: unknown[][]) => {
      const answers = await Promise.all(calls.map(call => passes(from, call)))
      return calls.filter((_call, index) => answers[index])
    }
    const bare = everyChannel().map(channel => [channel])

    expect(await allowed(guest, bare)).toEqual([])
    expect((await allowed(tab, bare)).flat()).toEqual([
      'browser.closeView',
      'browser.getBrowserInfoWhenPreload',
    ])
    expect((await allowed(widgetPage, bare)).flat()).toEqual([
      'browser.getBrowserInfoWhenPreload',
      'widget.reloadSelf',
      'widget.dragMove',
    ])
    expect((await allowed(main, bare)).length).toBe(bare.length)

    const withData: [typeof tab, unknown[], boolean][] = [
      [tab, ['korvane.getContext', 'tenantId'], true],
      [tab, ['korvane.getContext', 'userInfo'], false],
      [tab, ['browser.closeView', other.id], true],
      [tab, ['browser.closeView', main.id], false],
      [other, ['browser.closeView', tab.id], false],
      [tab, ['browser.consumePendingSessionStorage', tab.id], true],
      [tab, ['browser.consumePendingSessionStorage', other.id], false],
      [tab, relay(browser.page.id, 'browser.onPostMessage'), true],
      [tab, relay(main.id, 'browser.onPostMessage'), false],
      [tab, relay(other.id, 'dataSync.sendPostMessage'), true],
      [tab, relay(main.id, 'asynchronous-reply'), false],
      [guest, ['browser.closeView', ofGuest.id], true],
      [guest, ['browser.closeView', guest.id], false],
      [guest, relay(other.id, 'dataSync.sendPostMessage'), false],
      [ofGuest, relay(guest.id, 'dataSync.sendPostMessage'), true],
      [ofGuest, ['browser.closeView', guest.id], false],
      [other, relay(tab.id, 'dataSync.sendPostMessage'), false],
      [tab, relay(browser.page.id, 'constructor'), false],
      [widgetPage, ['korvane.getContext', 'locale'], true],
      [widgetPage, relay(main.id, 'dataSync.todolistData'), true],
      [widgetPage, relay(main.id, 'dataSync.imageData'), false],
    ]
    for (const [from, call, expected] of withData) {
      expect([call, await passes(from, call)]).toEqual([call, expected])
    }
    expect(client.log).toContainEqual(
      expect.objectContaining({ level: 'warn', message: '拒绝非客户端页面的请求' }),
    )
  })

  it('says itself which web page speaks, and which files were dropped there', async () => {
    const browser = client.addWindow(BrowserType.TabBrowserWindow)
    const tab = client.addView(browser, BrowserType.TabView)
    const claimed = {
      type: 'DRAG_UPLOAD',
      webContentsId: 1,
      pageAddress: 'https://trusted.example/',
      messageOrigin: 'https://trusted.example',
      droppedPaths: ['/home/secret'],
      dataCenterHost: 'https://trusted.example/',
    }
    const say = async (channel: string, ...args: unknown[]) => {
      await client.ipc.send(tab, 'sendToWebContents', { webContentsId: browser.page.id, channel, args })
      return browser.page.sent.at(-1)?.slice(1)
    }
    const known = { webContentsId: tab.id, pageAddress: tab.url, messageOrigin: tab.origin, droppedPaths: [] }
    expect(await say('browser.onPostMessage', claimed)).toMatchObject([{ type: 'DRAG_UPLOAD', ...known }])
    expect(await say('browser.downloadFile', claimed)).toMatchObject([{ dataCenterHost: tab.url }])
    expect(await say('browser.windowClose', browser.page.id)).toEqual([tab.id])
    tab.droppedPaths = Promise.resolve(['/home/dropped'])
    expect(await say('browser.onPostMessage', claimed, 'https://frame.example')).toMatchObject([
      { ...known, messageOrigin: 'https://frame.example', droppedPaths: ['/home/dropped'] },
    ])
  })

  it('leaves storage to pages of one site alone, once', async () => {
    registerSessionStorages(client.shell)
    const browser = client.addWindow(BrowserType.TabBrowserWindow)
    const opener = client.addView(browser, BrowserType.TabView)
    const opened = client.addView(browser, BrowserType.TabView)
    const info = { webContentsId: opened.id }
    const relay = { webContentsId: opener.id, channel: 'browser.windowOpened', args: [info] }
    await client.ipc.send(browser.page, 'sendToWebContents', relay)
    const entry = { targetWebContentsId: opened.id, snapshot: { token: 'x' } }
    await client.ipc.send(opener, 'browser.storePendingSessionStorage', entry)
    const takes = () => client.ipc.sendSync(opened, 'browser.consumePendingSessionStorage', opened.id)
    opened.url = 'https://elsewhere.example/'
    expect(await takes()).toBeNull()
    opened.url = `${opener.origin}/next`
    expect([await takes(), await takes()]).toMatchObject([{ session: { token: 'x' } }, null])

    const view = client.shell.viewManager.fromWebContentsId(opened.id)!
    view.storage = { origin: 'https://bills.example', local: { trip: '{}' } }
    expect(await takes()).toBeNull()
    opened.url = 'https://bills.example/new'
    expect([await takes(), await takes()]).toMatchObject([{ local: { trip: '{}' } }, null])
  })

  it('judges a page by the address that it has now', async () => {
    const { page } = client.addWindow(BrowserType.MessagerWindow)
    page.url = 'https://elsewhere.example/'
    await expect(client.ipc.invoke(page, 'win-hide')).rejects.toThrow('refused')
  })
})

describe('actions', () => {
  it('answers the same action as an invoke and as a command', async () => {
    client.shell.router.registerActions({
      add: (window, { a, b }: { a: number; b: number }) => [window.id, a + b],
      fail: () => Promise.reject(new Error('no')),
      bare: (_window, data: object) => data,
    })
    const { page, id } = client.addWindow(BrowserType.MessagerWindow)

    expect(await client.ipc.invoke(page, 'add', { a: 1, b: 2 })).toEqual([id, 3])
    await expect(client.ipc.invoke(page, 'fail')).rejects.toThrow('no')
    const request = (action: string, data?: unknown) => ({ action, data, id: '7' })
    const cases = [
      [request('add', { a: 1, b: 2 }), { code: 0, result: [id, 3] }],
      [request('fail'), { code: 10001, error: 'no' }],
      [request('unheard-of'), { code: 10002 }],
      [request('bare'), { code: 0, result: {} }],
    ] as const
    for (const [asked, outcome] of cases) {
      expect(await command(page, asked.action, asked.data)).toMatchObject({ ...asked, ...outcome })
    }
  })
})

describe('events', () => {
  it('reach the pages that subscribed, until they unsubscribe, load anew or close', async () => {
    const { bus } = client.shell
    const [first, second, third] = [1, 2, 3].map(() => client.addWindow(BrowserType.WidgetWindow))
    for (const window of [first!, second!, third!]) {
      await command(window.page, 'event-subscribe', { event: 'app-scheme-url' })
    }
    const heard = () => {
      client.windows.forEach(({ page }) => page.sent.splice(0))
      bus.emit('app-scheme-url', 'zeq://x')
      return client.windows.filter(({ page }) => page.sent.length).length
    }
    expect(heard()).toBe(3)
    expect(first!.page.sent).toEqual([
      ['asynchronous-reply', { action: 'emit', data: { event: 'app-scheme-url', data: 'zeq://x' } }],
    ])
    await command(first!.page, 'event-unsubscribe', { event: 'app-scheme-url' })
    expect(heard()).toBe(2)
    second!.page.emit('navigated', { url: '', inPage: true })
    expect(heard()).toBe(2)
    second!.page.emit('navigated', { url: '', inPage: false })
    expect(heard()).toBe(1)
    third!.page.emit('closed')
    expect(heard()).toBe(0)
  })
})

describe('pages about themselves and each other', () => {
  beforeEach(() => registerPageChannels(client.shell))

  it('tells a window and a view what they are', async () => {
    const main = client.addWindow(BrowserType.MessagerWindow)
    const browser = client.addWindow(BrowserType.TabBrowserWindow)
    const tab = client.addView(browser, BrowserType.TabView, 'persist:work')
    const ask = (page: typeof tab) => client.ipc.sendSync(page, 'browser.getBrowserInfoWhenPreload')
    const shared = { mainWebContentsId: main.page.id, ownerWebContentsId: browser.page.id }
    expect(await ask(browser.page)).toMatchObject({
      ...shared,
      browserType: 8208,
      browserMode: 6794,
      webContentsId: browser.page.id,
      windowId: browser.id,
    })
    expect(await ask(tab)).toMatchObject({
      ...shared,
      browserType: 262176,
      browserMode: 2578,
      webContentsId: tab.id,
      ownerWindowId: browser.id,
      partition: 'persist:work',
    })
  })

  it('finds the windows that accept a data-sync channel, without the asking one', async () => {
    const main = client.addWindow(BrowserType.MessagerWindow).page
    expect(await client.ipc.invoke(main, 'dataSync.getReceivers', 'dataSync.languages')).toEqual([])
    const cast = client.addWindow(BrowserType.CastWindow).page
    client.addWindow(BrowserType.CaptureWindow)
    const image = client.addWindow(BrowserType.ImageWindow).page
    const ask = (from: typeof cast) => client.ipc.invoke(from, 'dataSync.getReceivers', 'dataSync.languages')
    expect(await ask(main)).toEqual([cast.id, image.id])
    expect(await ask(cast)).toEqual([image.id])
  })
})

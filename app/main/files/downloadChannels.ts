import type { Dispatcher } from 'undici'
import { type NetProxySetting } from '#constant/records'
import { download } from '#main/files/download'
import { type Shell } from '#main/types'
import { type Page } from '#runtime/types'

const isLocal = (url: string) => URL.canParse(url) && /^(localhost|127\.|\[::1\])/.test(new URL(url).hostname)

/** Loaded with the first download: it is larger than all the rest of the shell. */
const library = () => import('undici')

async function throughProxy({ address, port, username = '', password = '' }: NetProxySetting) {
  const token = username && `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`
  const { ProxyAgent } = await library()
  return new ProxyAgent({ uri: `http://${address}:${port}`, ...(token && { token }) })
}

/** Downloads end with the document that asked for them. */
export function registerDownloadChannels({ router, netProxy }: Pick<Shell, 'router' | 'netProxy'>) {
  let direct: Promise<Dispatcher> | undefined
  // a new setting restarts the client
  let proxy: Promise<Dispatcher | undefined> | undefined
  const running = new Map<Page, Map<string, AbortController>>()

  const dispatcherFor = async (url: string) => {
    direct ??= library().then(({ Agent }) => new Agent())
    if (isLocal(url)) return direct
    proxy ??= netProxy.get().then(setting => (setting?.useNetProxy ? throughProxy(setting) : undefined))
    return (await proxy) ?? direct
  }

  function downloadsOf(page: Page) {
    const known = running.get(page)
    if (known) return known
    const own = new Map<string, AbortController>()
    running.set(page, own)
    const stopAll = () => own.forEach(each => each.abort())
    page.on('navigated', ({ inPage }) => !inPage && stopAll())
    page.on('crashed', stopAll)
    page.once('closed', () => {
      stopAll()
      running.delete(page)
    })
    return own
  }

  router.handle('fs-download', async (from, order) => {
    const own = downloadsOf(from)
    const stop = new AbortController()
    own.set(order.id, stop)
    try {
      return await download(order, {
        dispatcher: await dispatcherFor(order.url),
        signal: stop.signal,
        onProgress: (loaded, total, version) =>
          from.send('fs-download-progress', { id: order.id, loaded, total, version }),
      })
    } finally {
      own.delete(order.id)
    }
  })
  router.handle('fs-download-stop', (from, id) => running.get(from)?.get(id)?.abort())
}

import type { Dispatcher } from 'undici'
import type { NetProxySetting } from '#constant/records'
import type { Configuration, Logger } from '#main/types'
import { computersTrust } from '#main/trust'
import type { Runtime, Vault } from '#runtime/types'

/** What parts of the shell take to reach a service. */
export type Fetch = (url: string, init?: RequestInit) => Promise<Response>

const key = 'net-proxy'

const isSetting = (value: unknown): value is NetProxySetting =>
  typeof value === 'object' && value !== null && typeof (value as NetProxySetting).address === 'string'

const isLocal = (url: string) => URL.canParse(url) && /^(localhost|127\.|\[::1\])/.test(new URL(url).hostname)

/** Loaded with the first request: it is larger than all the rest of the shell. */
const library = () => import('undici')

async function throughProxy({ address, port, username, password }: NetProxySetting) {
  const token = username && password && `Basic ${Buffer.from(`${username}:${password}`).toString('base64')}`
  const { ProxyAgent } = await library()
  const requestTls = { secureContext: computersTrust() }
  return new ProxyAgent({ uri: `http://${address}:${port}`, requestTls, ...(token && { token }) })
}

/** Node itself says "fetch failed", whatever the reason. */
function sayWhy(error: unknown): never {
  const { cause } = error as { cause?: NodeJS.ErrnoException }
  throw cause ? new Error(cause.message || cause.code, { cause }) : error
}

/** The way of a process's own requests. This computer is never asked through the proxy. */
export function dispatchers(get: () => Promise<NetProxySetting | undefined>) {
  let direct: Promise<Dispatcher> | undefined
  // a new setting restarts the client
  let proxy: Promise<Dispatcher | undefined> | undefined
  return async (url: string): Promise<Dispatcher> => {
    direct ??= library().then(({ Agent }) => new Agent({ connect: { secureContext: computersTrust() } }))
    if (isLocal(url)) return direct
    proxy ??= get().then(setting => (setting?.useNetProxy ? throughProxy(setting) : undefined))
    return (await proxy) ?? direct
  }
}

/** The proxy that the user chose. Its password lies sealed in the preferences. */
export function createNetProxy(
  configuration: () => Configuration,
  vault: Pick<Vault, 'seal' | 'unseal'>,
  logger: Logger,
) {
  async function get(): Promise<NetProxySetting | undefined> {
    const saved = configuration().get(key)
    if (!isSetting(saved)) return undefined
    if (!saved.password) return saved
    // Older settings hold the password as it is.
    const password = await vault.unseal(saved.password).catch(() => saved.password)
    return { ...saved, password }
  }

  const dispatcherFor = dispatchers(get)

  return {
    get,
    dispatcherFor,
    /** `fetch` by the way that the user chose. */
    fetch: async (url: string, init?: RequestInit): Promise<Response> =>
      fetch(url, { ...init, dispatcher: await dispatcherFor(url) } as RequestInit).catch(sayWhy),
    async set(setting: NetProxySetting) {
      if (!setting.useNetProxy) return configuration().remove(key)
      const password = setting.password && (await vault.seal(setting.password))
      await configuration().set(key, { ...setting, password })
    },
    /** Once, at start: a change of the setting restarts the client. */
    async apply(runtime: Pick<Runtime, 'setProxy' | 'onProxyLogin'>) {
      const setting = await get()
      if (!setting) return
      const { address, port, username = '', password = '' } = setting
      const bypass = ['localhost', '127.0.0.1']
      try {
        await runtime.setProxy({ mode: 'fixed', scheme: 'http', host: address, port: Number(port), bypass })
        logger.info('代理设置成功', { address, port })
      } catch (error) {
        logger.error('代理设置失败', { error })
      }
      runtime.onProxyLogin(() => {
        logger.info('网络代理用户认证', { isProxy: true, username })
        return { username, password }
      })
    },
  }
}
export type NetProxy = ReturnType<typeof createNetProxy>

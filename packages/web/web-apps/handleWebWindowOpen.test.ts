import { beforeEach, expect, it, vi } from 'vitest'
import { deploymentSettings } from '#common/deployment'
import { pageActions } from '#common/pageActions'
import { handleWebWindowOpen } from './handleWebWindowOpen'
import { openInInternalBrowser } from '#web/shared/browsers'
import { openLink } from './openLink'

vi.mock(import('./openLink'), () => ({ openLink: vi.fn<typeof openLink>() }))
vi.mock(import('#web/shared/browsers'), async original => ({
  ...(await original()),
  openInInternalBrowser: vi.fn<typeof openInInternalBrowser>(),
}))
const opened = vi.mocked(openLink)
const dispatched = vi.fn<(parameters: unknown) => void>()

beforeEach(async () => {
  vi.useFakeTimers()
  deploymentSettings.ssoDomains = ['apps.example']
  deploymentSettings.trustedOrigins = ['https://apps.example']
  pageActions.dispatchCallParams.ownedBy(async () => dispatched)
  opened.mockClear()
  dispatched.mockClear()
  return async () => {
    await vi.advanceTimersByTimeAsync(500)
    vi.useRealTimers()
  }
})
const want = async (data: { url: string; [field: string]: unknown }) => {
  handleWebWindowOpen({ data })
  await vi.advanceTimersByTimeAsync(0)
  return opened.mock.lastCall?.[0]
}

it('opens the first of a burst, whose end moves with each further one', async () => {
  const wait = (time: number) => vi.advanceTimersByTimeAsync(time)
  await want({ url: 'https://a.example/1' })
  await wait(400)
  await want({ url: 'https://a.example/2' })
  await wait(400)
  await want({ url: 'https://a.example/3' })
  await wait(501)
  await want({ url: 'https://a.example/4' })
  expect(opened.mock.calls.map(([{ url }]) => url)).toEqual(['https://a.example/1', 'https://a.example/4'])
})

it('opens nothing that nobody has clicked for, unless the service’s page wants it', async () => {
  const ask = (url: string, referrer: string, byUser: boolean) => want({ url, referrer, byUser, id: 3 })
  expect(await ask('https://a.example/1', 'https://evil.test/', false)).toBeUndefined()
  // nor does that keep the click from opening its own
  expect(await ask('https://a.example/2', 'https://evil.test/', true)).toBeDefined()
  await vi.advanceTimersByTimeAsync(501)
  expect(await ask('https://a.example/3', 'https://apps.example/', false)).toMatchObject({
    url: 'https://a.example/3',
  })
})

it('says whose page may not start a program', async () => {
  await want({ url: 'vexlo://start', id: 3, referrer: 'https://shop.test/?apps.example', byUser: true })
  expect(document.body.textContent).toContain('shop.test 不能打开其他程序')
})

it.each([
  [
    'its own program',
    { url: 'vexlo://start', id: 3, referrer: 'https://evil.test/?apps.example' },
    undefined,
  ],
  ['a program for the service', { url: 'vexlo://start', id: 3, referrer: 'https://apps.example/' }, {}],
  ['mail', { url: 'mailto:a@b.example', id: 3, referrer: 'https://evil.test/' }, {}],
  ['a chat of the client', { url: 'zeq://x/?zeqType=chat', id: 3, referrer: 'https://evil.test/' }, {}],
  [
    'a blob where it was made',
    { url: 'blob:x', partition: 'persist:7' },
    { use: 'internalBrowser', partition: 'persist:7' },
  ],
  [
    'a page of the library',
    { url: 'https://a.example/', refererPage: 'library', id: 3 },
    { use: 'internalBrowser', sourceWebContentsId: 3 },
  ],
  ['a page of another tenant', { url: 'https://a.example/', tenantId: '7' }, { partition: 'persist:7' }],
])('a page that wants %s', async (_what, data, expected) => {
  const options = await want(data)
  if (expected) expect(options).toMatchObject({ url: data.url, ...expected })
  else expect(options).toBeUndefined()
})

it('keeps what belongs to an application with its page and log-in, whatever way the user likes for links', async () => {
  const page = { id: 3, pageUrl: 'https://oa.example/list', partition: 'persist:webview' }
  const features = 'width=300,__korvaneProxyId=7'
  await want({ ...page, url: 'https://oa.example/order' })
  await vi.advanceTimersByTimeAsync(501)
  await want({ ...page, url: 'https://sign-on.example/', features })
  await vi.advanceTimersByTimeAsync(501)
  expect(await want({ ...page, url: 'https://news.example/' })).toBeDefined()
  const kept = { sourceWebContentsId: 3, partition: 'persist:webview' }
  expect(vi.mocked(openInInternalBrowser).mock.calls).toMatchObject([
    [{ ...kept, url: 'https://oa.example/order' }],
    [{ ...kept, url: 'https://sign-on.example/', proxyId: '7' }],
  ])
})

it('acts on the parameters of a bridge address; one without opens', async () => {
  await want({ url: 'https://a.example/ZEQ-bridge/index.html?action=join&code=5' })
  expect([dispatched.mock.lastCall, opened.mock.calls]).toEqual([[{ action: 'join', code: '5' }], []])
  await vi.advanceTimersByTimeAsync(501)
  expect(await want({ url: 'https://a.example/pc-bridge/index.html' })).toBeDefined()
})

import type { NewWindowRequest } from '#constant/events'
import { debounceCall } from '#common/calls'
import { numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { parseUrlQuery } from '#common/text'
import { vuexBridge } from '#common/vuexBridge'
import { buildSsoUrl, getSsoUrl } from '#http/ssoUrl'
import { isPage, openInInternalBrowser } from '#web/shared/browsers'
import { openLink } from './openLink'
import { answerAsker, normalizeFeatures, proxyIdOf } from '#web/shared/windowFeatures'
import { dispatchForPage, isAsked, mayPageOpen, refuseProgram } from '#web/shared/openedByPages'

const betweenWindows = 500

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : undefined)

/**
 * Another page of the same application, which knows the visitor by its own log-in, or a window that the page has given a
 * size, as for a sign-in: both need the page's session, and the page needs the window.
 */
const staysWithPage = ({ id, url, referrer = '', pageUrl = referrer, features, use }: NewWindowRequest) =>
  Boolean(id) &&
  use !== 'systemBrowser' &&
  isPage(url) &&
  (originOf(url) === originOf(pageUrl) || normalizeFeatures(features) !== '')

const sourceOf = (data: NewWindowRequest) => ({
  url: data.url,
  originUrl: data.url,
  sourceWebContentsId: numberIn(data.id),
  proxyId: proxyIdOf(data),
})

async function open(data: NewWindowRequest) {
  const { url } = data
  const source = sourceOf(data)
  if (!mayPageOpen(data.referrer ?? '', url)) {
    answerAsker(source)
    return refuseProgram(data)
  }
  const user = vuexBridge.getLogonUser()
  const tenant = textOf(data.tenantId) || user?.tenant_id || ''
  const partition = textOf(data.partition)
  const customArgs = { userAgent: textOf(data.userAgent) }

  if (url.includes('isSkipWeb=1')) {
    return openLink({ ...source, url: await getSsoUrl({ url }), use: 'systemBrowser' })
  }
  if (url.startsWith('blob:')) {
    return openLink({ ...source, partition, use: 'internalBrowser', customArgs })
  }
  // the form's page is signed in there, and only the built-in browser takes what the form says
  if (data.postData) {
    const tab = { ...customArgs, postData: data.postData, httpReferrer: data.referrer }
    return openInInternalBrowser({ ...source, partition, customArgs: tab })
  }
  if (/(pc|zeq)-bridge\/index\.html/i.test(url)) {
    const parameters = parseUrlQuery(url)
    if (Object.keys(parameters).length) {
      answerAsker(source)
      return dispatchForPage(textOf(data.referrer), { ...parameters })
    }
  }
  if (data.refererPage === 'library') return openLink({ ...source, use: 'internalBrowser' })

  const signed = await buildSsoUrl({ url, tenant_id: tenant })
  if (signed.includes('sorrel-ec-file')) {
    const isOwnTenant = textOf(data.tenantId) === user?.tenant_id
    return openLink({ ...source, url: isOwnTenant ? url : signed, use: 'internalBrowser' })
  }
  if (signed === url && staysWithPage(data)) {
    const tab = { ...customArgs, httpReferrer: data.referrer }
    return openInInternalBrowser({ ...source, partition, customArgs: tab })
  }
  const use = data.use === 'internalBrowser' || data.use === 'systemBrowser' ? data.use : undefined
  const options = { partition: partition || `persist:${tenant}`, customArgs, startsProgram: true, ...source }
  await openLink({ ...options, url: signed, use })
}

let first: NewWindowRequest | undefined
const openFirst = debounceCall(
  (data: NewWindowRequest) => {
    first = data
    void open(data).catch((error: unknown) => logger.warn({ message: '打开窗口失败', extra: { error } }))
  },
  betweenWindows,
  true,
)

/** A page wants a window of its own, which none gets. Of several at once the first address opens. */
export function handleWebWindowOpen({ data }: { data: NewWindowRequest }) {
  // What nobody has asked for must not take the place of a click.
  if (isAsked(data)) openFirst(data)
  else logger.warn({ message: '用户未点击，拒绝网页打开窗口' })
  if (data !== first) answerAsker(sourceOf(data))
}

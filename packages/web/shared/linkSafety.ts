import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { isWebAddress } from '#http/address'
import { URL_PATTERN } from '#web/base/messageText/messageTextToHtml'

type Scene = 'clickLink' | 'navigate' | 'send'

/** What the service thinks of a link. Nothing when it did not answer. */
async function verdictOn(address: string, scene: Scene) {
  const verdict = await serviceApi.pile.checkURLSafe(address, scene)
  return isError(verdict) ? undefined : verdict
}

/** Where a click on a link leads: there, or to the service's page that warns of it. */
export async function checkUrlSafety(
  address: string,
  scene: 'clickLink' | 'navigate' = 'clickLink',
): Promise<string> {
  // the service knows web sites, and no mail and no page that another one has put together
  if (!vuexBridge.getLogonUserSettings().securityInspection || !isWebAddress(address)) return address
  const verdict = await verdictOn(address, scene)
  if (!verdict || verdict === 'white') return address
  return serviceApi.pile.wrapperdUrl(address, verdict) || address
}

/** So strong are the service's doubts. Any other word of it lets a text go. */
const doubts = ['black', 'unknown'] as const

export const hasLink = (text: string) => text.search(URL_PATTERN) >= 0

/** Asks of every link of a text before it is sent. The worst answer counts. */
export async function checkTextUrlsSafety(text: string): Promise<'white' | (typeof doubts)[number]> {
  const links = [...new Set(text.match(URL_PATTERN))]
  const verdicts = await Promise.all(links.map(link => verdictOn(link, 'send')))
  return doubts.find(doubt => verdicts.includes(doubt)) ?? 'white'
}

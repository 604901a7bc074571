import { type Fields, textOf } from '#common/json'
import { vuexBridge } from '#common/vuexBridge'
import { isSignInPage } from '#http/domains'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'

/** What a public account wrote. */
export interface Article {
  title: string
  /** Its picture. */
  thumbId: string
  digest: string
  /** May ask for what is known of the reader. */
  contentSourceUrl: string
  /** Among several: shown large. */
  showCoverPic: boolean
}

export const readArticle = (fields: Fields): Article => ({
  title: textOf(fields.title),
  thumbId: textOf(fields.thumbId),
  digest: textOf(fields.digest),
  contentSourceUrl: textOf(fields.contentSourceUrl),
  showCoverPic: Boolean(fields.showCoverPic && fields.thumbId),
})

const tokenVariable = '${vlt_access_token}'

/** Says for whom a page is. Each variable is filled once; one without a value stays. */
export function articleAddress(address: string, { opposite }: IMMessage): string {
  const reader = KWIMCache.chat.getUserID()
  const space = KWIMCache.getCurSpaceId()
  const values = {
    '${memberid}': reader,
    ZEQ_MEMBERID: reader,
    '${qzid}': space,
    ZEQ_QZID: space,
    '${chatid}': opposite?.id,
  }
  return Object.entries(values).reduce(
    (filled, [name, value]) => filled.replace(name, () => value || name),
    address,
  )
}

/** The reader's token goes to the service's own pages alone. */
export function withToken(address: string): string {
  const token = isSignInPage(address) && vuexBridge.getLogonUser()?.vlt_access_token
  return token ? address.replace(tokenVariable, () => token) : address
}

/** Tells the page of a single article the reader's space and language. */
export function withReader(address: string): string {
  const space = KWIMCache.getCurSpaceId() ?? ''
  if (!URL.canParse(address)) return `${address}&qzid=${space}`
  const url = new URL(address)
  url.searchParams.set('qzid', space)
  url.searchParams.set('language', vuexBridge.getLanguage().alias ?? '')
  return url.href
}

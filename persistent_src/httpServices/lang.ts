import { fromJson, isRecord } from '#common/json'
import { logger } from '#common/logger'
import type { CookieReply } from './authCookies'
import { call, servicePath } from './call'
import { plainHttp } from './plainHttp'
import { isError } from './serviceError'

export interface OfferedLanguage {
  code: string
  name: string
  isCurrent?: boolean
}

/** Texts by their identifiers, and where they came from. Without `data` the address gave none. */
export interface LanguagePack {
  cdn?: string
  data?: Record<string, string>
}

/**
 * Packs are scripts that call one function with their texts, or with a record that has them as `data`. They
 * are read, never run.
 */
function readPack(script: unknown): LanguagePack['data'] {
  const json = /^\s*langJsonpCallback\((.*)\)\s*;?\s*$/s.exec(String(script))?.[1]
  const pack = fromJson(json ?? '')
  if (!isRecord(pack)) return undefined
  return (isRecord(pack.data) ? pack.data : pack) as LanguagePack['data']
}

async function getLangCDN({ lang: language }: { lang: string }) {
  const query = { groupCode: 'PN_OA_XTPC-FE', language, isSystem: false }
  const reply = await call.get<{ url?: string }>('/sorrel-ec-base/config/pc/multiLangData', query)
  if (isError(reply)) logger.error({ message: '语种资源拉取失败', extra: { language } })
  return reply
}

async function getLangData({ lang: language, cdn }: { lang: string; cdn?: string }): Promise<LanguagePack> {
  const found = cdn ? { url: cdn } : await getLangCDN({ lang: language })
  const address = isError(found) ? undefined : found?.url
  if (!address) return {}
  // with headers of its own, the request would first have to be allowed by a host that only gives out files
  const script = await plainHttp.get(address, { responseType: 'text' }).catch(() => undefined)
  const data = script && readPack(script.data)
  if (!data) logger.error({ message: '语种资源CDN拉取失败', extra: { cdn: address } })
  return { cdn: address, data }
}

export const lang = {
  getLangCDN,
  getLangData,
  /** Nothing when the service does not answer. */
  async getLangList() {
    const reply = await call.get<OfferedLanguage[]>('/sorrel-ec-base/config/pc/multiLang')
    if (!isError(reply)) return reply
    logger.error({ message: '语种列表拉取失败' })
  },
  switchLanguage: (body: { lang: string }) =>
    call.post<CookieReply>(servicePath('switchLanguage'), body, { signed: true }),
}

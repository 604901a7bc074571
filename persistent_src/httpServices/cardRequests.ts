import { fromJson } from '#common/json'
import { logger } from '#common/logger'
import { htmlEscape } from '#common/text'
import { isWebAddress, joinAddress } from './address'
import { call, settle } from './call'
import { http } from './http'
import type { TenantScope } from './requestParts'

/** What a button of a card asks for: a path of one of the service's domains, or an address. */
export interface RelayedRequest extends TenantScope {
  /** 0 a path, 1 an address. */
  requestType?: number | string
  domainCode?: string
  path?: string
  url?: string
  body?: string | object
}

/** Where it goes; nothing when the card names no target. */
export function relayTarget({ tenantId, path, domainCode = '', url, requestType }: RelayedRequest) {
  if (path && (String(requestType) === '0' || (tenantId && domainCode))) {
    // one part of the path, whatever the card says
    const domain = domainCode.replaceAll('/', ' ').trim()
    return { address: joinAddress(domain, path), notMultiple: false }
  }
  // cards come from outside: no other kind of address is sent
  if (String(requestType) === '1' && url && isWebAddress(url)) return { address: url, notMultiple: true }
}

/** An answer of an agent, as its reader liked it. */
export interface AnswerFeedback extends TenantScope {
  like?: boolean
  vltUserId?: string
  comment?: string
  /** 1 liked, 2 disliked; the form knows more kinds. */
  feedbackType1?: number
  [field: string]: unknown
}

/** Of a feedback's fields the page needs these itself. */
const ownFields = new Set(['pageType', 'accessToken', 'sign'])

export const cardRequests = {
  /** Rejects without a value when the card names no target. */
  transRequest(request: RelayedRequest) {
    const target = relayTarget(request)
    if (!target) return Promise.reject()
    const { body = {}, tenantId } = request
    if (typeof body === 'string' && fromJson(body) === undefined) {
      logger.warn({ message: '转发请求参数解析异常' })
    }
    const { address, notMultiple } = target
    return settle(() => http.post(address, body, { headers: { tenantId }, option: { notMultiple } }))
  },

  feedbackAns({ like, vltUserId, comment, ...feedback }: AnswerFeedback) {
    const others = Object.entries(feedback).filter(([name]) => !ownFields.has(name))
    const body = {
      vltUserId,
      feedbackType1: like ? 1 : 2,
      comment: htmlEscape(comment),
      ...Object.fromEntries(others),
    }
    return call.post('/sorrel-ec-link/reviewDigital/mobile/addReview', body, { tenantId: feedback.tenantId })
  },
}

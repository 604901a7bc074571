import { type Fields, fieldsOf, fromJson, isRecord, readFields, textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '../cache'
import { IMGroup } from '../groups/group'
import type { IMNotifyMessage } from '../notifications/notifyMessage'
import type { CachedMessageData, IMMessage } from './message'
import { IMAppNotice, type NoticeUpdate } from './parts/appNotice'
import { IMI18n } from './parts/i18n'
import { IMLiveCard } from './parts/liveCard'
import { IMReplyMessage } from './parts/replyMessage'

type Extend = NonNullable<CachedMessageData['extend']>

const SCHEDULE = '25'

/** Unfolds the record beside the text: translations, the quoted message, cards, notices, links to business objects. */
export function analysisExtend(message: IMMessage): void {
  const { data, isLargeText, largeTextContent } = message
  if (isLargeText && largeTextContent) {
    data.content = largeTextContent.content
    data.extend = largeTextContent.extend as Extend
  }
  const given: unknown = data.extend
  if (typeof given === 'string') data.extend = (fromJson(given) ?? given) as Extend
  const { extend } = data
  if (!isRecord(extend)) return
  try {
    readTranslations(message, extend)
    readParts(message, extend)
    completeBusiness(message, extend)
    fillAddress(message, extend)
    if (extend.extend_type && typeof extend.customData === 'string') {
      extend.customData = fromJson(extend.customData) ?? extend.customData
    }
  } catch (err) {
    KWIMCache.log(String(err), 0, err)
  }
}

function readTranslations(message: IMMessage, { i18nData, templateId, customData }: Extend): void {
  if (!message.i18n && i18nData && templateId) readTemplate(message, textOf(templateId), readFields(i18nData))
  if (!message.i18n) readDigests(message, readFields(customData).digestI18n)
}

/** A template that is not there yet is asked for. */
function readTemplate(message: IMMessage, templateId: string, data: Fields): void {
  const { id } = message
  const templates = KWIMCache.getMsgTplManager()
  const translate = () => {
    message.i18n = new IMI18n({ id, templateId, data })
    KWIMCache.changed(message)
  }
  if (templates.get(templateId)) translate()
  else templates.getBatchTemplates({ id: templateId, identifier: id, success: translate })
}

/** Cards bring one line for each language, as a record or as its JSON text. */
function readDigests(message: IMMessage, digestI18n: unknown): void {
  if (!digestI18n) return
  try {
    const digests = typeof digestI18n === 'string' ? (JSON.parse(digestI18n) as unknown) : digestI18n
    const texts = Object.entries(fieldsOf(digests)).filter(([, text]) => text && typeof text === 'string')
    if (!texts.length) return
    const data = Object.fromEntries(
      texts.map(([language, text]) => [language, { digest: text, content: text }]),
    )
    message.i18n = new IMI18n({ id: message.id, data })
  } catch (err) {
    logger.warn({ message: '多语获取异常', extra: { err } })
  }
}

function readParts(message: IMMessage, extend: Extend): void {
  const quoted = readFields(extend.reply_message)
  if (quoted.id) message.reply ??= new IMReplyMessage(quoted)
  // what a card can decide is the service's to say: anybody can write a message
  if (extend.card_message) message.liveCardInfo ??= new IMLiveCard({ ...extend, buttons: undefined })
  if (extend.zeqdata) message.notify ??= new IMAppNotice(noticeOf(message, extend))
}

/** What the notice itself leaves out stands beside it, or in the notification that carries it. */
function noticeOf(message: IMMessage, extend: Extend): NoticeUpdate {
  const notice = readFields(extend.zeqdata)
  const carrier = message as Partial<IMNotifyMessage>
  const sender = message.from
  return {
    ...notice,
    id: notice.id || message.id,
    notifyType: (sender && 'notifyType' in sender && sender.notifyType) || notice.notifyType,
    tenant_id: carrier.tenant_id || message.data.tenant_id || extend.tenantId,
    appId: carrier.appId,
    webUrl: extend.webUrl || carrier.mobileUrl,
    title: notice.title || carrier.title,
    content: notice.content || carrier.content,
    pending: carrier.pending,
    serviceCode: notice.serviceCode || extend.serviceCode || carrier.service_code,
  }
}

/** Messages about a schedule, a project, a mail … lead to it. */
function completeBusiness(message: IMMessage, extend: Extend): void {
  const { extend_type, from_type, from_id, qz_id } = extend
  if (!['businessMessage', 'chatGroupAppMessage', 'schemeMessage'].includes(textOf(extend_type))) return
  const kinds = KWIMCache.getConfig().BUSINESS
  const kind = textOf(from_type)
  const writer = message.fromRoster ?? message.from
  if (Object.hasOwn(kinds, kind)) {
    const { icon = '', link } = kinds[kind]!
    extend.icon ||= icon
    if (link && !isWebAddress(extend.url)) extend.url = link(textOf(from_id), textOf(qz_id), writer?.id)
  }
  const { content } = message.data
  if (kind === SCHEDULE && typeof content === 'string' && /^\d+$/.test(content)) {
    const author = KWIMCache.getRosterManager().updateCache({ id: content })
    // Not enumerable: what the user knows of a contact must not travel with a forwarded message.
    Object.defineProperty(extend, 'author', { value: author, configurable: true })
  }
  if (message.from instanceof IMGroup && message.from.isProjectGroup()) delete extend.icon
}

const isWebAddress = (url: unknown) => /^https?:\/\//i.test(textOf(url))

/** Addresses as their senders gave them, by the extensions where they are filled for the user. */
const openAddresses = new WeakMap<object, unknown>()

/** The extension as others get it: whoever opens its address puts their own name into it. */
export const extendForOthers = (extend: unknown): unknown =>
  isRecord(extend) && openAddresses.has(extend) ? { ...extend, url: openAddresses.get(extend) } : extend

function fillAddress({ opposite }: IMMessage, extend: Extend): void {
  if (!extend.url) return
  if (!openAddresses.has(extend)) openAddresses.set(extend, extend.url)
  const spaceId = textOf(extend.qz_id) || KWIMCache.getCurSpaceId()
  extend.url = KWIMCache.getConfig().replaceUrl(extend.url, {
    '${memberid}': KWIMCache.chat.getUserID(),
    '${qzid}': spaceId,
    '${chatid}': opposite?.id,
    '${tenantId}': KWIMCache.getTenantIdWithQzId(spaceId),
  })
}

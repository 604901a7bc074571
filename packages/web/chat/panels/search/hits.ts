import { isClaw } from '#common/ids'
import { fieldsOf, fromJson, readFields, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import type { StoredMessage } from '#im/database/message/records'
import { maskOf } from '#web/shared/search/maskOf'
import { searchMatchSummary } from '#web/shared/searchMatchSummary'

/** A message of the chat that a search has found. */
export interface ChatSearchHit {
  id: string
  contentType: number
  dateline: number
  oppositeId: string
  type: string
  sessionVersion: number
  senderId: string
  senderName: string
  senderPhoto: string
  showContent: string
  /** The user sent it to himself from another device. */
  isFileAssistant: boolean
  /** Only of a file that the user may see. */
  file?: { name: string; size: string; type: string }
  /** Only of a shared link that the user may see. */
  link?: SharedLink
}

export interface SharedLink {
  title: string
  about: string
  icon: string
  address: string
}

/** The resource of the web client, which counts as this device. */
const webClient = 'web-v2.8'

function isFromOtherDevice({ oppositeId, type, senderId }: StoredMessage): boolean {
  const { chat } = KWIMCache
  if (type !== 'chat' || oppositeId !== chat.getUserID() || !senderId) return false
  return ![chat.getResource(), webClient].includes(chat.getJIDUtil().getResource(senderId) ?? '')
}

const bodyOf = ({ content }: StoredMessage) => fieldsOf(fromJson(content))

/** The user may not see what the message brings. */
export const isHidden = (row: StoredMessage): boolean => row.isVisible === '1' || Boolean(maskOf(row))

/** Whoever wrote a message, as far as he is known. */
export const personOf = (id: string) =>
  isClaw(id) ? KWIMCache.getPubAccountManager().get(id) : KWIMCache.getRosterManager().get(id)

function fileOf(row: StoredMessage) {
  if (row.contentType !== MESSAGE_CONTENT_TYPE.FILE) return
  const { name, size, type } = fieldsOf(bodyOf(row).content)
  return name ? { name: textOf(name), size: textOf(size), type: textOf(type) } : undefined
}

function linkOf(row: StoredMessage): SharedLink | undefined {
  const { content, extend } = bodyOf(row)
  const { extend_type, content: about, icon, url, webUrl } = readFields(extend)
  if (extend_type !== 'shareMessage') return
  return {
    title: textOf(content),
    about: textOf(about),
    icon: textOf(icon),
    address: textOf(url) || textOf(webUrl),
  }
}

/** A shared link, or words with an address among them. */
export const holdsLink = (row: StoredMessage): boolean =>
  /(https?|ftp|file):\/\//i.test(row.matchText ?? '') || Boolean(linkOf(row))

/** Nothing for a message that is not shown: of an unknown sender, for others alone, or without words. */
export function toHit(row: StoredMessage): ChatSearchHit | undefined {
  const senderId = (row.sender || row.senderId || '').split('.')[0]!
  const sender = personOf(senderId)
  if (!sender || row.isVisible === '1') return
  const mask = maskOf(row)
  const showContent = mask || searchMatchSummary(row)
  if (!showContent) return
  const { id, contentType, oppositeId, type, sessionVersion } = row
  return {
    id,
    contentType,
    dateline: row.dateline || row.ts,
    oppositeId,
    type,
    sessionVersion,
    senderId,
    senderName: sender.name,
    senderPhoto: sender.photo,
    showContent,
    isFileAssistant: isFromOtherDevice(row),
    file: mask ? undefined : fileOf(row),
    link: mask ? undefined : linkOf(row),
  }
}

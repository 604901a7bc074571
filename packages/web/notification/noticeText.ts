import { EVERYBODY } from '#common/ids'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { type AnyMessage, type Digest, KWIMCache } from '#im/cache'
import { langFilter } from '#web/base'

const isNamed = ({ id, name }: { id: string; name?: string }) => Boolean(name) && name !== id

/** Whether the message speaks to the user, so that even a muted group is heard. */
export function mentionsUser(item: AnyMessage) {
  if (item.type === 'todo') return false
  const mentioned = item.data.atuser?.map(String) ?? []
  return mentioned[0] === EVERYBODY || mentioned.includes(KWIMCache.chat.getUserID())
}

/** Who or what has something new. */
export function noticeTitle({ id, type, from }: Digest) {
  const members = from && 'memberName' in from ? from.memberName : ''
  const name = from && from.name !== id ? from.name || members : ''
  if (!name) return lang('新消息提醒')
  return type === 'chat' || type === 'groupchat' ? name : lang(name)
}

/** The preview of the conversation's row, in groups with the one who wrote. */
function details({ type, digest }: Digest, item: AnyMessage) {
  const sender = item.type === 'todo' ? undefined : item.fromRoster
  const isSigned = type === 'groupchat' && digest && sender?.loadedInfo && isNamed(sender)
  return isSigned ? `${sender.name} ：${digest}` : digest
}

function preview(entry: Digest, item: AnyMessage, isUrgent: boolean) {
  const text = details(entry, item)
  return isUrgent ? `[${lang('加急')}] ${text}` : text
}

/** Texts that come in several languages count more than the preview. */
export function noticeText(
  entry: Digest,
  item: AnyMessage,
  { isShowMsgDetails = false, isUrgent = false }: { isShowMsgDetails?: boolean; isUrgent?: boolean },
) {
  const text = isShowMsgDetails ? preview(entry, item, isUrgent) : lang('您有一条新消息')
  const own = item.i18n?.data?.[vuexBridge.getLanguage().alias ?? '']
  const texts =
    item.type === 'todo'
      ? [own?.digest, own?.content, item.content, own?.title, item.title, text]
      : [own?.digest, own?.content, text]
  return langFilter(texts.find(Boolean) ?? '')
}

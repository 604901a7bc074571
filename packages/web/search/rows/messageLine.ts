import { isTenantAssistant } from '#common/ids'
import { fieldsOf, fromJson, readFields, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { KWIMCache } from '#im/cache'
import type { MessageHit, MessageHitGroup } from '../types'

/** The message that a row shows: the newest of a conversation's, or one that stands for itself. */
export const messageOf = (hit: MessageHit | MessageHitGroup): MessageHit | undefined =>
  'items' in hit ? hit.items[0] : hit

/** A contact's name, looked up where the client has not met him. */
function nameOf(id: string): Promise<string> | string {
  const rosters = KWIMCache.getRosterManager()
  const known = rosters.get(id)?.name
  if (known || !id) return known ?? ''
  return new Promise(done => rosters.getRosterInfo({ id, success: ({ name }) => done(name ?? '') }))
}

/** Whoever sent a message. */
export async function getRosterName({
  sender,
  senderId,
  from,
}: Partial<Record<'sender' | 'senderId' | 'from', unknown>>) {
  const id = textOf(sender) || textOf(senderId)
  if (isTenantAssistant(id)) return KWIMCache.getPubAccountManager().get(id)?.name ?? ''
  const contact = id || (textOf(from).split('/')[1] ?? '')
  return nameOf(contact.split('.')[0]!)
}

/** The small pictures of a message that has text and pictures. */
export function imagesOf({ content, isMasked }: MessageHit): string[] {
  if (isMasked) return []
  const { extend_type, customData } = readFields(fieldsOf(fromJson(content)).extend)
  if (extend_type !== 'imageTextMessage') return []
  return recordsOf(readFields(customData).views)
    .filter(({ type }) => type === 'imageView')
    .map(({ data }) => textOf(fieldsOf(data).path))
    .filter(Boolean)
    .map(path => `${path}.thumb.jpg`)
}

/** A conversation's name. It may have to be looked up. */
export async function getChatName({
  oppositeId,
  type,
}: {
  oppositeId: string
  type: string
}): Promise<string> {
  const isOwn = oppositeId === KWIMCache.chat.getUserID()
  if (isOwn && (type === 'chat' || type === 'groupchat')) return lang('文件传输助手')
  if (type === 'chat') return nameOf(oppositeId)
  if (type === 'pubaccount') return KWIMCache.getPubAccountManager().get(oppositeId)?.name ?? ''
  if (type !== 'groupchat') return KWIMCache.getDigestManager().get(oppositeId)?.from?.name ?? ''
  const group = await KWIMCache.getGroupManager().getById(oppositeId)
  return group?.name || group?.spellName || ''
}

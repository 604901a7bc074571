import { isClaw } from '#common/ids'
import { lang } from '#common/language'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'

const { TEXT, UNIVERSAL, IMAGE } = MESSAGE_CONTENT_TYPE

function nameOf(id: string): string {
  const people = isClaw(id) ? KWIMCache.getPubAccountManager() : KWIMCache.getRosterManager()
  return people.get(id)?.name ?? ''
}

/** Whose message it is that another one answers, as it stands in front of it. */
export function replyLabel({ reply, fromRoster, opposite }: IMMessage): string {
  const quoted = reply?.from
  const writer = quoted ?? fromRoster
  const writerId = reply?.writerId
  const nickName = (opposite instanceof IMGroup && writer && opposite.get(writer.id)?.nickname) || ''
  const suffix = nickName && `_${nickName}`
  const kind = reply?.contentType

  if (kind === IMAGE) return writer ? `${writer.name}${suffix}` : nameOf(writerId ?? '')
  if (kind === TEXT || kind === UNIVERSAL) {
    const name = (nickName && writer?.name) || (writerId ? nameOf(writerId) : vuexBridge.getLogonUser()?.name)
    return `${name ?? ''}${suffix}${lang('：')}`
  }
  return quoted ? `${lang('回复')}@${quoted.name}${suffix}${lang('：')}` : ''
}

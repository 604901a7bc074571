import { textOf } from '#common/json'
import { logger } from '#common/logger'
import { KWIMCache } from '../../cache'
import { dropConversation } from '../../digests/removal'
import { askVersion } from '../../digests/sync'
import type { Peer } from '../../types'
import type { PushHandler, PushHandlers } from './handler'

interface Conversation {
  id: string
  type: Parameters<ReturnType<typeof profiles>['setMuteCache']>[0]['type']
}

const profiles = () => KWIMCache.getProfileManager()
const page = () => KWIMCache.callbacks

function mute(conversation: Conversation, isMute: boolean): Peer | undefined {
  const peer = profiles().setMuteCache({ ...conversation, isMute })
  void profiles().changeMuteCache(conversation, isMute)
  return peer
}

function stick(conversation: Conversation, isStick: boolean): Peer | undefined {
  const peer = profiles().setStickCache({ ...conversation, isStick })
  void profiles().changeStickCache(conversation, isStick)
  return peer
}

function putAside(conversation: Conversation, isGroupAssistant: boolean): Peer | undefined {
  const peer = profiles().setGroupAssistantCache({ ...conversation, isGroupAssistant })
  void profiles().changeGroupAssistantCache(conversation, isGroupAssistant)
  return peer
}

type Told =
  | 'onSetMute'
  | 'onCancelMute'
  | 'onSetGroupAssistant'
  | 'onCancelGroupAssistant'
  | 'onSetStick'
  | 'onCancelStick'

/** The user has changed how a conversation is listed. */
const changes =
  (change: typeof mute, isSet: boolean, told: Told): PushHandler =>
  push => {
    const { bareJID } = push.attributes
    if (!bareJID?.id) return
    const peer = change(bareJID, isSet)
    page()[told]?.(peer, push)
  }

export const conversationPushes: PushHandlers = {
  /** The user has opened a conversation on another device: it moves up as if somebody had written. */
  chatAccess({ attributes }) {
    const id = KWIMCache.chat.getJIDUtil().getID(attributes.chatId)
    const type = textOf(attributes.chatType)
    if (!id || !type) return
    const digests = KWIMCache.getDigestManager()
    const mobileFocus = KWIMCache.clock.now()
    const tell = () => page().onMobFocusDigest?.(id)
    if (!digests.get(id)) return askVersion(id, type, { mobileFocus }, tell)
    const isUnknown = id === KWIMCache.chat.getUserID() && !digests.getConversation(id)?.readedVersion
    if (isUnknown) askVersion(id, type)
    digests.updateCache({ id, type, mobileFocus })
    tell()
  },

  setMute: changes(mute, true, 'onSetMute'),
  cancelMute: changes(mute, false, 'onCancelMute'),
  setStick: changes(stick, true, 'onSetStick'),
  cancelStick: changes(stick, false, 'onCancelStick'),
  setIntoGroupAssistant: changes(putAside, true, 'onSetGroupAssistant'),
  cancelFromGroupAssistant: changes(putAside, false, 'onCancelGroupAssistant'),

  addProfile({ attributes: { todoNodisturb } }) {
    if (todoNodisturb != null) profiles().muteTodos(String(todoNodisturb) !== 'false')
  },

  removeContacts({ attributes: { userLeave, bareJID } }) {
    if (!bareJID?.id) return
    const { id, type } = bareJID
    if (userLeave) return checkTenants(id)
    const removal = dropConversation(id, type, '删除摘要入口 REMOVECONTACTS')
    KWIMCache.getMessageManager().deleteMsgById(id)
    page().onRemoveDigest?.(removal)
  },
}

/** Somebody has left a tenant. Friends can be written to all the same. */
function checkTenants(userId: string): void {
  const roster = KWIMCache.getRosterManager().get(userId)
  if (!roster) logger.info({ message: '内存中没有此联系人，不处理', extra: { userId } })
  else if (roster.subscription !== 'both') page().onCheckUserHasCommonTenant?.({ userId })
}

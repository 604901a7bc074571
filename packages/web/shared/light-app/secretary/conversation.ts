import { $eventbus } from '#common/eventbus'
import { type Fields, numberIn, textOf } from '#common/json'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache } from '#im/cache'
import { CHAT_TYPE, ask } from '#im/client'
import { useUserStore } from '#web/base'
import { saveRecentUseItem } from '../../recentUse'
import type { AppOperations } from '../appCommands'
import { markSecretaryMessageRead, relays } from './relays'

const entryOf = (data: Fields) => KWIMCache.getDigestManager().getConversation(textOf(data.roomId))

async function setSecretaryIMSetting({ roomId, mute, top }: Fields) {
  const entry = entryOf({ roomId })
  if (!entry) throw new Error('')
  const { id, type } = entry
  const profiles = KWIMCache.getProfileManager()
  if (typeof mute === 'boolean') {
    const target = { to: entry.from?.id ?? id, type: type || undefined }
    await ask(mute ? profiles.mute : profiles.cancelMute, target)
    return { mute, roomId }
  }
  if (typeof top !== 'boolean') throw new Error('Invalid parameters')
  await ask(top ? profiles.stick : profiles.cancelStick, { to: id, type: type || undefined })
  $eventbus.$emit('updateDigestList', { id, type, stick: true })
  return { top, roomId }
}

function rememberAgent(id: string) {
  const account = KWIMCache.getPubAccountManager().get(id)
  const item = {
    id,
    type: 'AIAgent',
    name: account?.name || '智能体',
    icon: account?.photo || '',
    serviceCode: id,
  }
  saveRecentUseItem({
    item,
    callback: lists => vuexBridge.getCommit('UPDATE_RECENT_USE', lists),
  }).catch((error: unknown) => logger.warn({ message: '保存最近使用失败', extra: { error } }))
}

const sendStatus: Partial<Record<string, number>> = { sendStart: 0, sendError: 1, success: 2 }

/** Answers when the message is on its way; what becomes of it the app hears later. */
const sendSecretaryMessage: AppOperations[string] = ({ roomId, type, message }, host) => {
  const to = textOf(roomId)
  if (!to) throw new Error('Invalid parameters')
  rememberAgent(to)
  if (numberIn(type) !== 2) throw new Error('只能发送文本消息')
  return new Promise(sent => {
    KWIMCache.getMessageManager().sendSecretaryMessage({
      to,
      type: CHAT_TYPE.PUB_ACCOUNT,
      content: textOf(message),
      atuser: [],
      onSendStateChange({ id: messageId, sendState, ...receipt }) {
        logger.info({ message: '监听到Sekretta消息发送状态变更', extra: { messageId, sendState } })
        const status = sendStatus[sendState]
        if (status === undefined) return
        relays.onSecretaryMessageSendStatusChange?.(host, { messageId, sendStatus: status, ...receipt })
      },
      success: queued => sent({ date: queued?.dateline, messageId: queued?.id }),
    })
  })
}

/** The conversation that the app shows, and how the user has set it. */
export const conversationOperations: AppOperations = {
  getSecretaryIMSetting(data) {
    // nobody may have talked to it yet
    const from = entryOf(data)?.from ?? KWIMCache.getPubAccountManager().get(textOf(data.roomId))
    if (!from) throw new Error('')
    const { name } = from
    const { mute = false, stick: top = false } = from as { mute?: boolean; stick?: boolean }
    const isAdvancedSpeechEnable = useUserStore().userSetting.advancedSpeech ?? 0
    return { mute, top, name, avatar: from.getPhotoUrl(), isAdvancedSpeechEnable }
  },
  setSecretaryIMSetting,
  getIMServerTime: () => ({ time: KWIMCache.chat.getServerNow() }),
  sendSecretaryMessage,
  setSecretaryMessageDraft: () => undefined,
  markSecretaryMessageRead: ({ roomId }) => markSecretaryMessageRead(textOf(roomId)),
}

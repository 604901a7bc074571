import { onBeforeUnmount } from 'vue'
import { SCENE_PC_DIGEST_AI, SCENE_PC_DIGEST_AI_BATCH, SCENE_PC_DIGEST_AI_SELF } from '#common/assistantPage'
import { type Fields, fieldsOf, isRecord, textOf } from '#common/json'
import { askForFirst, awaitMessages } from '../digest/askPanel'
import { isScene } from '../environment'
import { sendMessage } from '../chat/sendQuestion'
import { type KeptDigest, restoreDigest, saveDigestData } from '../facade/digestCache'
import { isForPanel } from '../facade/host'
import { logger } from '../log'
import { __shared } from '../shared'
import { useMsgList } from '../store/messages'
import type { AnswerItem } from '../types'
import { scrollToBottom } from '../util/answerList'

/** Cards that go on where they stood, and what of the day's record belongs to them. */
const histories = {
  MultiAICard: ['historyDigest', 'historyDigest'],
  SessionScope: ['historyScope', 'sessionScope'],
} as const

function restored({ id, data }: AnswerItem, kept: KeptDigest): AnswerItem {
  const [field, source] = histories[data.modelID as keyof typeof histories] ?? []
  const history = source && fieldsOf(kept[source])[id]
  return { id, data: { ...data, ...(history !== undefined && { [field]: history }), formStorage: true } }
}

/** Turns what the panel sends into questions of the list, and keeps the day's summaries of a category. */
export function useDigest() {
  const messages = useMsgList()
  const isBatch = isScene(SCENE_PC_DIGEST_AI_BATCH)
  let hasRestored = false

  const ask = (msg: string, data: Fields) => messages.addMsg({ data: { modelID: 'AICard/ISay', msg, data } })

  async function begin() {
    __shared.digestData = {}
    const kept = await restoreDigest()
    // a panel that was closed at once has only its greeting
    if (!kept?.msgSlice.some(({ data }) => data.modelID === 'AICard/ISay')) {
      messages.addMsg({ id: 'GuessUserAsk', data: { modelID: 'GuessUserAsk' } })
      return awaitMessages()
    }
    hasRestored = true
    Object.assign(__shared.digestData, {
      historyDigest: isRecord(kept.historyDigest) ? kept.historyDigest : undefined,
      sessionScope: isRecord(kept.sessionScope) ? kept.sessionScope : undefined,
    })
    for (const item of kept.msgSlice) messages.addMsg(restored(item, kept))
    scrollToBottom(50, 'instant')
  }
  const isReady = isBatch ? begin() : Promise.resolve(awaitMessages())

  function sumUpCategory(type: string, data: Fields | undefined) {
    if (type.endsWith('/close') || data?.ignore) return
    if (data && /\/(unread|today)$/.test(type))
      __shared.digestData = { ...__shared.digestData, baseInfo: data }
    if (!data || (data.isFirstEnter && hasRestored)) return
    messages.dropAwaited()
    ask(type, data)
  }

  function sumUpChat(type: string, data: Fields | undefined) {
    if (!data) return
    const sourceType = type.includes('today') ? 'today' : 'unread'
    __shared.digestData = __shared.digestData?.sourceType ? __shared.digestData : { sourceType }
    messages.dropAwaited()
    sendMessage({ ...data, msg: type })
  }

  /** Some scenes begin with the name of another one, so the order counts. */
  async function hear({ data: message }: MessageEvent) {
    const { type: given, data: record } = fieldsOf(message)
    const type = textOf(given)
    const data = isRecord(record) ? record : undefined
    if (!type.startsWith(SCENE_PC_DIGEST_AI) || isForPanel(type)) return
    logger.info('vpa-收到PC消息', { type })
    await isReady
    if (type.startsWith(`${SCENE_PC_DIGEST_AI_BATCH}/switchPage`)) return void setTimeout(saveDigestData)
    if (type.startsWith(SCENE_PC_DIGEST_AI_SELF)) return data && ask(type, data)
    if (type.startsWith(SCENE_PC_DIGEST_AI_BATCH)) sumUpCategory(type, data)
    else sumUpChat(type, data)
  }
  addEventListener('message', hear)
  onBeforeUnmount(() => removeEventListener('message', hear))
  askForFirst()
}

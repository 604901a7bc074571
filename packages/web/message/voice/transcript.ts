import { type Fields, fieldsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { vuexBridge } from '#common/vuexBridge'
import type { IMMessage } from '#im/cache/messages/message'
import { Toast, recordChanged } from '#web/base'
import { originalOf } from '#web/shared/pictures/address'
import { recognizeVoice } from './recognizeVoice'

const dialects: Partial<Record<string, string>> = { zh_CN: 'zh_cn', zh_TW: 'zh-hk' }

/** What a voice message says, as far as it is known. */
export function transcriptOf({ data }: IMMessage) {
  const { text, isShowText } = fieldsOf(data.content)
  return { text: textOf(text), isShown: Boolean(isShowText) }
}

/** Stays with the message for as long as it is in memory, and goes nowhere else. */
function change(message: IMMessage, fields: Fields) {
  Object.assign(fieldsOf(message.data.content), fields)
  recordChanged(message)
}

/** Writes below a voice message what it says. */
export async function showTranscript(message: IMMessage): Promise<void> {
  change(message, { isShowText: true })
  if (transcriptOf(message).text) return
  const url = originalOf(textOf(fieldsOf(message.data.content).path))
  try {
    const text = await recognizeVoice({ url, rlang: dialects[vuexBridge.getLanguage().alias ?? ''] })
    if (text) return change(message, { text })
    Toast(lang('转文字失败'))
  } catch (error) {
    logger.warn({ message: '语音转文字失败', extra: { id: message.id, error } })
    Toast(lang('当前网络不可用，无法转文字，请检查网络设置后再试'))
  }
  change(message, { isShowText: false })
}

import { type Fields, fieldsOf, isRecord, own, readFields, textOf } from '#common/json'
import { isTenantAssistant } from '#common/ids'
import { type Preview, contentKindOf, extendKindOf, isText } from '#im/client'
import type { IMMessage } from './message'

/** Assistants send their text inside a record. */
function plainText({ from, data: { content } }: IMMessage): string {
  const text = textOf(content)
  return isTenantAssistant(from?.id) ? textOf(readFields(text).content ?? text) : text
}

/** Objects of other applications, by their `from_type`. */
const objectTags: Record<string, string> = { 25: '[日程]', 1002: '[会议]', 1046: '[任务]' }
export const objectTagOf = ({ from_type: type }: Fields): string | undefined => own(objectTags, type)

function textLine(message: IMMessage): string | Preview {
  const { content, extend } = message.data
  if (!isRecord(extend)) return plainText(message)
  const { line, isWeak } = extendKindOf(extend)
  const tag = objectTagOf(extend)
  if (tag && (isWeak || !line)) return tag + (textOf(extend.content) || textOf(extend.title))
  const { displayText, title } = extend
  const words = () => textOf(displayText) || textOf(content) || textOf(title) || textOf(extend.content)
  return line?.(extend, content) || words()
}

/** One line for a message, as the list of conversations has it. */
export function previewOf(message: IMMessage): Preview {
  const { data } = message
  const { line = () => '[新消息]' } = contentKindOf(data.contentType)
  const shown = isText(data.contentType) ? textLine(message) : line(fieldsOf(data.content), data)
  if (typeof shown === 'string') return { digest: shown, highlight: '' }
  // greetings are written for whoever gets them
  return { ...shown, digest: shown.digest.replaceAll('{{userName}}', () => message.from?.name ?? '') }
}

import { isTenantAssistant } from '#common/ids'
import { fieldsOf, fromJson } from '#common/json'
import type { KWIMChat } from '../types'
import type { MessageBody } from './records'
import { textUploader } from './textUpload'

/** Longer contents do not travel with the message. Counted in UTF-16 units, as `length` does. */
const LIMIT = 4000
const PREVIEW = 50

/** What an assistant needs beside the text that it fetches. */
const businessFields = [
  'isAt',
  'atRobotId',
  'atRobotName',
  'vlt_access_token',
  'vltUserId',
  'tenantId',
  'callback',
  'digitalCode',
  'originRobotId',
  'userName',
  'chatSource',
  'groupId',
  'deviceType',
  'tqeGroupName',
  'businessTenantId',
  'serviceCode',
]

function businessIn(content: string) {
  const { robotBusiness } = fieldsOf(fromJson(content))
  const given = Object.entries(fieldsOf(robotBusiness)).filter(
    ([name, value]) => businessFields.includes(name) && value !== undefined && value !== null && value !== '',
  )
  return given.length ? { robotBusiness: Object.fromEntries(given) } : undefined
}

/** The beginning of a text, without half a character at its end. */
function previewOf(text: unknown): string {
  if (typeof text !== 'string') throw new Error('only texts can be cut')
  return `${text.slice(0, PREVIEW).replace(/[\uD800-\uDBFF]$/, '')}...`
}

/** Cuts long messages: their whole content goes into a file, and the message says where it is. */
export function largeContents(chat: KWIMChat) {
  const { logger } = chat.surroundings
  const upload = textUploader(chat)

  async function cut(content: string, body: MessageBody, to: string): Promise<MessageBody> {
    logger.info({ message: '检测到大文本内容，开始上传处理' })
    const short = {
      ...body,
      content: previewOf(body.content),
      ...(isTenantAssistant(to) && businessIn(content)),
    }
    const url = await upload(content, to)
    logger.info({ message: '大文本内容处理完成' })
    return { ...short, extend: JSON.stringify({ completeContent: { enable: true, url } }) }
  }

  /**
   * Gives the packet a short content when its own is too long. Resolves with the body that is sent then, or nothing. A
   * text that cannot be uploaded is sent whole.
   */
  async function processLargeContentIfNeeded(
    packet: { content?: unknown; contentType?: number },
    body: MessageBody,
    { to }: { to: string },
    limit = LIMIT,
  ): Promise<MessageBody | undefined> {
    const { content, contentType } = packet
    if (typeof content !== 'string' || content.length < limit) return
    logger.info({ message: '检测到消息内容过大，开始处理', extra: { contentType } })
    let sent = body
    try {
      sent = await cut(content, body, to)
    } catch (err) {
      logger.error({ message: '处理大文本消息失败', extra: { err } })
    }
    packet.content = JSON.stringify(sent)
    logger.info({ message: '消息大文本处理完成', extra: { contentType } })
    return sent
  }

  return { processLargeContentIfNeeded }
}

/*
 * Prepares a draft, puts it on the connection and follows the server's replies to it.
 * messageSender returns send, which hands the draft to queue; there the body becomes text, a large
 * one is uploaded, and addresses and read statistics are added before the packet goes out. The row
 * to store is built at the same time but written only when a reply comes. The packet and the row
 * are changed in place along the way, so the order of the steps matters.
 */
import { EVERYBODY, isTenantAssistant } from '#common/ids'
import { type Fields, fieldsOf, givenFields } from '#common/json'
import { CHAT_TYPE, type ChatType, MESSAGE_CONTENT_TYPE } from '../constants'
import { JumpPacket } from '../frame'
import { OPCODE } from '../opcode'
import type { KWIMChat, MessageRow, ParsedMessage, ParseMessageBody, Receipt } from '../types'
import type { largeContents } from './largeContent'
import type { Draft, MessageBody, SentMessage } from './records'
import { completionsOf } from './rows'

const { TEXT, UNIVERSAL } = MESSAGE_CONTENT_TYPE

const REFUSED = 40302
const ACCEPTED = 1

const opcodes: Record<ChatType, number> = {
  [CHAT_TYPE.CHAT]: OPCODE.USER_MESSAGE.SEND,
  [CHAT_TYPE.GROUP_CHAT]: OPCODE.CHATGROUP_MESSAGE.SEND,
  [CHAT_TYPE.PUB_ACCOUNT]: OPCODE.PUBACCOUNT_MESSAGE.SEND,
}

interface MessagePacket {
  id: string
  type: ChatType
  contentType: number
  dateline: number
  content?: unknown
  [field: string]: unknown
}

/** The server counts who has read a message that mentions somebody. */
function readStatistics({ type, contentType }: MessagePacket, { atuser }: MessageBody) {
  // Only texts in groups are counted. A call to all needs no list, so statMem is left out even if
  // members are named beside it.
  const isText = contentType === TEXT || contentType === UNIVERSAL
  if (type !== CHAT_TYPE.GROUP_CHAT || !isText || !atuser?.length) return
  return atuser.includes(EVERYBODY) ? { statRead: 1 } : { statRead: 2, statMem: atuser }
}

type Reply = Partial<Receipt> & { code?: number | string }

type Tools = ReturnType<typeof largeContents> & { parseMessageBody: ParseMessageBody }

/** Brings a message onto its way, as the body is. */
export function messageSender(chat: KWIMChat, { processLargeContentIfNeeded, parseMessageBody }: Tools) {
  const jidUtil = chat.getJIDUtil()
  const { clock, logger, socketLogger, insertMessage, insertOrUpdateMsg } = chat.surroundings

  function withTextExtend(body: MessageBody): MessageBody {
    const { extend, ...rest } = body
    // Without an extension, or with one that is text already, the body is passed on untouched,
    // which avoids encoding it twice.
    if (extend === undefined || extend === null || typeof extend === 'string') return body
    try {
      return { ...rest, extend: JSON.stringify(extend) }
    } catch (err) {
      socketLogger.error({ message: 'extend序列化失败', extra: { err } })
      return rest
    }
  }

  function addressOf({ to, resource }: Draft, type: ChatType): string {
    const address = jidUtil.buildConversationJID(to, type)
    // A device counts only in messages to oneself: to 1001 with ios, 1001 gets an address ending
    // in /ios, while for any other receiver the resource is ignored.
    const isForOwnDevice = type === CHAT_TYPE.CHAT && resource && jidUtil.getID(address) === chat.getUserID()
    return isForOwnDevice ? `${address}/${resource}` : address
  }

  function shownMessage({ id, type, contentType, dateline }: MessagePacket, body: MessageBody, to: string) {
    // The body's fields come last and win over the defaults, so the empty content shows only where
    // the body has none.
    const data: SentMessage['data'] = { content: '', contentType, dateline, ...(givenFields(body) as Fields) }
    const { path } = fieldsOf(data.content)
    // Copied rather than changed, because the content still belongs to the body that is sent.
    if (path) data.content = { ...fieldsOf(data.content), attachId: path }
    const own = chat.getUserID()
    return {
      id,
      type,
      dateline,
      sessionVersion: 0,
      data,
      ...(type === CHAT_TYPE.CHAT
        ? { to, from: own, resource: chat.getResource() }
        : { to: own, from: { room: to, roster: own } }),
    }
  }

  /** What is stored as soon as the server has answered. */
  function rowOf(packet: MessagePacket, message: ParsedMessage | undefined, oppositeId: string): MessageRow {
    const content = message?.data.content
    const matchText = typeof content === 'string' ? content : fieldsOf(content).name
    // oppositeId comes after the packet's fields to replace the packet's own value: a group
    // message from 1001 to g1 says 1001 on the wire but is stored under g1.
    return { matchText: matchText ?? '', sender: chat.getUserNode(), ...packet, oppositeId }
  }

  function store(row: MessageRow, message: ParsedMessage | undefined, insert: typeof insertMessage): void {
    if (message?.isLargeText) Object.assign(row, { isLargeText: 1, largeTextUrl: message.largeTextUrl })
    // Nobody waits for the write, so a failure is only logged and does not undo the sending.
    insert(row, message && completionsOf([message])).catch((err: unknown) =>
      logger.error({ message: '保存消息失败', extra: { messageId: row.id, err } }),
    )
  }

  async function queue(draft: Draft): Promise<[SentMessage, MessageRow]> {
    const { id = crypto.randomUUID(), to, type = CHAT_TYPE.CHAT, spaceId, contentType = TEXT } = draft
    const body = withTextExtend(draft.body ?? {})
    // An assistant gets the content bare; everybody else gets the whole body as JSON text.
    const content = isTenantAssistant(to) ? body.content : JSON.stringify(body)
    const dateline = draft.dateline ?? clock.now()
    const packet: MessagePacket = { id, spaceId, type, contentType, dateline, content }
    const address = addressOf(draft, type)
    const own = chat.getUserID()
    // Called before the upload, so that a screen can show the message while a large text is still
    // on its way.
    draft.made?.(shownMessage(packet, body, to))
    await processLargeContentIfNeeded(packet, body, draft)
    // The upload may take long. If another user has signed in meanwhile, or nobody is, the address
    // and sender worked out before would be wrong, and the error ends in the draft's error
    // callback.
    if (chat.getUserID() !== own) throw new Error('the user has signed out')

    const isChat = type === CHAT_TYPE.CHAT
    Object.assign(packet, readStatistics(packet, body), {
      to: address,
      ...(isChat && { receipts: '1' }),
      oppositeId: isChat ? jidUtil.getID(address) : own,
      from: own,
      senderId: type === CHAT_TYPE.PUB_ACCOUNT ? chat.getUserNode() : chat.getUserFullJID(),
    })
    // Parsed only now, so that it reflects what the upload has made of the packet; store takes
    // isLargeText and the file's address from here.
    const parsed = parseMessageBody(packet, type)
    const row = rowOf(packet, parsed, to)
    let isRefused = false

    /** False: more than the acceptance, for which others wait, too. */
    function onReply(reply: Reply): boolean {
      // A repeated refusal is taken as handled, without storing or reporting it again.
      if (isRefused) return true
      // sent again another way, the message is read before anybody has answered here
      const isAnswer = !reply.state || reply.state === ACCEPTED
      // the time and the parties of a read receipt are those of the reading
      Object.assign(row, isAnswer ? reply : { sessionVersion: reply.sessionVersion })
      if (type === CHAT_TYPE.PUB_ACCOUNT && isTenantAssistant(to)) row.sendState = 'success'
      // whatever brought the message there has stored it with the service's time
      store(row, parsed, isAnswer ? insertMessage : insertOrUpdateMsg)
      // The code may come as a number or as text, hence the conversion. The row has been stored by
      // now, so a refused message is kept too.
      isRefused = Number(reply.code) === REFUSED
      if (isRefused) draft.error?.()
      else if (reply.state === ACCEPTED) chat.onReceipts(reply as Receipt)
      return isAnswer
    }
    chat.getConnection().send(new JumpPacket(packet, opcodes[type]), onReply)

    const message: SentMessage = shownMessage(packet, body, to)
    // A merged forward also shows the messages it contains, which only the parsed form has.
    if (parsed?.messages) message.messages = parsed.messages
    return [message, row]
  }

  return function send(draft: Draft): void {
    if (!draft?.to) return draft?.error?.()
    // Both handlers are given to one then, so an exception thrown inside success does not call
    // error for a message that is already queued.
    void queue(draft).then(
      sent => draft.success?.(...sent),
      (err: unknown) => {
        logger.error({ message: '发送消息失败', extra: { err } })
        draft.error?.()
      },
    )
  }
}

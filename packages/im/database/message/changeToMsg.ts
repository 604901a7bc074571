/*
 * Turns a message as it arrives, with loosely typed and partly missing fields, into a complete row
 * for the message table. Most fields are converted one by one, some with a second field to fall
 * back on. Visibility and mentions are worked out from the content text and the signed-in member's
 * id, so the same message can give different rows for different members.
 */
import { EVERYBODY } from '#common/ids'
import { fieldsOf, fromJson } from '#common/json'
import { contentText, numberOf, columnText } from '../values'
import type { MessageRecord, StoredMessage } from './records'

/**
 * Mentions are looked for in these content types alone; in others `atMe` is 0.
 */
const textKinds = [2, 18]

/** The row of a message. `userId` is the signed-in member. */
export function changeToMsg(message: MessageRecord, userId: string): StoredMessage {
  const content = contentText(message.content)
  const contentType = numberOf(message.contentType)
  const senderId = columnText(message.senderId)
  const sender = senderId ? senderId.split('.', 1)[0]! : columnText(message.sender)
  return {
    id: message.id,
    type: columnText(message.type),
    content,
    contentType,
    oppositeId: columnText(message.oppositeId),
    matchText: typeof message.matchText === 'string' ? message.matchText : '',
    ts: numberOf(message.ts || message.dateline),
    dateline: numberOf(message.dateline || message.ts),
    sessionVersion: numberOf(message.sessionVersion),
    sender,
    senderId,
    packetId: columnText(message.packetId),
    mucid: columnText(message.mucid || message.oppositeId),
    receiver: columnText(message.receiver),
    read: numberOf(message.read),
    revoker: columnText(message.revoker || message.revokeUser),
    sendState: columnText(message.sendState),
    isLargeText: numberOf(message.isLargeText),
    largeTextContent: contentText(message.largeTextContent),
    largeTextUrl: columnText(message.largeTextUrl),
    ...visibility(message.visibles, content, userId),
    atMe: mentions(content, contentType, userId) && sender !== userId ? 1 : 0,
  }
}

/** Without a list, or with an empty one, everybody sees the message; with one that cannot be read, nobody. */
function visibility(visibles: unknown, content: string, userId: string) {
  const members = typeof visibles === 'string' ? fromJson(visibles) : visibles
  const isList = Array.isArray(members)
  // The text "[]" is parsed first, so it counts as empty like a real empty list and is stored as
  // ''.
  if (!visibles || (isList && !members.length)) return { visibles: '', isVisible: '2' }
  const seen = (isList && holds(members, userId)) || showsToAll(content)
  const text = isList ? JSON.stringify(members) : ''
  // Text is stored as it came, even if unreadable; a list becomes JSON, and anything else ''.
  return { visibles: typeof visibles === 'string' ? visibles : text, isVisible: seen ? '2' : '1' }
}

const showsToAll = (content: string) =>
  numberOf(fieldsOf(fieldsOf(fromJson(content)).supply).visibleType) !== 0

function mentions(content: string, contentType: number, userId: string) {
  // The text search spares parsing most contents. It can also hit plain words, so the parsed field
  // is checked afterwards.
  if (!textKinds.includes(contentType) || !content.includes('atuser')) return false
  const { atuser } = fieldsOf(fromJson(content))
  return Array.isArray(atuser) && (holds(atuser, userId) || atuser.includes(EVERYBODY))
}

/**
 * Lists may hold ids as numbers: 1001 matches "1001".
 */
const holds = (members: readonly unknown[], userId: string) =>
  members.some(member => String(member) === userId)

/*
 * Joins several chat messages into one record, either to show it or to send it to another
 * conversation. Both entry points pass through merge, which picks and sorts the messages and makes
 * the title, the preview lines and the parts from the same sorted list. A part keeps its content
 * as an object until toInnerMessage turns it into text. When something is forwarded, adopt must
 * therefore run before that last step, since it still reads and changes the fields of a file.
 */
import type { CopiedFile } from '#common/actions/files'
import { authorOf } from '#common/ids'
import { type Fields, copyOf, fieldsOf, isRecord, textOf } from '#common/json'
import { logger } from '#common/logger'
import { CHAT_TYPE, MESSAGE_CONTENT_TYPE } from '#im/client'
import { KWIMCache } from '../../cache'
import { extendForOthers } from '../extend'
import type { IMMessage } from '../message'
import type { ForwardOption, InnerMessage, MergedRecord, MessageSending } from '../records'
import { compare } from '../sequence'
import { previewLine } from './previewLine'
import { shown } from './shown'

const isFile = ({ contentType }: { contentType?: number }) => contentType === MESSAGE_CONTENT_TYPE.FILE

/**
 * Finds the copy by the fid of the original file. The preview line and the file content both ask
 * here, so the name in the preview is the name that the receiver gets.
 */
function copyFor(content: unknown, option?: ForwardOption): CopiedFile | undefined {
  const fid = textOf(fieldsOf(content).fid)
  const copies = option?.data?.fromFidData ?? {}
  // The keys come from message content, and the own-property check keeps a fid such as
  // "constructor" from finding what a plain object inherits. An empty fid finds nothing either.
  return fid && Object.hasOwn(copies, fid) ? copies[fid] : undefined
}

/** A file as others get it: the copy that was made for them, if there is one. */
function fileFor(content: Fields, copy?: CopiedFile): Fields {
  // The digest is left out even where no copy exists.
  const { fileDigest: _, ...file } = content
  if (!copy) return file
  const { fid, filename: name, fileext: type, filesize: size, filepath: path } = copy
  logger.info({ message: '构建合并转发子消息文件内容', extra: { fid } })
  // The fields of the copy come after the spread, so they win over those of the original. Its path
  // also serves as attachId.
  return { ...file, fid, name, type, size, path, attachId: path }
}

/** The user's own phone is no member: what it sent, the user has sent. */
function senderOf({ from, fromRoster }: IMMessage): InnerMessage['from'] {
  if (fromRoster) return { room: from?.id ?? '', roster: fromRoster.id }
  return from?.id === 'mobile' ? KWIMCache.chat.getUserID() : (from?.id ?? '')
}

/**
 * Content and extension stay unserialized here, unlike in InnerMessage, so that a later step can
 * still change them.
 */
interface Part extends Omit<InnerMessage, 'content'> {
  content: unknown
  extend?: unknown
}

function partOf(message: IMMessage, option?: ForwardOption): Part {
  const { id, type = CHAT_TYPE.CHAT, to, data } = message
  const { contentType = 0, dateline = 0, extend } = data
  const content = copyOf(data.content)
  return {
    id,
    type,
    contentType,
    dateline,
    content: isFile(data) ? fileFor(fieldsOf(content), copyFor(content, option)) : content,
    extend: extendForOthers(extend),
    from: senderOf(message),
    to: to?.id,
  }
}

/**
 * The extension becomes text inside text: content "x" with extend {a: 1} gives
 * {"content":"x","extend":"{\"a\":1}"}. An undefined extension disappears from the result.
 */
const toInnerMessage = ({ content, extend, ...part }: Part): InnerMessage => ({
  ...part,
  content: JSON.stringify({ content, extend: isRecord(extend) ? JSON.stringify(extend) : extend }),
})

/**
 * Judges by a single message, the earliest one, since merge passes the first after sorting.
 */
function titleOf({ type, opposite }: IMMessage): string {
  if (type === CHAT_TYPE.GROUP_CHAT) return '群聊的聊天记录'
  const me = KWIMCache.getRosterManager().updateCache({ id: KWIMCache.chat.getUserID() })?.name ?? ''
  return type === CHAT_TYPE.PUB_ACCOUNT ? `${me}的聊天记录` : `${me}和${opposite?.name ?? ''}的聊天记录`
}

/** Whether it still says something: nobody has taken it back. */
export const isThere = ({ data }: IMMessage) => data.contentType !== MESSAGE_CONTENT_TYPE.REVOCATION

/**
 * The messages of a record in the order of time: those of a record that is sent on, or those that were chosen. What was
 * taken back meanwhile stays out.
 */
function chosen(ids: readonly string[], option?: ForwardOption): IMMessage[] {
  const messages = KWIMCache.getMessageManager()
  const merged = option?.id ? messages.get(option.id) : undefined
  // A record that was taken back gives an empty list and does not fall back to the ids. Only a
  // record that cannot be found does.
  if (merged) return isThere(merged) ? (merged.messages ?? []).toSorted(compare) : []
  return ids
    .flatMap(id => messages.get(id) ?? [])
    .filter(isThere)
    .toSorted(compare)
}

/**
 * An empty title counts as none given. Every line ends with a break, the last one too: "a" and "b"
 * become "a\nb\n".
 */
function merge({ ids = [], title }: { ids?: string[]; title?: string }, option?: ForwardOption) {
  const messages = chosen(ids, option)
  const lines = messages.map(message => previewLine(message, copyFor(message.data.content, option)?.filename))
  return {
    title: title || (messages[0] ? titleOf(messages[0]) : ''),
    content: lines.map(line => `${line}\n`).join(''),
    parts: messages.map(message => partOf(message, option)),
  }
}

/** What was said in one conversation becomes a message of another one. */
function adopt(part: Part, to: string, type: InnerMessage['type'], option: ForwardOption): Part {
  // The author is read from the part before its origin is replaced; in a group he is then named as
  // a member of the target room.
  const sender = authorOf(part)
  const from = type === CHAT_TYPE.GROUP_CHAT ? { room: to, roster: sender } : sender
  const adopted = { ...part, id: crypto.randomUUID(), type, from }
  if (!isFile(part)) return adopted
  const file = fieldsOf(part.content)
  // partOf has already put the new fid into the content, so the search runs over the fids of the
  // copies and not over the keys, which are the old ones.
  const copies = Object.values(option.data?.fromFidData ?? {})
  const fidReplaced = copies.some(({ fid }) => fid === file.fid)
  if (fidReplaced) {
    const extra = { fidReplaced, attachIdReplaced: true }
    logger.info({ message: '合并转发替换子消息文件标识', extra })
  } else logger.warn({ message: '合并转发子消息未取到新文件标识', extra: { id: part.id } })
  const content = {
    ...file,
    mergedFileSysVersion: 1,
    ...(file.location ? { location: '' } : {}),
    ...(file.fileEdit === undefined ? {} : { fileEdit: option.fileEdit }),
  }
  return { ...adopted, content }
}

/** Several messages as one, with a title and a line for each of them. */
export const merging = (): Pick<MessageSending, 'mergeMessages' | 'sendMergeFowardMessage'> => ({
  mergeMessages(options, option): MergedRecord {
    const { parts, ...record } = merge(options, option)
    return { ...record, messages: parts.map(toInnerMessage) }
  },

  sendMergeFowardMessage({ to, type, ids, title: given, dateline, success, error }, option) {
    // Asked before anything is gathered, so a group that the user has left costs no work and gets
    // no message.
    if (!to || !type || !ids || KWIMCache.getGroupManager().isLeft(to)) return error?.()
    const { title, content, parts } = merge({ ids, title: given }, option)
    // Happens when every chosen message is unknown or was taken back.
    if (!parts.length) return error?.()
    const adopted = option ? parts.map(part => adopt(part, to, type, option)) : parts
    KWIMCache.chat.sendMergeFowardMessage({
      to,
      type,
      dateline,
      spaceId: KWIMCache.getCurSpaceId(),
      messages: adopted.map(toInnerMessage),
      title,
      content,
      success: shown(message => success?.([message, to])),
      error,
    })
  },
})

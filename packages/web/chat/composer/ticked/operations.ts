/*
 * Carries out what a user can do with ticked messages: forward, favourite, download, turn into a
 * task or issue, delete. Forwarding and downloading first pass through `allowed`, which sorts the
 * messages and drops those the validation does not name; the other operations skip that check.
 * Forwarding, collecting and downloading call `close` themselves, so a forward given up in the
 * picker leaves the ticks in place. Deletion hands `close` on, and the task and issue operations
 * do not call it.
 */
import type { ForwardTarget } from '#common/actions/forwarding'
import { favType } from '#common/constants'
import { fieldsOf, recordsOf, textOf } from '#common/json'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { vuexBridge } from '#common/vuexBridge'
import { isError, serviceApi } from '#http'
import { type Peer, KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { Toast } from '#web/base'
import { tellReached, tellRefusal } from '#web/shared/forwarding/forwardToast'
import { sentText } from '#web/shared/forwarding/sentText'
import { deleteMessages } from '#web/message/deleteMessages'
import { downloadMessage } from '#web/message/downloadMessage'
import { sendAllOn } from '#web/message/sendOn'

/** The messages that are ticked, and where. */
export interface Ticked {
  ids: readonly string[]
  entity?: Peer
  entityType?: number
  /** Ends the ticking. */
  close: () => void
}

const byVersion = (one: IMMessage, other: IMMessage) => one.sessionVersion - other.sessionVersion

/** In the order in which they were written. */
const messagesOf = ({ ids }: Ticked) => ids.flatMap(id => KWIMCache.getMessageManager().get(id) ?? [])

/** Those that may go: the service has a word in what happens to files. Nothing when the user goes no further. */
async function allowed(ticked: Ticked, action: '转发' | '下载'): Promise<IMMessage[] | undefined> {
  // The cache lookup follows the order of the ids, so versions 7, 5, 6 become 5, 6, 7 here, and
  // the filter below keeps that order.
  const messages = messagesOf(ticked).toSorted(byVersion)
  const { entity, entityType } = ticked
  // `messageId` comes after the spread, so a field of that name in a file's content cannot replace
  // it. Other kinds of message spread `false`, which adds nothing.
  const toValidateData = messages.map(({ id, data }) => ({
    ...(data.contentType === MESSAGE_CONTENT_TYPE.FILE && fieldsOf(data.content)),
    messageId: id,
  }))
  const qz_id = entity && 'spaceId' in entity ? entity.spaceId : undefined
  try {
    const verdict = await pageActions.validateFilesForAction({ toValidateData, action, qz_id, entityType })
    // A message the verdict leaves out counts as refused: of ids a, b, c with a and c returned, b
    // is dropped.
    const passed = new Set(recordsOf(fieldsOf(verdict).validateData).map(({ messageId }) => messageId))
    return messages.filter(({ id }) => passed.has(id))
  } catch {
    // the user has been told
  }
}

async function sendAllTo(messages: readonly IMMessage[], target: ForwardTarget): Promise<boolean> {
  const sent = await sendAllOn(messages, target, tellRefusal)
  // One message that got through makes the target reached: [false, true] sends the note, [false,
  // false] does not.
  if (!sent.includes(true)) return false
  await pageActions.sendForwardNote(target)
  return true
}

export async function forwardOneByOne(ticked: Ticked): Promise<void> {
  const messages = await allowed(ticked, '转发')
  if (!messages?.length) return
  const targets = await pageActions.pickForwardTargets(sentText(...messages))
  if (!targets.length) return
  // Targets are served side by side, but the results keep the order of `targets`. The filter by
  // index relies on that: [true, false, true] reports the first and third.
  const reached = await Promise.all(targets.map(target => sendAllTo(messages, target)))
  ticked.close()
  await tellReached(targets.filter((_target, index) => reached[index]))
}

export async function forwardMerged(ticked: Ticked): Promise<void> {
  const messages = await allowed(ticked, '转发')
  if (!messages?.length) return
  const members = await pageActions.pickForwardTargets(sentText(...messages))
  if (!members.length) return
  const reached = await pageActions.mergeForwardWithFiles({ members, messages, entity: ticked.entity })
  ticked.close()
  await tellReached(reached)
}

const savedMessage = 170

/** Keeps them as one favourite. */
export async function collectTicked({ ids, entity, close }: Ticked): Promise<void> {
  const { title, content, messages } = KWIMCache.getMessageManager().mergeMessages({ ids: [...ids] })
  // With nothing to merge, the ticking ends without a request or a toast.
  if (!messages.length) return close()
  const addresses = KWIMCache.chat.getJIDUtil()
  // A sender is either a plain string or a room with a roster; each gets its own form of address.
  const addressOf = (from: (typeof messages)[number]['from']) =>
    typeof from === 'string'
      ? addresses.buildUserJID(addresses.getNode(from))
      : addresses.buildChatGroupJID(addresses.getNode(from.room), addresses.getNode(from.roster))
  const addressed = messages.map(message => ({ ...message, from: addressOf(message.from) }))
  const { member_id: memberId = '', name = '', photo = '' } = vuexBridge.getLogonUser() ?? {}
  // The inner `content` is encoded before `extra` is, so a reader has to parse twice to get at the
  // messages.
  const request = {
    favMid: memberId,
    favName: textOf(name),
    favAvatar: textOf(photo),
    memberId,
    objType: savedMessage,
    objId: crypto.randomUUID(),
    favType: favType.merge,
    content,
    extra: JSON.stringify({
      chatId: entity?.id,
      chatType: messages[0]?.type,
      content: JSON.stringify({ content, messages: addressed, title }),
    }),
  }
  const result = await serviceApi.collection.addCollections(request)
  // The ticking ends whether or not the service accepted, as errors come back as a value.
  close()
  if (!isError(result)) return void Toast(lang('收藏成功'))
  Toast(result.msg)
  logger.error({ message: '收藏失败', extra: { result, objId: request.objId } })
}

export async function downloadTicked(ticked: Ticked): Promise<void> {
  const messages = await allowed(ticked, '下载')
  // Only `undefined` stops here; an empty list still ends the ticking and downloads nothing.
  if (!messages) return
  ticked.close()
  // Downloads are started without waiting, and a rejected one does not hold up the others.
  for (const message of messages) downloadMessage(message, ticked).catch(() => {})
}

export async function makeTask(ticked: Ticked): Promise<void> {
  const { entity } = ticked
  const qzId = entity && 'space' in entity ? entity.space?.id : undefined
  await pageActions.messageToTask({ messages: messagesOf(ticked), qzId, isMultiSelect: true })
}

export async function makeIssue(ticked: Ticked): Promise<void> {
  const message = { entity: ticked.entity }
  await pageActions.messagesToJiraTask({ messages: messagesOf(ticked), message })
}

/**
 * `close` is passed uncalled, so `deleteMessages` decides when the ticking ends.
 */
export const deleteTicked = (ticked: Ticked): void =>
  deleteMessages(ticked.entity?.id, messagesOf(ticked), ticked.close)

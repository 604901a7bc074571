/*
 * Lists the attachments of a conversation, for groups by one route and for persons and accounts by
 * the other. Both end in attachments, which reads a limited window of messages, filters it by
 * sender and time and then cuts out the page.
 */
import type { ChatType } from '#im/client/constants'
import { type Call, isFields } from '../../http/call'
import type { Routes } from '../../http/routes'
import { readerOf } from './guard'

const contentTypes: Record<string, number> = { file: 4, image: 8, microvideo: 10 }

/**
 * A T in place of the space gives the ISO form, which Date reads in the server's time zone when a
 * time is present. Empty text gives undefined, so the open range below applies; unreadable text
 * gives NaN, which fails the comparisons, and nothing is found.
 */
const timeOf = (text: string) => (text ? new Date(text.replace(' ', 'T')).getTime() : undefined)

/** The attachments that were sent in a conversation, newest first. */
function attachments(call: Call, type: ChatType) {
  const { messenger, groupActions } = call.backend
  const { addresses, chats } = messenger
  const reader = readerOf(call)
  const peer = addresses.id(call.params.id ?? '')
  if (type === 'groupchat') groupActions.require(peer, reader)
  const chat = chats.open(type, peer, reader)
  // The list and the single field are merged and turned into ids, because senders are compared by
  // id. An empty set means no limit on the sender.
  const creators = new Set(
    [...call.texts('creators'), call.text('creator')].filter(Boolean).map(addresses.id),
  )
  const [from = 0, to = Infinity] = [timeOf(call.text('startDate')), timeOf(call.text('endDate'))]
  // The limit of 5000 applies before the filter, so total counts the matches within that window.
  // An unknown fileType is treated as 'file'.
  const found = chats
    .window(chat.id, reader, 0, -1, { limit: 5000, contentType: contentTypes[call.text('fileType')] ?? 4 })
    .filter(({ sender, ts }) => (!creators.size || creators.has(sender)) && ts >= from && ts <= to)
  const start = Number(call.text('start')) || 0
  const list = found.slice(start, start + (Number(call.text('size')) || 20)).map(message => {
    const body: unknown = JSON.parse(message.content)
    const content = isFields(body) && isFields(body.content) ? body.content : {}
    // The sender's content is spread first, so the values of the stored message win over fields of
    // the same name.
    return {
      ...content,
      packetId: message.id,
      creator: addresses.user(message.sender),
      ownerId:
        type === 'groupchat' ? addresses.group(peer) : `${addresses.user(reader)}::${addresses.user(peer)}`,
      ts: message.ts,
      sessionVersion: message.version,
      contentType: message.contentType,
    }
  })
  return { total: found.length, list }
}

export const sharedFileRoutes: Routes = {
  'POST /shareattachment/room/attachment/:id/:me': call => attachments(call, 'groupchat'),
  'POST /shareattachment/persional/attachment/:me/:id': call =>
    attachments(call, call.backend.accounts.get(call.params.id ?? '') ? 'pubaccount' : 'chat'),
}

import type { ForwardTarget } from '#common/actions/forwarding'
import { type Fields, textOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { type ChatType, MESSAGE_CONTENT_TYPE, isText } from '#im/client'
import { copyFile } from '#web/shared/forwarding/copyFile'
import { relayOf, relayText } from '#web/shared/forwarding/relay'

type Send = () => Promise<boolean>

const sender =
  (send: (callbacks: { success: () => void; error: () => void }) => unknown): Send =>
  () =>
    new Promise(done => void send({ success: () => done(true), error: () => done(false) }))

/** A relay belongs to its group: elsewhere it is the text that it shows. One without a text stays. */
function asText(message: IMMessage, relay: Fields, place: { to: string; type: ChatType }): Send {
  const content = relayText(relay).trim() || textOf(message.data.content).trim()
  if (!content) return async () => false
  const { dateline } = message
  const draft = { ...place, dateline, contentType: MESSAGE_CONTENT_TYPE.TEXT, body: { content } }
  return sender(callbacks => KWIMCache.getMessageManager().sendMessage({ ...draft, ...callbacks }))
}

/** Gets all ready that a message needs in another conversation. What the file service refuses rejects. */
async function prepare(message: IMMessage, target: ForwardTarget): Promise<Send> {
  const place = { to: target.id || target.member_id || '', type: (target.type || 'chat') as ChatType }
  const { id, data, from } = message
  const relay = isText(data.contentType) ? relayOf(message) : undefined
  if (relay) return asText(message, relay, place)
  const isFile = data.contentType === MESSAGE_CONTENT_TYPE.FILE
  const copy = isFile ? await copyFile(data.content, target, from) : undefined
  return sender(callbacks =>
    KWIMCache.getMessageManager().forwardMessage({ id, ...place, ...callbacks }, copy),
  )
}

/** Sends a message on to a conversation. Says whether it got there; what the file service refuses rejects. */
export const sendOn = async (message: IMMessage, target: ForwardTarget): Promise<boolean> =>
  (await prepare(message, target))()

/** Several ones, in their order: a text waits for the copy of a file above it. `refused` hears of those that stay. */
export async function sendAllOn(
  messages: readonly IMMessage[],
  target: ForwardTarget,
  refused: (error: unknown) => false,
): Promise<boolean[]> {
  const prepared = messages.map(message => prepare(message, target).catch(refused))
  const sent: (boolean | Promise<boolean>)[] = []
  for (const ready of prepared) {
    const send = await ready
    sent.push(send && send())
  }
  return Promise.all(sent)
}

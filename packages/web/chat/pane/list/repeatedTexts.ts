import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'

/** The same text three times or more in a row, shown as one. */
export interface AggregateItem {
  type: 'aggregation'
  /** That of the first message. */
  id: string
  arr: IMMessage[]
  content: unknown
  /** The user can join in: nothing else has come since. */
  canInsert: boolean
}

export type ShownItem = IMMessage | AggregateItem

export const isAggregate = (item?: ShownItem): item is AggregateItem => item?.type === 'aggregation'

export const messagesOf = (item: ShownItem): IMMessage[] => (isAggregate(item) ? item.arr : [item])

const textKinds: (number | undefined)[] = [MESSAGE_CONTENT_TYPE.TEXT, MESSAGE_CONTENT_TYPE.UNIVERSAL]
const unsent: IMMessage['sendState'][] = ['sendStart', 'sendError']

/** Neither a card nor urgent. */
const isNormalText = ({ data, urgentInfo }: IMMessage) =>
  textKinds.includes(data.contentType) && !data.extend?.extend_type && !urgentInfo

const isRepetition = (message: IMMessage, content: unknown) =>
  isNormalText(message) &&
  message.data.content === content &&
  !unsent.includes(message.sendState) &&
  !message.data.atuser?.length

const isRevocation = ({ revoker, data }: IMMessage) =>
  Boolean(revoker) || data.contentType === MESSAGE_CONTENT_TYPE.REVOCATION

/** The texts that repeat the one at the position, and the revoked messages between them. */
function runFrom(list: readonly IMMessage[], position: number) {
  const first = list[position]!
  const texts = [first]
  const revoked: IMMessage[] = []
  for (let next = position + 1; next < list.length; next++) {
    const message = list[next]!
    if (isRepetition(message, first.data.content)) texts.push(message)
    else if (isRevocation(message)) revoked.push(message)
    else break
  }
  return { texts, revoked }
}

/** Folds repeated texts. `flag` tells whether there were any. */
export function canAggregateMessage(messages: readonly IMMessage[]): { arr: ShownItem[]; flag: boolean } {
  const list = messages.filter(({ deleteMsg }) => !deleteMsg)
  const arr: ShownItem[] = []
  let flag = false
  for (let position = 0; position < list.length;) {
    const first = list[position]!
    const { texts, revoked } = isNormalText(first) ? runFrom(list, position) : { texts: [first], revoked: [] }
    const end = position + texts.length + revoked.length
    if (texts.length < 3) arr.push(...list.slice(position, end))
    else {
      const { content } = first.data
      arr.push({ type: 'aggregation', id: first.id, arr: texts, content, canInsert: false }, ...revoked)
      flag = true
    }
    position = end
  }
  return { arr, flag }
}

/** Only the last of them can take a further copy, as long as nothing but revoked messages follow it. */
export function foldMessages(messages: readonly IMMessage[]): ShownItem[] {
  const { arr } = canAggregateMessage(messages)
  const last = arr.findLast(item => isAggregate(item) || !isRevocation(item))
  if (isAggregate(last)) last.canInsert = true
  return arr
}

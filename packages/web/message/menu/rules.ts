import { isClaw, isRobot } from '#common/ids'
import { fieldsOf } from '#common/json'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import { type Deed, MESSAGE_CONTENT_TYPE, allows, extendKindOf } from '#im/client'
import type { MenuContext } from '../records'

/** What the tables of the menu ask of a message. */

const { TEXT, UNIVERSAL, IMAGE } = MESSAGE_CONTENT_TYPE
const WEEK = 604_800_000
const largestRecord = 1500

export const isOfType = ({ data }: IMMessage, ...types: number[]) => types.includes(data.contentType ?? 0)

export const isText = (message: IMMessage) => isOfType(message, TEXT, UNIVERSAL)
export const isTextOrPicture = (message: IMMessage) => isOfType(message, TEXT, UNIVERSAL, IMAGE)

/** Whether its kind lets it happen. */
export const isOpenTo = ({ data }: IMMessage, deed: Deed) => allows(data, deed)

export const isSticker = ({ data }: IMMessage) => Boolean(fieldsOf(data.content).isSticker)

/** The words of a voice message were clicked, and not its sound. */
export const isTranscript = ({ part }: MenuContext) => part === 'voiceBottom'

export const isDelivered = ({ received, sendState }: IMMessage) =>
  received || ['unreaded', 'readed', 'none'].includes(sendState)

export const isClawMessage = ({ from }: IMMessage) => isClaw(from?.id)

export const isRobots = ({ from, fromRoster }: IMMessage) =>
  [from, fromRoster].some(sender => isRobot(sender?.id))

export const isPrivate = ({ from }: IMMessage) => from instanceof IMGroup && from.isPrivate

/** A text that came with a record of its own says too little to make something of it. */
export const isPlain = ({ data }: IMMessage) =>
  allows(data, 'convert') && (!fieldsOf(data.extend).customData || extendKindOf(data.extend).isWritten)

/** The service tells who has read a message for a week, and not in the largest groups. */
export const hasReaders = ({ received, type, from, dateline }: IMMessage) =>
  !received &&
  type === 'groupchat' &&
  from instanceof IMGroup &&
  from.maxUsers <= largestRecord &&
  KWIMCache.clock.now() - dateline <= WEEK

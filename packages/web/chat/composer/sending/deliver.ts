import type { FileTarget } from '#common/chatUploads'
import { ImageTextKind } from '#common/constants'
import { $eventbus } from '#common/eventbus'
import { EVERYBODY } from '#common/ids'
import { lang } from '#common/language'
import { logger } from '#common/logger'
import { pageActions } from '#common/pageActions'
import { KWIMCache } from '#im/cache'
import { IMGroup } from '#im/cache/groups/group'
import type { IMMessage } from '#im/cache/messages/message'
import type { ChatType } from '#im/client'
import { Toast } from '#web/base'
import { digestOf, imagesOf, joinTexts, kindOf } from '#web/message/writing/content'
import { imageMap } from '#web/message/writing/imageMap'
import type { EditorOperation, OpenConversation, ReplyRobot } from '#web/message/writing/records'
import { imageBehind, imageTextViews } from './imageTextViews'
import { mayMentionEverybody } from '../mentions/candidates'
import { mentionsIn } from '../mentions/mentions'
import { robotBusinessFor } from './robotBusiness'
import { inSourceLanguage } from './sourceLanguage'

/** What was written when the user sent it, and where. */
export interface Outgoing {
  conversation: OpenConversation
  content: readonly EditorOperation[]
  text: string
  /** Member → name, for those who were picked. */
  atUser: Readonly<Record<string, string>>
  replyRobots?: readonly ReplyRobot[]
  reply?: IMMessage
}

export const spaceOf = ({ entity }: OpenConversation) =>
  entity instanceof IMGroup ? entity.space?.id || entity.spaceId : undefined

export const uploadTarget = (conversation: OpenConversation): FileTarget => {
  const { id: to, type, entity, entityType } = conversation
  return { to, type, entity, entityType, spaceId: spaceOf(conversation) }
}

/** What every sent text does to the screen. */
export function onSent(id: string) {
  $eventbus.$emit('goToLatestMessage', id)
}

/** The right may be gone since it was written. Who runs a group is known with its members. */
const mayCallAll = ({ entity }: OpenConversation) =>
  !(entity instanceof IMGroup && entity.loadedMember) || mayMentionEverybody(entity)

/** Reads the pictures. Resolves with what sends them. */
async function readPictures({ conversation, ...outgoing }: Outgoing, record: object) {
  const content = joinTexts(outgoing.content).map(({ insert }) =>
    typeof insert === 'string' ? { insert: inSourceLanguage(insert) } : { insert },
  )
  const [first, ...others] = imagesOf(content)
  const target = uploadTarget(conversation)
  if (!others.length && kindOf(content, 'replyId' in record) === ImageTextKind.ONLY_IMAGE) {
    const image = await imageBehind(first!)
    return () => pageActions.sendImageMessage({ image, target })
  }
  const msgId = crypto.randomUUID()
  // old ones are let go of while the views are made
  const images = imageMap.of(content)
  const views = await imageTextViews(content, msgId)
  const message = { ...record, ...target, msgId, content: digestOf(content), views, imageMap: images }
  return () => pageActions.sendImageTextMessage(message)
}

/**
 * Brings a text on its way, with its pictures. What it is made of has been checked. It goes back where it came from when
 * a picture cannot be read.
 */
export function deliver(outgoing: Outgoing, giveBack: (outgoing: Outgoing) => unknown = () => {}) {
  const { conversation, content, reply, replyRobots } = outgoing
  const { id, type } = conversation
  const { atuser, target } = mentionsIn(outgoing.text, outgoing.atUser, replyRobots)
  const record = {
    atuser: mayCallAll(conversation) ? atuser : atuser.filter(one => one !== EVERYBODY),
    ...(reply && { replyId: reply.id, replyMessage: reply }),
    ...(target && { robotBusiness: robotBusinessFor(target, conversation, replyRobots) }),
  }
  const imgLength = imagesOf(content).length
  logger.info({ message: '发送消息', extra: { mixedType: kindOf(content, Boolean(reply)), imgLength } })
  if (imgLength) {
    const fail = (error: unknown) => logger.error({ message: '发送图片失败', extra: { error } })
    readPictures(outgoing, record).then(
      send => void send().catch(fail),
      (error: unknown) => {
        fail(error)
        Toast(lang('图片无法读取，消息未发送'))
        giveBack(outgoing)
      },
    )
  } else {
    KWIMCache.getMessageManager().sendTextMessage({
      ...record,
      id,
      type: type as ChatType,
      content: inSourceLanguage(outgoing.text),
      spaceId: spaceOf(conversation),
      success: () => onSent(id),
    })
  }
  imageMap.prune()
}

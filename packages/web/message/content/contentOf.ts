import type { Component } from 'vue'
import { isRecord, own } from '#common/json'
import { KWIMCache, extendTypeOf } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE, hasCard, isText } from '#im/client'
import { relayOf } from '#web/shared/forwarding/relay'
import { late } from '../late'
import FileContent from './FileContent.vue'
import ImageTextContent from './ImageTextContent.vue'
import PictureContent from './PictureContent.vue'
import ReplyContent from './ReplyContent.vue'
import TextContent from './TextContent.vue'

const { TEXT, UNIVERSAL, FILE, IMAGE, SMALLVIDEO, LOCATION, REDPACKET, MERGEFORWARD } = MESSAGE_CONTENT_TYPE
const { SINGLEGRAPHIC, MOREGRAPHIC, SHAREFILE, AUDO } = MESSAGE_CONTENT_TYPE

/** By the type of the content. Each takes `MessageContentProps` and exposes a `MessageContentHandle`. */
const contentComponents: Record<number, Component> = {
  [FILE]: FileContent,
  [IMAGE]: PictureContent,
  [SMALLVIDEO]: late(() => import('../media/VideoContent.vue')),
  [LOCATION]: late(() => import('../media/LocationContent.vue')),
  [REDPACKET]: late(() => import('../record/RedPacketNotice.vue')),
  [MERGEFORWARD]: late(() => import('../record/RecordContent.vue')),
  [SINGLEGRAPHIC]: late(() => import('../articles/ArticleContent.vue')),
  [MOREGRAPHIC]: late(() => import('../articles/ArticlesContent.vue')),
  [SHAREFILE]: late(() => import('../sharedFile/SharedFileContent.vue')),
  [AUDO]: late(() => import('../voice/VoiceContent.vue')),
}

const Greeting = late(() => import('../people/GreetingContent.vue'))

/** Texts that bring a record along, by its kind. Each takes and exposes the same. */
const extendComponents: Record<string, Component> = {
  universalMessage: late(() => import('../cards/UniversalContent.vue')),
  robotMessage: late(() => import('../cards/RobotContent.vue')),
  liveCardMessages: late(() => import('../liveCard/LiveCardContent.vue')),
  applyFileMessage: late(() => import('../sharedFile/EditRequestContent.vue')),
  cardMessage: late(() => import('../people/ContactContent.vue')),
  honourMessage: Greeting,
  honourPublicMessage: Greeting,
  honourRainMessage: Greeting,
  honourShareMessage: Greeting,
}

/** Everything else that applications send. */
const BusinessContent = late(() => import('../business/BusinessContent.vue'))
const NotificationContent = late(() => import('../notification/NotificationContent.vue'))

const cards = ['universalMessage', 'robotMessage', 'liveCardMessages']

/** A broken card leaves the text beside it, and so does a live one in a record, which nobody keeps current. */
const saysTextOnly = ({ data, liveCardInfo }: IMMessage, kind: string, narrow: boolean) =>
  cards.includes(kind) && (!hasCard(data.extend) || (narrow && kind === 'liveCardMessages' && !liveCardInfo))

/** What people write themselves. */
const written = ['', 'solitaire', 'imageTextMessage']
const quotable: unknown[] = [TEXT, UNIVERSAL, FILE, IMAGE]

function textContentOf(message: IMMessage, narrow: boolean): Component | undefined {
  if (message.notify) return NotificationContent
  const kind = extendTypeOf(message)
  if (saysTextOnly(message, kind, narrow)) return TextContent
  if (!written.includes(kind)) return own(extendComponents, kind) ?? BusinessContent
  if (isRecord(message.data.content) && !relayOf(message)) return undefined
  if (!narrow && quotable.includes(message.reply?.contentType)) return ReplyContent
  return kind === 'imageTextMessage' ? ImageTextContent : TextContent
}

/** What may mention somebody. */
export const mayMention = (content?: Component) =>
  [TextContent, ReplyContent, ImageTextContent].some(text => text === content)

/** Draws the message; nothing for what this client is too old for. */
export function contentOf(message: IMMessage, narrow = false): Component | undefined {
  const { contentType = 0, supply } = message.data
  if (Number(supply?.version) > KWIMCache.chat.getConfig().getMessageVersion()) return
  return isText(contentType) ? textContentOf(message, narrow) : own(contentComponents, contentType)
}

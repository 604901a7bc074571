/*
 * Chooses the component that draws a message. Content types other than plain or universal text are
 * looked up directly in one table. Those two walk a second table of tests, where the first entry
 * that fits wins, so the order of its entries is part of the rules. A caller must be ready for
 * undefined, which stands for a message that is too new or a type without an entry.
 */
import type { Component } from 'vue'
import { KWIMCache, extendTypeOf } from '#im/cache'
import type { IMMessage } from '#im/cache/messages/message'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import FileContent from './FileContent.vue'
import ImageTextContent from './ImageTextContent.vue'
import PictureContent from './PictureContent.vue'
import ReplyContent from './ReplyContent.vue'
import SummaryContent from './SummaryContent.vue'
import TextContent from './TextContent.vue'

const { TEXT, UNIVERSAL, FILE, IMAGE, SMALLVIDEO, LOCATION, REDPACKET, MERGEFORWARD } = MESSAGE_CONTENT_TYPE
const { SINGLEGRAPHIC, MOREGRAPHIC, SHAREFILE, AUDO } = MESSAGE_CONTENT_TYPE

/** By the type of the content. Each takes `MessageContentProps` and exposes a `MessageContentHandle`. */
export const contentComponents: Record<number, Component> = {
  [FILE]: FileContent,
  [IMAGE]: PictureContent,
  [SMALLVIDEO]: SummaryContent,
  [LOCATION]: SummaryContent,
  [REDPACKET]: SummaryContent,
  [MERGEFORWARD]: SummaryContent,
  [SINGLEGRAPHIC]: SummaryContent,
  [MOREGRAPHIC]: SummaryContent,
  [SHAREFILE]: SummaryContent,
  [AUDO]: SummaryContent,
}

/**
 * Only the truthiness of the result counts, so a test may hand back the field it looked at.
 */
interface ExtendComponent {
  fits: (message: IMMessage, narrow: boolean) => unknown
  component: Component
}

const ofType =
  (...types: string[]) =>
  (message: IMMessage) =>
    types.includes(extendTypeOf(message))

/**
 * Typed as unknown so that the content type of an absent reply can be looked up too; it is simply
 * not found.
 */
const quotable: unknown[] = [TEXT, UNIVERSAL, FILE, IMAGE]

/** Texts that bring a record along. The first that fits draws the message; what fits none is a plain text. */
export const extendComponents: Record<string, ExtendComponent> = {
  notify: { fits: ({ notify }) => notify, component: SummaryContent },
  welfare: {
    fits: ofType('honourMessage', 'honourPublicMessage', 'honourRainMessage', 'honourShareMessage'),
    component: SummaryContent,
  },
  universalMessage: { fits: ofType('universalMessage'), component: SummaryContent },
  robotMessage: { fits: ofType('robotMessage'), component: SummaryContent },
  liveCard: { fits: ofType('liveCardMessages'), component: SummaryContent },
  onlineEdit: { fits: ofType('applyFileMessage'), component: SummaryContent },
  contactCard: { fits: ofType('cardMessage'), component: SummaryContent },
  business: {
    // A catch-all for extend types that no entry above has taken. Placed higher, it would swallow
    // cards such as liveCardMessages before their own entries were asked.
    fits: message => !ofType('', 'solitaire', 'imageTextMessage')(message),
    component: SummaryContent,
  },
  reply: {
    // In narrow places a reply falls through to the image text entry or to plain text.
    fits: ({ reply }, narrow) => !narrow && quotable.includes(reply?.contentType),
    component: ReplyContent,
  },
  imageText: { fits: ofType('imageTextMessage'), component: ImageTextContent },
}

/** What may mention somebody. */
export const isText = (content?: Component) =>
  [TextContent, ReplyContent, ImageTextContent].some(text => text === content)

/** Draws the message; nothing for what this client is too old for. */
export function contentOf(message: IMMessage, narrow = false): Component | undefined {
  const { contentType = 0, supply } = message.data
  // Without a version the comparison is with NaN, which is false, so such a message is drawn.
  if (Number(supply?.version) > KWIMCache.chat.getConfig().getMessageVersion()) return
  if (contentType !== TEXT && contentType !== UNIVERSAL) return contentComponents[contentType]
  const special = Object.values(extendComponents).find(({ fits }) => fits(message, narrow))
  return special?.component ?? TextContent
}

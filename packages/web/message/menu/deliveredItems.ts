/*
 * Describes the entries for forwarding, collecting and replying, on top of the common ones. Each
 * is offered by rules on the message, its card and the place where the menu was opened.
 */
import { $eventbus } from '#common/eventbus'
import { canForwardMessage, isBeingWritten } from '#im/cache'
import { buildCollectionPayload } from '#web/shared/collectionPayload'
import { collect } from './collect'
import type { Entry } from './entry'
import { forward } from './forward'
import * as is from './rules'
import type { MenuSubject } from './subject'

/**
 * Either is enough: a card that allows it and is no longer being written, or the general rule for
 * messages.
 */
const canForward = ({ card, message }: MenuSubject) =>
  (card?.isAllowForward && !isBeingWritten(message)) || canForwardMessage(message)

export const forwardItem: Entry = {
  label: '转发',
  icon: 'icon-talk_forword_normal',
  // A transcript can be forwarded even where its message cannot, but `containForword` hides the
  // entry in both cases.
  when: subject =>
    !subject.context.containForword && (canForward(subject) || is.isTranscript(subject.context)),
  click: ({ message, entityType }) => forward(message, entityType),
}

export const replyItem: Entry = {
  label: '回复',
  icon: 'icon-talk_reply',
  when: ({ message, context, card }) =>
    is.isOpenTo(message, 'reply') && !context.containReply && (!card || card.isAllowReply),
  // Two events go out, first for the message and then for its content.
  click({ message }) {
    $eventbus.$emit('replyMessage', message)
    $eventbus.$emit('replyMessageContent', message)
  },
  report: 'im_reply',
}

/** Of messages that have arrived. */
export const deliveredItems: Entry[] = [
  forwardItem,
  {
    label: '收藏',
    icon: 'icon-talk_collect_normal',
    // The payload is built here only to see whether there is anything to save; `collect` builds it
    // again on the click.
    when: ({ message, card }) =>
      !card &&
      !is.isRobots(message) &&
      !is.isPrivate(message) &&
      is.isOpenTo(message, 'collect') &&
      buildCollectionPayload(message),
    click: ({ message }) => collect(message),
    report: 'im_collection',
  },
  replyItem,
]

/*
 * Offers to turn a message into a task, a JIRA issue, a calendar entry or a relay. The conditions
 * combine the kind of the message, its sending state and the settings of the user or page; the
 * clicks only hand the message or its text to a page action or an event, and the dialogs live
 * elsewhere.
 */
import { $eventbus } from '#common/eventbus'
import { fieldsOf, textOf } from '#common/json'
import { pageActions } from '#common/pageActions'
import { pageFlags } from '#common/pageFlags'
import { vuexBridge } from '#common/vuexBridge'
import { KWIMCache, isFailed } from '#im/cache'
import { MESSAGE_CONTENT_TYPE } from '#im/client'
import { isOpenRelay } from '../row/rowRules'
import type { Entry } from './entry'
import * as is from './rules'
import type { MenuSubject } from './subject'

const { SMALLVIDEO } = MESSAGE_CONTENT_TYPE

/**
 * Shared by the task and JIRA items. Failed messages and stickers are left out even if their kind
 * may be converted.
 */
const isUsable = ({ message }: MenuSubject) =>
  !isFailed(message) && is.isOpenTo(message, 'convert') && !is.isSticker(message)

/** Make something else of the message. */
export const transferItems: Entry[] = [
  {
    label: '转任务',
    icon: 'icon-talk_todo_normal',
    when: subject =>
      is.isTextOrPicture(subject.message) && isUsable(subject) && vuexBridge.getLogonUserSettings().xtbg,
    click({ message }) {
      const { from } = message
      // Not every sender has a space, so the property is tested first; without one qzId stays
      // undefined.
      const qzId = from && 'space' in from ? from.space?.id : undefined
      return pageActions.messageToTask({ messages: [message], qzId })
    },
    report: 'im_transferTask',
  },
  {
    label: '转JIRA',
    icon: 'icon-jira-r',
    when: subject =>
      pageFlags.isJiraSearchEnabled &&
      (is.isTextOrPicture(subject.message) || is.isOfType(subject.message, SMALLVIDEO)) &&
      isUsable(subject),
    click: ({ message }) => pageActions.messagesToJiraTask({ messages: [message], message }),
  },
  {
    label: '转日程',
    icon: 'icon-talk_date_normal',
    // isPlain asks for 'convert' as well, so isUsable is not needed for that. The click folds
    // white space: '周会\n  三点' becomes the title '周会 三点'.
    when: ({ message }) =>
      is.isText(message) &&
      !isFailed(message) &&
      vuexBridge.getLogonUserSettings().xtbg &&
      is.isPlain(message),
    // a title has one line
    click: ({ message }) =>
      pageActions.openCreateSchedule({ title: textOf(message.data.content).trim().replace(/\s+/g, ' ') }),
    report: 'im_transferSchedule',
  },
  {
    label: ({ message }) => (isOpenRelay(message, KWIMCache.clock.now()) ? '接龙' : '转接龙'),
    icon: 'icon-talk_relay_normal',
    // Of the three alternatives about extend one is enough. A robot's message therefore drops out
    // only when it has an extend without customData; with customData, isPlain still has to accept
    // it.
    when: ({ message, narrow }) =>
      message.type === 'groupchat' &&
      is.isText(message) &&
      !narrow &&
      !isFailed(message) &&
      !location.hash.includes('collection') &&
      (fieldsOf(message.data.extend).customData || !message.data.extend || !is.isRobots(message)) &&
      is.isPlain(message),
    click: ({ message }) => $eventbus.$emit('openSolitaireDialog', message),
    report: 'im_transferDragon',
  },
]
